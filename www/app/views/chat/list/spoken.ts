import { dayLabel, dur, hm } from '#common/format';
import { isKind, isNews } from '#common/messages/content';
import type { Message, Reaction } from '#common/types';
import { isRead } from '#core/chats/readmarks';
import { previewText } from '#core/messages/preview';
import { inBackground } from '#core/platform';
import { isMe, state } from '#core/state';
import { announce } from '#kit/announce';
import { firstOfMany } from '#kit/firstofmany';
import { focusedNow } from '#kit/focus';
import { h, html } from '#kit/html';
import { liveRegion } from '#kit/overlays';
import type { ChatView } from '../view';
import { unreadLine } from './unread';

export const writerOf = ({ chat, isChannel }: ChatView, { sender }: Message): string =>
  isChannel ? chat.title : isMe(sender) ? 'Вы' : (sender?.name ?? chat.title);

const cut = (text: string): string => (text.length > 80 ? `${text.slice(0, 80)}…` : text);

/** What the preview of a message leaves out: the length of a recording, the size of a picture without a caption. */
function measure(message: Message): string | undefined {
  if (isKind(message, 'voice', 'videonote', 'video')) return message.media?.duration ? dur(message.media.duration) : undefined;
  if (!isKind(message, 'image') || message.text) return undefined;
  const { w, h } = message.media ?? {};
  return w && h ? `${w} на ${h}` : undefined;
}

/** The accessible name of a message: sender, content, the message it answers, time and state. */
export function spokenLine(view: ChatView, message: Message): string {
  const { id, pending, created_at: time, edited_at: edited, reply_to: answered, reactions } = message;
  const own = isMe(message.sender) && !view.isChannel && !view.chat.saved;
  const facts = [
    id !== null && id === view.unread.id && unreadLine,
    view.selection.on && (view.selection.has(id) ? 'выбрано' : 'не выбрано'),
    `${writerOf(view, message)}: ${previewText(message)}`,
    measure(message),
    answered && `ответ на: ${[answered.sender_name, cut(answered.quote || previewText(answered))].filter(Boolean).join(', ')}`,
    !!reactions?.length && `реакции: ${reactions.map(({ emoji, users }) => `${emoji} ${users.length}`).join(', ')}`,
    edited && 'изменено',
    `${dayLabel(time)}, ${hm(time)}`,
    own && (pending ? 'отправляется' : isRead(view.chat, message) ? 'прочитано' : 'отправлено'),
  ];
  return facts.filter(Boolean).join(', ');
}

/** Updates the accessible name of the focused message. */
export function speakFocused(view: ChatView): void {
  const at = view.list.querySelector('.bubble:focus');
  const message = at && view.messageOf(at);
  if (message) at.ariaLabel = spokenLine(view, message);
}

/** Announces new reactions to the user's messages in the open conversation. `before` is the message as it was. */
export function announceReactions(view: ChatView, before: Message | undefined, reactions: readonly Reaction[]): void {
  if (!before || !isMe(before.sender) || !view.onTop || inBackground()) return;
  const had = (emoji: string, user: number) => before.reactions?.some((given) => given.emoji === emoji && given.users.includes(user));
  const fresh = reactions.filter(({ emoji, users }) => users.some((user) => user !== state.me?.id && !had(emoji, user)));
  if (fresh.length) announce(`Реакция ${fresh.map(({ emoji }) => emoji).join(' ')} на ваше сообщение: ${cut(previewText(before))}`);
}

/**
 * Announces the result of a change: the state of a game, whose live region is silent because it is replaced with its
 * row, or the new text of the focused message, as after a press on a bot's button.
 */
export function announceChange(view: ChatView, message: Message, change: () => void): void {
  const row = () => (message.id === null ? null : view.row(message.id));
  const standing = () => row()?.querySelector('[aria-live]')?.textContent;
  const old = message.id === null ? undefined : view.drawn.get(message.id);
  const words = row()?.contains(focusedNow()) && old && previewText(old);
  const before = standing();
  change();
  const [was, now] = before ? [before, standing()] : [words, words && previewText(message)];
  if (now && now !== was && view.onTop && !inBackground()) announce(now);
}

/** Announces new messages of others in the open conversation. Of several in a row, it reads the first and then their number. */
export function announcer(view: ChatView): (message: Message) => void {
  // Inside the conversation, a screen reader would find each new message twice.
  const log = h(html`<div class="unseen" role="log"></div>`);
  liveRegion().append(log);
  view.signal.addEventListener('abort', () => log.remove());
  const write = (text: string) => {
    log.textContent = text;
  };
  const isFirst = firstOfMany(write, view.signal);
  return (message) => {
    // The call has just ended for both: reading it out would sound like the next call.
    const held = message.type === 'call' && !isNews(message);
    if (isMe(message.sender) || held || !view.onTop || inBackground()) return;
    if (isFirst()) write(`${writerOf(view, message)}: ${previewText(message)}`);
  };
}
