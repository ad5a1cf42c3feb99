import { standsIn } from '#common/messages/letters';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { isSent, state } from '../state';
import { eachFlight } from './loaded';

/** Updates the quote of a message in those that answer it. Of a deleted message, the quote only says that it was there. */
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

/** Updates all loaded messages that quote a changed or deleted one. */
export function followQuotes(chatId: number, id: number, now: Message | null): void {
  const edit = requote(id, now);
  eachFlight(chatId, ({ edits }) => edits.push(edit));
  const list = state.msgs.get(chatId) ?? [];
  list.forEach((message, at) => {
    const changed = edit(message);
    if (changed === message) return;
    // Screens hold the pending copy itself, so it is changed in place.
    if (isSent(message)) list[at] = changed;
    else Object.assign(message, changed);
    bus.emit('msg:edit', list[at]);
  });
}
