import { type Debounced, debounce } from './async';
import { cedit, cget, cset } from './cache';
import { isLoaded, joinMessages, NO_SESSION, reaches, renewed, sentOf, setMessages } from './loaded';
import { openTopics } from './opentopics';
import { onHide } from './platform';
import { newestId, type Sent, state } from './state';
import type { Message } from './types';

const CACHED = 80;

const cacheKey = (chatId: number): string => {
  const topic = openTopics.get(chatId);
  return `m_${chatId}${topic === undefined ? '' : `_t${topic}`}`;
};

/** Shows the messages of the last visit until the service answers. */
export async function loadCachedMessages(chatId: number): Promise<boolean> {
  if (isLoaded(chatId)) return false;
  const key = cacheKey(chatId);
  const list = await cget<Sent[]>(key);
  if (!list?.length || isLoaded(chatId) || key !== cacheKey(chatId)) return false;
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
      // A hole in the copy would be taken for the history.
      const list = sentOf(chatId).filter(({ id }) => id <= reach.to);
      void cset(cacheKey(chatId), list.slice(-CACHED));
    });
    writes.set(chatId, write);
  }
  write();
}

onHide(() => {
  for (const write of writes.values()) write.now();
});

export const forgetCached = (chatId: number, id: number): Promise<void> =>
  cedit<Message[]>(`m_${chatId}`, (cached) => cached.filter((message) => message.id !== id));
