import { opens } from '#kit/opens';

/** The page about two-step sign-in and the application's code. */
export const openProtection = opens(async () => (await import('./page')).openProtection);

/** The page about encryption. */
export const encryptionPage = opens(async () => (await import('./encryption')).encryptionPage);
