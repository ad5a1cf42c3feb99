import { opens } from '#kit/opens';

/** How much room the application takes on this device, and what of it can go. */
export const openStorage = opens(async () => (await import('./page')).openStorage);
