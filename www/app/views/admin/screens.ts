import { opens } from '#kit/opens';

/** Opens the panel on a tab, or on the first that the user's role has. */
export const openAdmin = opens(async () => (await import('./panel')).openAdmin);
