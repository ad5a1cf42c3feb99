import type { Message } from '#common/types';
import { differing, isNews, noteSaid } from '../since';
import { isSent, newestId, type Sent, state } from '../state';
import { waitingIn } from './pending';

/** A loaded list that nobody looks at keeps no more than this. */
const IDLE = 200;

/** What is known of a loaded list. */
interface Reach {
  /** It has no hole up to this message. Above it, the user's own sends and what came after a break may leave one. */
  to: number;
  /** The connection over which everything newer reaches the list. */
  session: number;
  /** The request whose answer it is: the answer to an earlier one knows less. */
  asked: number;
}
export const reaches = new Map<number, Reach>();

/** The session of a list that newer messages don't reach, or that may have missed some. */
export const NO_SESSION = -1;

/** What happens to a chat's messages while a page of them is on its way. The page may not know it. */
export interface Flight {
  chatId: number;
  asked: number;
  session: number;
  /** The chat's newest message when the page was asked for, as far as that is known. */
  newest: number;
  came: Map<number, Sent>;
  /** The newest message of `came` that the realtime channel brought. */
  heard: number;
  edits: ((message: Sent) => Sent)[];
  gone: Set<number>;
  /** The list was dropped meanwhile, so the page belongs to nobody. */
  stale: boolean;
}
export const flights = new Set<Flight>();

export const tellFlights = (chatId: number, tell: (flight: Flight) => void): void => {
  for (const flight of flights) if (flight.chatId === chatId) tell(flight);
};

export const sentOf = (chatId: number): Sent[] => (state.msgs.get(chatId) ?? []).filter(isSent);

/** Whether a page of the chat has been loaded. A list can be there before: with what the user has just sent. */
export const isLoaded = (chatId: number): boolean => state.msgs.has(chatId) && reaches.has(chatId);

/** Finds a loaded message by its id, in a list sorted by id. */
export function findMessage(chatId: number, id: number): Message | undefined {
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  return list?.[at];
}

export function indexOf(list: Message[], id: number): number {
  let [low, high] = [0, list.length - 1];
  while (low <= high) {
    const middle = (low + high) >> 1;
    const found = list[middle].id ?? Number.POSITIVE_INFINITY;
    if (found === id) return middle;
    if (found < id) low = middle + 1;
    else high = middle - 1;
  }
  return -1;
}

/** Forgets a chat's loaded messages: another topic opens, or its history was replaced. */
export function dropMessages(chatId: number): void {
  state.msgs.delete(chatId);
  state.hasMore.delete(chatId);
  state.partial.delete(chatId);
  reaches.delete(chatId);
  tellFlights(chatId, (flight) => {
    flight.stale = true;
  });
}

/**
 * Keeps the loaded messages from one place in the list up to another, so that a long visit stays small; paging brings
 * the others back. Pending copies stay.
 */
export function keepMessages(chatId: number, from: number, to = Number.POSITIVE_INFINITY): void {
  const list = state.msgs.get(chatId);
  if (!list) return;
  const kept = list.slice(Math.max(0, from), to).filter(isSent);
  if (from > 0) state.hasMore.set(chatId, true);
  if (list.slice(to).some(isSent)) endAt(chatId, kept);
  else setMessages(chatId, kept);
}

/** Lets the oldest loaded messages go. */
export const trimMessages = (chatId: number, keep: number): void => keepMessages(chatId, (state.msgs.get(chatId)?.length ?? 0) - keep);

/** Puts messages in the place of the chat's list. What waits for its answer stays behind them. */
export function setMessages(chatId: number, list: Sent[]): void {
  state.msgs.set(chatId, [...list, ...waitingIn(chatId)]);
}

/** Makes a list that ends before the chat's newest message, and before any hole. */
export function endAt(chatId: number, list: Sent[]): void {
  const reach = reaches.get(chatId);
  const solid = list.filter(({ id }) => id <= (reach?.to ?? id));
  setMessages(chatId, solid);
  reaches.set(chatId, { to: newestId(solid), session: NO_SESSION, asked: reach?.asked ?? 0 });
  state.partial.add(chatId);
}

/** Puts lists together, each message once; of equal ids the first counts. */
export function joinMessages(...lists: Sent[][]): Sent[] {
  const seen = new Set<number>();
  return lists
    .flat()
    .filter(({ id }) => !seen.has(id) && !!seen.add(id))
    .sort((a, b) => a.id - b.id);
}

/** Over which connection the loaded messages of a chat were last seen to be as the service has them. */
export const renewed = new Map<number, number>();

export function insertMessage(chatId: number, list: Message[], message: Sent): void {
  let at = list.length;
  while (at > 0 && (list[at - 1].id ?? Number.POSITIVE_INFINITY) > message.id) at--;
  list.splice(at, 0, message);
  if (chatId !== state.openChat && list.length > IDLE * 2) trimMessages(chatId, IDLE);
}

/** Under this name it is noted as of when a message is known. */
const nameOf = (id: number): string => `message ${id}`;

/** Changes a loaded message, and the one that a page on its way may bring. */
export function editMessage(chatId: number, id: number, apply: (message: Sent) => Sent): void {
  tellFlights(chatId, ({ edits }) => edits.push((message) => (message.id === id ? apply(message) : message)));
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  if (!list || at < 0) return;
  const before = list[at] as Sent;
  list[at] = apply(before);
  noteSaid(nameOf(id), differing(before, list[at]));
}

/** Whether something was said of a field of a message since this answer was asked for. */
export const isLate = (answer: object, id: number, name: keyof Message): boolean => !isNews(nameOf(id), answer, name);

/** Takes over what the answer to a change says of a field of a message, unless it comes too late for that. */
export function takeAnswer(chatId: number, id: number, answer: Partial<Message>, name: keyof Message): void {
  if (!isLate(answer, id, name)) editMessage(chatId, id, (message) => ({ ...message, [name]: answer[name] }));
}

/** Replaces a loaded message by its newer record. */
export function putMessage(message: Message): void {
  if (isSent(message)) editMessage(message.chat_id, message.id, () => message);
}
