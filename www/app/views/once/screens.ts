import { opens } from '#kit/opens';

export { isUnseen } from './unseen';

/** Opens a view-once picture or video. */
export const openOnce = opens(async () => (await import('./layer')).openOnce);
