import { opens } from '#kit/opens';

/** How a group or channel grows, and what is read there. */
export const openStats = opens(async () => (await import('./page')).openStats);
