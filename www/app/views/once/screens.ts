import { opens } from '#kit/opens';

export { isUnseen } from './unseen';

/** Shows what may be seen only once. */
export const openOnce = opens(async () => (await import('./layer')).openOnce);
