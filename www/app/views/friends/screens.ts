import { opens } from '#kit/opens';

/** People from the phone book who are here. */
export const discoverPage = opens(async () => (await import('./discover/page')).discoverPage);

/** Somebody's friends. */
export const openFriendList = opens(async () => (await import('./friendlist')).openFriendList);
