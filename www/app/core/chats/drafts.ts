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

/** The chat list shows the words, which lie by themselves. A place is a chat, or a topic of it: "7", "7_t3". */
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
