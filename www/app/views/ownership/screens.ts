import { opens } from '#kit/opens';

/** The owner gives a group, channel or server away, or sells it. */
export const openOwnership = opens(async () => (await import('./page')).openOwnership);
