import { notYet } from '#core/notyet';
import type { User } from '#core/types';

export const sendGift = notYet<[user: User, onDone?: () => void]>('sendGift');

/** The gifts that somebody shows on their profile; null when there are none. */
export const giftsSection = notYet<[userId: number, own: boolean, signal: AbortSignal], Promise<HTMLElement | null>>('giftsSection');
