import { opens } from '#kit/opens';

/** The page with the application's storage on this device. */
export const openStorage = opens(async () => (await import('./page')).openStorage);
