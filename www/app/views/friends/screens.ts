import { opens } from '#kit/opens';

/** Finds contacts from the phone book who use the application. */
export const discoverPage = opens(async () => (await import('./discover/page')).discoverPage);

/** Opens a person's friends. */
export const openFriendList = opens(async () => (await import('./friendlist')).openFriendList);
