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

/** The piece of a long text around the first match. */
function excerpt(text: string, query: string): string {
  if (text.length <= 120) return text;
  const at = Math.max(0, folded(text).indexOf(folded(query)) - 30);
  // Half an emoji at an end would show as a sign for something broken.
  return text.slice(at, at + 150).replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
}

/** The same piece from a whole word on, for those who read it. */
export function around(text: string, query: string): string {
  const piece = excerpt(text, query);
  return text.startsWith(piece) ? piece : `…${piece.replace(/^\S+\s/, '')}`;
}

/** Marks every match, of words that end there if `whole`. The text is cut first and escaped after, so no match can fall into an entity. */
export function highlight(text: string, query: string, whole = false): Html {
  const pattern = query.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/[её]/gi, '[её]') + (whole ? '(?![\\p{L}\\p{N}_])' : '');
  const parts = query ? text.split(new RegExp(`(${pattern})`, 'giu')) : [text];
  return trusted(parts.map((part, i) => (i % 2 ? `<mark>${esc(part)}</mark>` : esc(part))).join(''));
}

/** Where the words stand in a message, or what it is when they are in the name of its file, in a poll, in a list. */
export function foundWords(message: Message, query: string): Html {
  const text = plainText(message.text);
  // The words may stand apart from each other.
  const part = [query, ...query.split(/\s+/)].find((words) => folded(text).includes(folded(words)));
  if (part || message.type === 'text') return highlight(around(text, part ?? query), part ?? query);
  return highlight(previewText({ ...message, text: '' }), query);
}

interface Found {
  face: Face;
  size?: number;
  title: string;
  when: string;
  /** Who wrote it, before the words. */
  by?: string | null | false;
  words: Html;
}

/** The row of a message that a search has found. */
export const foundRow = ({ face, size = 44, title, when, by, words }: Found): Html => html`
  <button type="button" class="item found-message">
    ${avatar(face, size)}
    <span class="grow">
      <span class="title-line"><span class="name">${title}</span><span class="when">${when}</span></span>
      <small>${by && html`<b>${by}: </b>`}${words}</small>
    </span>
  </button>`;

/** The row of one that was found among many chats. */
export const foundInChats = ({ chat, topic, sender, created_at }: FoundMessage, words: Html): Html =>
  foundRow({
    face: (chat.type === 'private' && !chat.saved && chat.peer) || chat,
    title: topic ? `${chat.title} · ${topic}` : chat.title,
    when: shortTime(created_at),
    by: chat.type !== 'private' && chat.type !== 'channel' && sender && firstWord(sender.name),
    words,
  });

/** Opens the chat at the message, in its own topic where there are some. */
export function openFound({ id, chat_id, topic_id, chat }: FoundMessage): Promise<void> {
  const { forum } = state.chats.get(chat_id) ?? chat;
  return openChat(chat_id, null, { jumpTo: id ?? undefined, topic: forum ? (topic_id ?? 0) : undefined });
}

/** Has the service look into chats behind a code, too, as long as they are open on this device. */
export const lockedToo = (): string => (isUnlocked() ? '&locked=1' : '');

/** Nothing of a hidden chat is ever found, and of a locked one only after its code. */
export function mayBeFound(chatId: number): boolean {
  const { hidden, locked } = state.chats.get(chatId) ?? {};
  return !hidden && (!locked || !!isUnlocked());
}

/** Looks again when a message comes that holds the words. */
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

/** What was found shows what becomes of it: the new words of a message, and nothing of one that is deleted. */
export function keepTrue<T extends Message>(list: FoundList<T>, signal: AbortSignal, onChange?: (left: number) => void): void {
  const change = (id: number | null, to: (hit: T) => T[]) => {
    if (!list.items.some((hit) => hit.id === id)) return;
    const now = list.items.flatMap((hit) => (hit.id === id ? to(hit) : hit));
    list.show(now);
    onChange?.(now.length);
  };
  bus.on('msg:delete', ({ id }) => change(id, () => []), { signal });
  // What is encrypted was found by the words that this device knows.
  bus.on('msg:edit', (message) => message.type !== 'enc' && change(message.id, (hit) => [{ ...hit, ...message }]), { signal });
}

/** What was found while the protected chats were open goes from sight as soon as they aren't. */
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
