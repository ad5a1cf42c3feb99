import { opens } from '#kit/opens';

/** Where a person shows who they are, for the badge beside their name. */
export const openVerify = opens(async () => (await import('./page')).openVerify);
