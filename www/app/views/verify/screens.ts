import { opens } from '#kit/opens';

/** The page for requesting a verification badge. */
export const openVerify = opens(async () => (await import('./page')).openVerify);
