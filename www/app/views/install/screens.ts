import { opens } from '#kit/opens';

/** The ways to install the application. */
export const appsSheet = opens(async () => (await import('./appssheet')).appsSheet);

/** The settings for notifications while no tab is open. */
export const pushBlock = async (): Promise<HTMLElement> => (await import('./pushblock')).pushBlock();
