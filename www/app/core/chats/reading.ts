import { api } from '../api';
import { bus } from '../bus';
import { reaches } from '../messages/loaded';
import { socket } from '../net/socket';
import { state } from '../state';
import { markRead, sendMark } from './readmarks';

/**
 * Marks a chat as read up to its newest loaded message, here and on the service. Never goes backwards, and keeps the unread count while
 * it includes messages that aren't loaded.
 */
export function readChat(chatId: number): void {
  const chat = state.chats.get(chatId);
  const reach = reaches.get(chatId);
  if (!chat?.member || !reach?.to || state.partial.has(chatId)) return;
  const read = chat.last_read_id ?? 0;
  const last = chat.last_message?.id ?? 0;
  // A list that follows the chat has its newest message, even where the record still names a deleted one.
  const covers = reach.session === socket.session ? Math.max(reach.to, last) : reach.to;
  if (reach.to > read || (chat.unread && covers >= last)) {
    const point = Math.max(reach.to, read);
    markRead(chatId, point, covers);
    void sendMark({ chatId, messageId: point, covers });
  }
  bus.emit('chat:seen', chatId);
}

/** Marks the open topic as read, unless `marked` says that this was done. Returns the new mark. */
export function readTopic(chatId: number, topicId: number, marked: number): number {
  const newest = reaches.get(chatId)?.to ?? 0;
  if (!state.chats.get(chatId)?.member || state.partial.has(chatId) || newest <= marked) return marked;
  void sendMark({ chatId, topicId, messageId: newest, covers: 0 });
  return newest;
}

export const readTopicTo = (chatId: number, topicId: number, messageId: number): Promise<void> =>
  sendMark({ chatId, topicId, messageId, covers: 0 });

/** Marks as read what is in the chat at this moment. */
export async function readAll(chatId: number): Promise<void> {
  const last = state.chats.get(chatId)?.last_message?.id;
  if (!last) return;
  await api.post(`/api/chats/${chatId}/read`, { message_id: last });
  markRead(chatId, last);
}
