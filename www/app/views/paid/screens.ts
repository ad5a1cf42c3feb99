import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const subscribeToChannel = notYet<[chat: Chat]>('subscribeToChannel');

export const setChannelPrice = notYet<[chat: Chat]>('setChannelPrice');
