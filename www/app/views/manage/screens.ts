import { opens } from '#kit/opens';

/** The settings of a group, channel or server. */
export const openManage = opens(async () => (await import('./page')).openManage);

/** The page with the banned people. */
export const bansPage = opens(async () => (await import('./bans')).bansPage);
