import { debounce } from '#core/async';
import { dayLabel, hm, plural } from '#core/format';
import { previewText } from '#core/messages/preview';
import { inBackground } from '#core/platform';
import { isMe } from '#core/state';
import type { Message } from '#core/types';
import { h, html } from '#kit/html';
import { liveRegion } from '#kit/overlays';
import type { ChatView } from '../view';

export const writerOf = ({ chat, isChannel }: ChatView, { sender }: Message): string =>
  isChannel ? chat.title : isMe(sender) ? 'Вы' : (sender?.name ?? chat.title);

/** A message in one line, for those who don't see it: who wrote it, what, when, and whether it was read. */
export function spokenLine(view: ChatView, message: Message): string {
  const { id, pending, created_at: time, edited_at: edited } = message;
  const own = isMe(message.sender) && !view.isChannel && !view.chat.saved;
  const read = (view.chat.peer_read_id ?? 0) >= (id ?? Number.POSITIVE_INFINITY);
  const facts = [
    `${writerOf(view, message)}: ${previewText(message)}`,
    edited && 'изменено',
    `${dayLabel(time)}, ${hm(time)}`,
    own && (pending ? 'отправляется' : read ? 'прочитано' : 'отправлено'),
  ];
  return facts.filter(Boolean).join(', ');
}

/** Reads out what others write into the open conversation. Of many messages in a row it says how many more came. */
export function announcer(view: ChatView): (message: Message) => void {
  // Outside the conversation, which a reader would otherwise find to hold each new message twice.
  const log = h(html`<div class="unseen" role="log"></div>`);
  liveRegion().append(log);
  let [busy, more] = [false, 0];
  const rest = debounce(1500, () => {
    if (more) log.textContent = `Ещё ${plural(more, 'сообщение', 'сообщения', 'сообщений')}`;
    [busy, more] = [false, 0];
  });
  view.signal.addEventListener('abort', () => {
    rest.cancel();
    log.remove();
  });
  return (message) => {
    if (isMe(message.sender) || !view.onTop || inBackground()) return;
    if (busy) more++;
    else log.textContent = `${writerOf(view, message)}: ${previewText(message)}`;
    busy = true;
    rest();
  };
}
