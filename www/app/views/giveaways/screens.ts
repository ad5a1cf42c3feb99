import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const createGiveaway = notYet<[chat: Chat]>('createGiveaway');
