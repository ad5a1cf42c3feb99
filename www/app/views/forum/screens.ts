import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openForum = notYet<[chat: Chat, options?: { jumpTo?: number }]>('openForum');
