/** Hides the application until its code is given. */
export const showLock = async (): Promise<true> => (await import('./watch')).showLock();

/** Has the user think of a code for the application. */
export const chooseCode = async (): Promise<string | null> => (await import('./lock')).chooseCode();
