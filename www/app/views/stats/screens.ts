import { opens } from '#kit/opens';

/** The statistics of a group or channel. */
export const openStats = opens(async () => (await import('./page')).openStats);
