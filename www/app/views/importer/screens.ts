/** Brings a history along from another messenger. */
export const openImport = async (): Promise<void> => (await import('./page')).openImport();
