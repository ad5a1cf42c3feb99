/** The accounts of this device, as a block for the settings. */
export const accountsBlock = async (): Promise<HTMLElement> => (await import('./accountsblock')).accountsBlock();
