import { opens } from '#kit/opens';

/** Opens the staff's panel on a tab, by default on the first one of the user's role. */
export const openAdmin = opens(async () => (await import('./panel')).openAdmin);
