import { notYet } from '#core/notyet';
import type { Chat, Message } from '#core/types';

export const openMessageComments = notYet<[message: Message, chat: Chat]>('openMessageComments');
