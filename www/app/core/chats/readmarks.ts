import type { Chat, Message } from '#common/types';
import { api, isUnanswered } from '../api';
import { debounce, ignore } from '../async';
import { bus } from '../bus';
import { socket } from '../net/socket';
import { state } from '../state';
import { saveChat } from './cache';
import { changeChat, chatChanged, fetchChat } from './chats';
import { addMark, dropMark, keepMark, type ReadMark, unsentMarks } from './unsentmarks';

const recounts = new Set<number>();

/** After a part was read elsewhere or deleted, only the service can count what is still unread. */
export function recount(id: number): void {
  if (!state.chats.get(id)?.unread || recounts.has(id)) return;
  recounts.add(id);
  setTimeout(() => {
    recounts.delete(id);
    void fetchChat(id).catch(ignore);
  }, 300);
}

/** Marks a chat as read up to a message. If that `covers` the last one, nothing stays unread. */
export function markRead(id: number, messageId: number, covers = messageId): void {
  const before = state.chats.get(id)?.unread;
  changeChat(id, (chat) => {
    chat.last_read_id = Math.max(chat.last_read_id ?? 0, messageId);
    if (covers >= (chat.last_message?.id ?? 0)) chat.unread = 0;
  });
  // A message that is read as it comes was never counted as unread: the row needs no redraw.
  if (state.chats.get(id)?.unread === before) saveChat(id);
  else chatChanged(id);
}

/** Sends a mark to the service. If the request fails, the mark is kept and sent again. */
export async function sendMark(mark: ReadMark): Promise<void> {
  const { chatId, topicId, messageId } = mark;
  addMark(mark);
  const topic = topicId === undefined ? '' : `/topics/${topicId}`;
  try {
    // The user may close the page right after reading.
    await api.post(`/api/chats/${chatId}${topic}/read`, { message_id: messageId }, { keepalive: true });
  } catch (error) {
    if (isUnanswered(error)) {
      keepMark(mark);
      return sendSoon();
    }
  }
  dropMark(mark);
  if (topicId === undefined) return recount(chatId);
  // Has forums on screen load their unread counts. The answer above may lack messages written since.
  bus.emit('forum:refresh', chatId);
}

const sendMarks = (): void => unsentMarks().forEach((mark) => void sendMark(mark));

// A request can fail while the realtime channel stands. No `resync` would come then.
const sendSoon = debounce(5000, () => {
  if (socket.connected) sendMarks();
});

bus.on('resync', sendMarks);

/** Up to which message others have read a topic, since the application started. Messages read before that have `read` set. */
const readInTopics = new Map<string, number>();
const inTopic = (chatId: number, topicId?: number | null): string => `${chatId} ${topicId ?? 0}`;

/** Whether somebody else has read a message. */
export function isRead({ id: chatId, forum, peer_read_id }: Chat, { id, topic_id, read }: Message): boolean {
  const to = (forum ? readInTopics.get(inTopic(chatId, topic_id)) : peer_read_id) ?? 0;
  return id !== null && (!!read || to >= id);
}

bus.on('ws:read', ({ chat_id, user_id, message_id, topic_id }) => {
  const chat = state.chats.get(chat_id);
  if (!chat) return;
  if (user_id === state.me?.id) {
    markRead(chat_id, message_id);
    return recount(chat_id);
  }
  if (topic_id !== undefined) {
    const key = inTopic(chat_id, topic_id);
    readInTopics.set(key, Math.max(readInTopics.get(key) ?? 0, message_id));
  } else
    changeChat(chat_id, (record) => {
      record.peer_read_id = Math.max(record.peer_read_id ?? 0, message_id);
    });
  bus.emit('chat:read', { chat_id, message_id });
  if (chat.type === 'private') bus.emit('chats', chat_id);
});
