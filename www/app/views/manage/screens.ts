import { opens } from '#kit/opens';

/** Everything that those decide who run a group, channel or server. */
export const openManage = opens(async () => (await import('./page')).openManage);
