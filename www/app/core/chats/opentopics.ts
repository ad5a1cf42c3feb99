import type { Message, SendBody } from '#common/types';
import { api, type CallOptions } from '../api';

/** The forum topic, or the folder of saved messages, that is on screen in each chat. */
export const openTopics = new Map<number, number>();
export const savedFolders = new Map<number, number | null>();

/** Posts a message into the topic or folder that is on screen, unless the body names another. */
export function postToChat(chatId: number, body: SendBody, options?: CallOptions): Promise<Message> {
  const onScreen: Pick<SendBody, 'topic_id' | 'saved_folder'> = {};
  if (savedFolders.has(chatId)) onScreen.saved_folder = savedFolders.get(chatId);
  if (openTopics.get(chatId)) onScreen.topic_id = openTopics.get(chatId);
  return api.post<Message>(`/api/chats/${chatId}/messages`, { ...onScreen, ...body }, options);
}
