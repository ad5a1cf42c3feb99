import type { Message } from '#common/types';
import { type Debounced, debounce } from '../async';
import { bus } from '../bus';
import { saveChats } from '../chats/cache';
import { openTopics } from '../chats/opentopics';
import { cdelMessages, cedit, cget, cset } from '../device/cache';
import { onHide } from '../platform';
import { checkAll, checkMessage } from '../records';
import { isSent, newestId, type Sent, state } from '../state';
import { isLoaded, joinMessages, NO_SESSION, reaches, renewed, sentOf, setMessages } from './loaded';
import { requote } from './quotes';

const CACHED = 80;

const cacheKey = (chatId: number): string => {
  const topic = openTopics.get(chatId);
  return `m_${chatId}${topic === undefined ? '' : `_t${topic}`}`;
};

/** Shows the messages of the last visit until the service answers. */
export async function loadCachedMessages(chatId: number): Promise<boolean> {
  if (isLoaded(chatId)) return false;
  const key = cacheKey(chatId);
  const list = checkAll(checkMessage, await cget(key)) as Sent[];
  if (!list.length || isLoaded(chatId) || key !== cacheKey(chatId)) return false;
  setMessages(chatId, joinMessages(list, sentOf(chatId)));
  reaches.set(chatId, { to: newestId(list), session: NO_SESSION, asked: 0 });
  renewed.delete(chatId);
  return true;
}

const writes = new Map<number, Debounced>();

/** Saves a chat's newest messages on the device, a moment later. */
export function saveMessages(chatId: number): void {
  let write = writes.get(chatId);
  if (!write) {
    write = debounce(800, () => {
      writes.delete(chatId);
      const reach = reaches.get(chatId);
      if (!reach || !state.msgs.has(chatId) || state.partial.has(chatId)) return;
      const list = state.msgs.get(chatId) ?? [];
      // The next visit would take a list with a hole for the whole history.
      const end = list.findLastIndex((message) => isSent(message) && message.id <= reach.to) + 1;
      void cset(cacheKey(chatId), list.slice(Math.max(0, end - CACHED), end));
    });
    writes.set(chatId, write);
  }
  write();
}

onHide(() => {
  for (const write of writes.values()) write.now();
});

/** Removes a deleted message from the local copy, and from the messages that quote it. */
export const forgetCached = (chatId: number, id: number): Promise<void> =>
  cedit<Message[]>(`m_${chatId}`, (cached) => cached.filter((message) => message.id !== id).map(requote(id, null)));

// The copies may be of topics that are hidden from the user from this moment on. The other topics are loaded again when they open.
bus.on('ws:topics:changed', ({ chat_id, access }) => {
  if (!access) return;
  writes.get(chat_id)?.cancel();
  writes.delete(chat_id);
  void cdelMessages(chat_id);
  // The chat records hold last messages, which may be from such a topic.
  if (state.chatsLoaded) saveChats();
});
