import { opens } from '#kit/opens';

/** Everything that those decide who run a group, channel or server. */
export const openManage = opens(async () => (await import('./page')).openManage);

/** Those who were sent away for good, for whoever may let them back. */
export const bansPage = opens(async () => (await import('./bans')).bansPage);
