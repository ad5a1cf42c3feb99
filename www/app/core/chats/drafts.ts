import { ls } from '../ls';

/** What is begun in a chat and not sent yet: the words, the message that they answer, and what they quote of it. */
export interface Unsent {
  text: string;
  reply_to?: number | null;
  quote?: string | null;
}

export const NOTHING: Unsent = { text: '' };

const print = ({ text, reply_to, quote }: Unsent): string => JSON.stringify([text, reply_to || 0, quote || '']);

export const isSame = (a: Unsent, b: Unsent): boolean => print(a) === print(b);

export const isNothing = (unsent: Unsent): boolean => isSame(unsent, NOTHING);

/** Where a draft lies: in a chat, or in a topic of it. */
export const placeOf = (chatId: number, topicId?: number): string => `${chatId}${topicId === undefined ? '' : `_t${topicId}`}`;

/** The chat list shows the words, which lie by themselves. */
const wordsOf = (place: number | string): string => `draft_${place}`;
const answerOf = (place: number | string): string => `draft_re_${place}`;

/** What this device has of it. */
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

/** The chats in which something is begun. */
export const keptChats = (): Set<number> =>
  new Set(ls.keys('draft_').flatMap((key) => Number(/^draft_(?:re_)?(\d+)$/.exec(key)?.[1]) || []));

const MARK = 'draft_new_';

/** Stands on the device while the service may have an older draft, which may have been sent by now: with what it has, where that is known. */
export const markNews = (chatId: number, known?: Unsent): void => ls.set(MARK + chatId, known ?? true);
export const dropMark = (chatId: number): void => ls.del(MARK + chatId);
export const isNews = (chatId: number): boolean => !!ls.get(MARK + chatId);

export function knownOf(chatId: number): Unsent | undefined {
  const known = ls.get<Unsent | boolean>(MARK + chatId);
  return known && typeof known === 'object' ? known : undefined;
}

/** The chats of whose drafts the service has to hear. */
export const newsChats = (): number[] => ls.keys(MARK).map((key) => Number(key.slice(MARK.length)));

/** Keeps a draft that nobody is typing. The service hears of it later, and doesn't take it for an old one. */
export function keepAside(chatId: number, unsent: Unsent): void {
  if (!isNews(chatId)) markNews(chatId, keptIn(chatId));
  keepIn(chatId, unsent);
}
