import { opens } from '#kit/opens';

/** Two-step sign-in and the code of the application. */
export const openProtection = opens(async () => (await import('./page')).openProtection);

/** How chats are encrypted. */
export const encryptionPage = opens(async () => (await import('./encryption')).encryptionPage);
