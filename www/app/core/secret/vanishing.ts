import { bus } from '../bus';
import { ls } from '../ls';
import { findMessage } from '../messages/loaded';
import { onDelete } from '../messages/messages';
import { isMe, state } from '../state';

/**
 * Messages of a secret chat with a timer go some time after they were read. The service tells when; a device that it doesn't
 * reach has to see to it by itself.
 */

const KEPT = 'vanish';
/** When each message goes, by chat and number. Who has read without a connection may get it once more: it goes again. */
const ends = new Map<string, number>(Object.entries(ls.get<Record<string, number>>(KEPT, {})));

/** Those that went on this visit. */
const gone = new Set<string>();

const DAY = 86_400_000;
let timer = 0;

/** Takes away what is over, and waits for what comes next. */
export function sweep(): void {
  clearTimeout(timer);
  const now = Date.now();
  let next = now + DAY;
  for (const [key, at] of ends) {
    const [chat_id, id] = key.split('_').map(Number);
    if (at > now) next = Math.min(next, at);
    else if (!gone.has(key) || findMessage(chat_id, id)) {
      gone.add(key);
      onDelete({ chat_id, id });
    }
    if (at < now - 30 * DAY) ends.delete(key);
  }
  ls.set(KEPT, Object.fromEntries(ends));
  if (ends.size) timer = window.setTimeout(sweep, next - now);
}

/** The time of what has been read in the chat begins. */
export function watchRead(chatId: number): void {
  const { type, ttl, ttl_after = 0, last_read_id = 0, peer_read_id = 0 } = state.chats.get(chatId) ?? {};
  if (type !== 'secret' || !ttl) return;
  for (const { id, sender, type } of state.msgs.get(chatId) ?? []) {
    const read = isMe(sender) ? peer_read_id : last_read_id;
    const key = `${chatId}_${id}`;
    if (id && id > (ttl_after ?? 0) && id <= read && type !== 'system' && !ends.has(key)) ends.set(key, Date.now() + ttl * 1000);
  }
  sweep();
}

bus.on('ws:message_delete', ({ chat_id, id }) => ends.delete(`${chat_id}_${id}`));
