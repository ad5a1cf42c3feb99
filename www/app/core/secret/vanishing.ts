import { bus } from '../bus';
import { ls } from '../ls';
import { findMessage } from '../messages/loaded';
import { onDelete } from '../messages/messages';
import { isMe, state } from '../state';

/** Removes messages of secret chats when their timer ends. The service announces that, but may not reach this device. */

const KEPT = 'vanish';
/**
 * The time at which each message goes, by chat and id. It stays on the device: after reading without a connection, the service may deliver
 * the message again.
 */
const ends = new Map<string, number>(Object.entries(ls.get<Record<string, number>>(KEPT, {})));

/** Messages that were removed on this visit. */
const gone = new Set<string>();

const DAY = 86_400_000;
let timer = 0;

/** Removes expired messages, and sets the timer for the next ones. */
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

/** Starts the timers of the messages that were read. */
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
