import type { Chat, Message } from '#core/types';

export const openMessageComments = async (message: Message, chat: Chat): Promise<void> =>
  (await import('./sheet')).openMessageComments(message, chat);
