import { api } from './api';
import { bus } from './bus';
import { changeChat, fetchChat, upsertChat } from './chats';
import { reaches } from './loaded';
import { orLater } from './resync';
import { socket } from './socket';
import { state } from './state';
import { updateUnread } from './unread';

const recounts = new Set<number>();

/** Only the service can count what is left unread after a part was read elsewhere or deleted. */
export function recount(id: number): void {
  if (!state.chats.get(id)?.unread || recounts.has(id)) return;
  recounts.add(id);
  setTimeout(() => {
    recounts.delete(id);
    void fetchChat(id).catch(() => {});
  }, 300);
}

/** Marks a chat as read up to a message. Nothing stays unread when that covers its last one. */
export function markRead(id: number, messageId: number, covers = messageId): void {
  changeChat(id, (chat) => {
    chat.last_read_id = Math.max(chat.last_read_id ?? 0, messageId);
    if (covers >= (chat.last_message?.id ?? 0)) chat.unread = 0;
  });
  updateUnread();
  bus.emit('chats', id);
}

/**
 * Marks a chat as read up to its newest loaded message, here at once and on the service. Never goes backwards, and leaves
 * the unread count alone while messages that it counts are not loaded.
 */
export function readChat(chatId: number): void {
  const chat = state.chats.get(chatId);
  const reach = reaches.get(chatId);
  if (!chat?.member || !reach?.to || state.partial.has(chatId)) return;
  const read = chat.last_read_id ?? 0;
  const last = chat.last_message?.id ?? 0;
  // A list that follows the chat has its newest message, even where the record still names a deleted one.
  const covers = reach.session === socket.session ? Math.max(reach.to, last) : reach.to;
  if (reach.to <= read && !(chat.unread && covers >= last)) return;
  const point = Math.max(reach.to, read);
  markRead(chatId, point, covers);
  void api.post(`/api/chats/${chatId}/read`, { message_id: point }).catch(orLater);
}

/** Marks the open topic as read, unless that was done up to the same message. Answers up to where it is marked. */
export function readTopic(chatId: number, topicId: number, marked: number): number {
  const newest = reaches.get(chatId)?.to ?? 0;
  if (!state.chats.get(chatId)?.member || state.partial.has(chatId) || newest <= marked) return marked;
  api.post<{ unread: number }>(`/api/chats/${chatId}/topics/${topicId}/read`, { message_id: newest }).then(
    ({ unread }) => {
      upsertChat({ id: chatId, unread });
      bus.emit('forum:refresh', chatId);
    },
    () => {},
  );
  return newest;
}

bus.on('ws:read', ({ chat_id, user_id, message_id }) => {
  const chat = state.chats.get(chat_id);
  if (!chat) return;
  if (user_id === state.me?.id) {
    markRead(chat_id, message_id);
    return recount(chat_id);
  }
  changeChat(chat_id, (record) => {
    record.peer_read_id = Math.max(record.peer_read_id ?? 0, message_id);
  });
  bus.emit('chat:read', { chat_id, message_id });
  if (chat.type === 'private') bus.emit('chats', chat_id);
});
