import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openStats = notYet<[chat: Chat]>('openStats');
