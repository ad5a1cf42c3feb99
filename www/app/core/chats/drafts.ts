import { ls } from '../ls';

/** A draft: its text, the message that it answers, and the words quoted from it. */
export interface Unsent {
  text: string;
  reply_to?: number | null;
  quote?: string | null;
}

export const NOTHING: Unsent = { text: '' };

const print = ({ text, reply_to, quote }: Unsent): string => JSON.stringify([text, reply_to || 0, quote || '']);

export const isSame = (a: Unsent, b: Unsent): boolean => print(a) === print(b);

export const isNothing = (unsent: Unsent): boolean => isSame(unsent, NOTHING);

/** The key of a draft: a chat, or a topic of a chat. */
export const placeOf = (chatId: number, topicId?: number): string => `${chatId}${topicId === undefined ? '' : `_t${topicId}`}`;

/** The text has a key of its own, because the chat list shows it. */
const wordsOf = (place: number | string): string => `draft_${place}`;
const answerOf = (place: number | string): string => `draft_re_${place}`;

/** The draft on this device. */
export function keptIn(place: number | string): Unsent {
  const { reply_to, quote } = ls.get<Partial<Unsent> | null>(answerOf(place)) ?? {};
  return { text: ls.text(wordsOf(place)), reply_to, quote };
}

export function keepIn(place: number | string, { text, reply_to, quote }: Unsent): void {
  if (text) ls.set(wordsOf(place), text);
  else ls.del(wordsOf(place));
  if (reply_to) ls.set(answerOf(place), { reply_to, quote });
  else ls.del(answerOf(place));
}

/** The chats with a draft. */
export const keptChats = (): Set<number> =>
  new Set(ls.keys('draft_').flatMap((key) => Number(/^draft_(?:re_)?(\d+)$/.exec(key)?.[1]) || []));

const MARK = 'draft_new_';

/**
 * Marks a draft as newer than that of the service, which may have been sent from another device by now. `known` is the draft that the
 * service has.
 */
export const markNews = (chatId: number, known?: Unsent): void => ls.set(MARK + chatId, known ?? true);
export const dropMark = (chatId: number): void => ls.del(MARK + chatId);
export const isNews = (chatId: number): boolean => !!ls.get(MARK + chatId);

export function knownOf(chatId: number): Unsent | undefined {
  const known = ls.get<Unsent | boolean>(MARK + chatId);
  return known && typeof known === 'object' ? known : undefined;
}

/** The chats whose drafts are still to be sent to the service. */
export const newsChats = (): number[] => ls.keys(MARK).map((key) => Number(key.slice(MARK.length)));

/** Keeps a draft outside the composer, as for a text that was refused. It is marked as newer than the service's. */
export function keepAside(chatId: number, unsent: Unsent): void {
  if (!isNews(chatId)) markNews(chatId, keptIn(chatId));
  keepIn(chatId, unsent);
}
