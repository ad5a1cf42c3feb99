import { firstWord, shortTime } from '#common/format';
import { namesOf } from '#common/messages/kinds';
import { folded, plainText } from '#common/messages/plaintext';
import type { Face, FoundMessage, Message } from '#common/types';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { previewText } from '#core/messages/preview';
import { state } from '#core/state';
import { avatar } from '#kit/avatar';
import { esc, type Html, html, trusted } from '#kit/html';
import { isUnlocked, openChat } from '#screens';
import './found.css';

/** The part of a long text around the first match. */
function excerpt(text: string, query: string): string {
  if (text.length <= 120) return text;
  const at = Math.max(0, folded(text).indexOf(folded(query)) - 30);
  // Half of an emoji at either end would show as a replacement character.
  return text.slice(at, at + 150).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
}

/** The same part, but from the beginning of a word. */
export function around(text: string, query: string): string {
  const piece = excerpt(text, query);
  return text.startsWith(piece) ? piece : `…${piece.replace(/^\S+\s/, '')}`;
}

/**
 * Marks every match, with `whole` only at the end of a word. The text is split before it is escaped, so that no match is inside an entity.
 */
export function highlight(text: string, query: string, whole = false): Html {
  const pattern = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[её]/gi, '[её]') + (whole ? '(?![\\p{L}\\p{N}_])' : '');
  const parts = query ? text.split(new RegExp(`(${pattern})`, 'giu')) : [text];
  return trusted(parts.map((part, i) => (i % 2 ? `<mark>${esc(part)}</mark>` : esc(part))).join(''));
}

/** The part of a message that matches. If the match is in the name of a file, in a poll or a list, the message's preview. */
export function foundWords(message: Message, query: string): Html {
  const text = plainText(message.text);
  // The words of the query may be apart from each other.
  const part = [query, ...query.split(/\s+/)].find((words) => folded(text).includes(folded(words)));
  if (part || message.type === 'text') return highlight(around(text, part ?? query), part ?? query);
  return highlight(previewText({ ...message, text: '' }), query);
}

interface Found {
  face: Face;
  size?: number;
  title: string;
  when: string;
  /** The author, before the text. */
  by?: string | null | false;
  words: Html;
}

/** The row of a found message. */
export const foundRow = ({ face, size = 44, title, when, by, words }: Found): Html => html`
  <button type="button" class="item found-message">
    ${avatar(face, size)}
    <span class="grow">
      <span class="title-line"><span class="name">${title}</span><span class="when">${when}</span></span>
      <small>${by && html`<b>${by}: </b>`}${words}</small>
    </span>
  </button>`;

/** The row of a message found in all chats. */
export const foundInChats = ({ chat, topic, sender, created_at }: FoundMessage, words: Html): Html =>
  foundRow({
    face: (chat.type === 'private' && !chat.saved && chat.peer) || chat,
    title: topic ? `${chat.title} · ${topic}` : chat.title,
    when: shortTime(created_at),
    by: chat.type !== 'private' && chat.type !== 'channel' && sender && firstWord(sender.name),
    words,
  });

/** Opens the chat at the message, in its topic. */
export function openFound({ id, chat_id, topic_id, chat }: FoundMessage): Promise<void> {
  const { forum } = state.chats.get(chat_id) ?? chat;
  return openChat(chat_id, null, { jumpTo: id ?? undefined, topic: forum ? (topic_id ?? 0) : undefined });
}

/** A query part that also searches chats behind a code, while they are unlocked on this device. */
export const lockedToo = (): string => (isUnlocked() ? '&locked=1' : '');

/** Messages of hidden chats are never found, those of locked chats only after the code. */
export function mayBeFound(chatId: number): boolean {
  const { hidden, locked } = state.chats.get(chatId) ?? {};
  return !hidden && (!locked || !!isUnlocked());
}

/** Repeats the search when a message with these words arrives. */
export function joinNews(query: () => string, look: () => unknown, signal: AbortSignal): void {
  const soon = debounce(300, look);
  signal.addEventListener('abort', soon.cancel);
  const onMessage = (message: Message) => {
    const words = folded(query()).split(/\s+/).filter(Boolean);
    const text = folded([plainText(message.text), ...namesOf(message)].join(' '));
    if (words.length && words.every((word) => text.includes(word))) soon();
  };
  bus.on('msg:new', onMessage, { signal });
}

interface FoundList<T> {
  readonly items: readonly T[];
  show(items: readonly T[]): void;
}

/** Updates or removes found messages when they are edited or deleted. */
export function keepTrue<T extends Message>(list: FoundList<T>, signal: AbortSignal, onChange?: (left: number) => void): void {
  const change = (id: number | null, to: (hit: T) => T[]) => {
    if (!list.items.some((hit) => hit.id === id)) return;
    const now = list.items.flatMap((hit) => (hit.id === id ? to(hit) : hit));
    list.show(now);
    onChange?.(now.length);
  };
  bus.on('msg:delete', ({ id }) => change(id, () => []), { signal });
  // Encrypted messages were found by the text that this device has decrypted.
  bus.on('msg:edit', (message) => message.type !== 'enc' && change(message.id, (hit) => [{ ...hit, ...message }]), { signal });
}

/** Removes found messages of protected chats when these are locked again. */
export function keepCovered(list: FoundList<FoundMessage>, signal: AbortSignal, onChange?: (left: number) => void): void {
  const look = (id?: number) => {
    if (id !== undefined) return;
    const left = list.items.filter(({ chat_id }) => mayBeFound(chat_id));
    if (left.length === list.items.length) return;
    list.show(left);
    onChange?.(left.length);
  };
  bus.on('chats', look, { signal });
  keepTrue(list, signal, onChange);
}
