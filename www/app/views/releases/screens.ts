/** Looks for a newer release and offers it. */
export const checkUpdate = async (options?: { manual?: boolean }): Promise<void> => (await import('./check')).checkUpdate(options);
