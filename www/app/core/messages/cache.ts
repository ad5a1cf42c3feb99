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

/** Schedules the write of a chat's newest messages to the local cache. */
export function saveMessages(chatId: number): void {
  let write = writes.get(chatId);
  if (!write) {
    write = debounce(800, () => {
      writes.delete(chatId);
      const reach = reaches.get(chatId);
      if (!reach || !state.msgs.has(chatId) || state.partial.has(chatId)) return;
      const list = state.msgs.get(chatId) ?? [];
      // A hole in the copy would be taken for the history.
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

/** Takes a deleted message out of the copy, and its words out of those that quote it. */
export const forgetCached = (chatId: number, id: number): Promise<void> =>
  cedit<Message[]>(`m_${chatId}`, (cached) => cached.filter((message) => message.id !== id).map(requote(id, null)));

// Whatever lies here of topics may be of one that is hidden from the user now. The others are asked for anew when they are opened.
bus.on('ws:topics:changed', ({ chat_id, access }) => {
  if (!access) return;
  writes.get(chat_id)?.cancel();
  writes.delete(chat_id);
  void cdelMessages(chat_id);
  // The list has the last words of each chat.
  if (state.chatsLoaded) saveChats();
});
