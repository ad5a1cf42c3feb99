import { opens } from '#kit/opens';

/** Shows what may be seen only once. */
export const openOnce = opens(async () => (await import('./layer')).openOnce);
