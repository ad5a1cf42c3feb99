/** The list of accounts for the settings. */
export const accountsBlock = async (): Promise<HTMLElement> => (await import('./accountsblock')).accountsBlock();
