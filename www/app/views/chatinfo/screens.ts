import type { Chat } from '#core/types';

/** Everything about a chat; with "media", at what was shared there. */
export const openChatInfo = async (chatId: number, focus?: 'media'): Promise<void> => (await import('./page')).openChatInfo(chatId, focus);

/** Changes how a group or channel looks to everybody. */
export const editChat = async (chat: Chat, onSaved?: () => void): Promise<void> => (await import('./edit')).editChat(chat, onSaved);
