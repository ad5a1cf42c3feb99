import { opens } from '#kit/opens';

/** Offers the ways to have Vantiro as an application. */
export const appsSheet = opens(async () => (await import('./appssheet')).appsSheet);

/** The notices of a closed tab, as a block for the settings. */
export const pushBlock = async (): Promise<HTMLElement> => (await import('./pushblock')).pushBlock();
