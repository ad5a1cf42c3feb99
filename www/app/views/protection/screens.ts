/** Two-step sign-in and the code of the application. */
export const openProtection = async (): Promise<void> => (await import('./page')).openProtection();

/** How chats are encrypted. */
export const encryptionPage = async (): Promise<void> => (await import('./encryption')).encryptionPage();
