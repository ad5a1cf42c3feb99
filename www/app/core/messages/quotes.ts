import { standsIn } from '#common/messages/letters';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { isSent, state } from '../state';
import { tellFlights } from './loaded';

/** Has a message that answers another one quote it as it is now. Of a deleted one, only that it was there is left. */
export const requote =
  (id: number, now: Message | null) =>
  <M extends Message>(message: M): M => {
    const { reply_to: old } = message;
    if (old?.id !== id) return message;
    if (!now || now.deleted) return { ...message, reply_to: { id, sender_name: old.sender_name, deleted: true } };
    const { type, text, media } = now;
    const quote = old.quote && standsIn(old.quote, text) ? old.quote : null;
    return { ...message, reply_to: { ...old, type, text, media, quote } };
  };

/** Changes the loaded messages that quote a changed or deleted one. Each is told as changed itself. */
export function followQuotes(chatId: number, id: number, now: Message | null): void {
  const edit = requote(id, now);
  tellFlights(chatId, ({ edits }) => edits.push(edit));
  const list = state.msgs.get(chatId) ?? [];
  list.forEach((message, at) => {
    const changed = edit(message);
    if (changed === message) return;
    // A copy that waits for its answer is known to others as it is.
    if (isSent(message)) list[at] = changed;
    else Object.assign(message, changed);
    bus.emit('msg:edit', list[at]);
  });
}
