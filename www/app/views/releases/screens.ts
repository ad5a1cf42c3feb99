/** Looks for a newer release of the program in which this runs, and offers it. Asked for by hand, it always has an answer. */
export const checkUpdate = async (options?: { manual?: boolean }): Promise<void> => (await import('./check')).checkUpdate(options);
