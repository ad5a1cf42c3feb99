import type { User } from '#core/types';

/** People from the phone book who are here. */
export const discoverPage = async (): Promise<void> => (await import('./discover/page')).discoverPage();

/** Somebody's friends. */
export const openFriendList = async (user: User): Promise<void> => (await import('./friendlist')).openFriendList(user);
