import type { OwnedGift, User } from '#core/types';
import type { GiftChanges } from './owned';

/** Lets the user choose a gift for somebody. */
export const sendGift = async (user: User, onDone?: () => void): Promise<void> => (await import('./send')).sendGift(user, onDone);

/** A gift that somebody has. On the user's `own` shelf there is more to do with it. */
export const openGift = async (gift: OwnedGift, own: boolean, changes: GiftChanges): Promise<void> =>
  (await import('./owned')).openGift(gift, own, changes);
