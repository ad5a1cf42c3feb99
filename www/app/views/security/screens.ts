/** Two-step sign-in and the code of the application. */
export const openSecurity = async (): Promise<void> => (await import('./page')).openSecurity();

/** How chats are encrypted. */
export const encryptionPage = async (): Promise<void> => (await import('./encryption')).encryptionPage();
