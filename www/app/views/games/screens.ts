import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const pickGame = notYet<[chat: Chat]>('pickGame');
