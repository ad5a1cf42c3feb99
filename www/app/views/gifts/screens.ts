import { notYet } from '#core/notyet';
import type { User } from '#core/types';

export const sendGift = notYet<[user: User, onDone?: () => void]>('sendGift');
