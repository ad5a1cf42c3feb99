import { notYet } from '#core/notyet';
import type { User } from '#core/types';

/** People from the phone book who are here. */
export const discoverPage = notYet<[]>('discoverPage');

/** Somebody's friends. */
export const openFriendList = notYet<[user: User]>('openFriendList');
