/** How much room the application takes on this device, and what of it can go. */
export const openStorage = async (): Promise<void> => (await import('./page')).openStorage();
