import type { Message, SendBody } from '#common/types';
import { api, type CallOptions } from '../api';

/** Forum topics and saved-message folders on screen, by chat: messages posted there belong to them. */
export const openTopics = new Map<number, number>();
export const savedFolders = new Map<number, number | null>();

/** Posts a message into what is on screen of the chat, unless the body names another topic or folder. */
export function postToChat(chatId: number, body: SendBody, options?: CallOptions): Promise<Message> {
  const onScreen: Pick<SendBody, 'topic_id' | 'saved_folder'> = {};
  if (savedFolders.has(chatId)) onScreen.saved_folder = savedFolders.get(chatId);
  if (openTopics.get(chatId)) onScreen.topic_id = openTopics.get(chatId);
  return api.post<Message>(`/api/chats/${chatId}/messages`, { ...onScreen, ...body }, options);
}
