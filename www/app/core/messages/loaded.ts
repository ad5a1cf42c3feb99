import type { Message } from '#common/types';
import { differing, isNews, noteChanged } from '../since';
import { isSent, newestId, type Sent, state } from '../state';
import { waitingIn } from './pending';

/** How many messages a chat keeps in memory while it isn't on screen. */
const IDLE = 200;

/** Up to where a loaded list can be trusted. */
interface Reach {
  /** There is no hole up to this message. Newer ones, as the user's own, may have a hole before them. */
  to: number;
  /** The connection over which the list gets every newer message. */
  session: number;
  /** The number of the request whose answer it is. Answers to earlier requests are ignored. */
  asked: number;
}
export const reaches = new Map<number, Reach>();

/** For a list that ends before the newest message, or may lack some. */
export const NO_SESSION = -1;

/** A request for a page of messages, with all that happens in the chat until its answer. */
export interface Flight {
  chatId: number;
  asked: number;
  session: number;
  /** The chat's newest message at the time of the request, as far as it is known. */
  newest: number;
  came: Map<number, Sent>;
  /** The newest message in `came` that arrived as a frame. */
  heard: number;
  edits: ((message: Sent) => Sent)[];
  gone: Set<number>;
  /** The list was dropped meanwhile, so the answer is ignored. */
  stale: boolean;
}
export const flights = new Set<Flight>();

export const eachFlight = (chatId: number, run: (flight: Flight) => void): void => {
  for (const flight of flights) if (flight.chatId === chatId) run(flight);
};

export const sentOf = (chatId: number): Sent[] => (state.msgs.get(chatId) ?? []).filter(isSent);

/** Whether a page of the chat has been loaded. A list can exist before that, with messages that the user has just sent. */
export const isLoaded = (chatId: number): boolean => state.msgs.has(chatId) && reaches.has(chatId);

/** Finds a loaded message. The list is sorted by id. */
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

/** Forgets a chat's loaded messages, as when another topic opens. */
export function dropMessages(chatId: number): void {
  state.msgs.delete(chatId);
  state.hasMore.delete(chatId);
  state.partial.delete(chatId);
  reaches.delete(chatId);
  eachFlight(chatId, (flight) => {
    flight.stale = true;
  });
}

/** Keeps only the loaded messages between two places in the list, and pending copies. Paging loads the others again. */
export function keepMessages(chatId: number, from: number, to = Number.POSITIVE_INFINITY): void {
  const list = state.msgs.get(chatId);
  if (!list) return;
  const kept = list.slice(Math.max(0, from), to).filter(isSent);
  if (from > 0) state.hasMore.set(chatId, true);
  if (list.slice(to).some(isSent)) endAt(chatId, kept);
  else setMessages(chatId, kept);
}

/** Forgets the oldest loaded messages. */
export const trimMessages = (chatId: number, keep: number): void => keepMessages(chatId, (state.msgs.get(chatId)?.length ?? 0) - keep);

/** Replaces the chat's list. Pending copies stay at its end. */
export function setMessages(chatId: number, list: Sent[]): void {
  state.msgs.set(chatId, [...list, ...waitingIn(chatId)]);
}

/** Replaces the chat's list by one that ends before the newest message, and before any hole. */
export function endAt(chatId: number, list: Sent[]): void {
  const reach = reaches.get(chatId);
  const solid = list.filter(({ id }) => id <= (reach?.to ?? id));
  setMessages(chatId, solid);
  reaches.set(chatId, { to: newestId(solid), session: NO_SESSION, asked: reach?.asked ?? 0 });
  state.partial.add(chatId);
}

/** Joins lists, each message once. Of equal ids the first counts. */
export function joinMessages(...lists: Sent[][]): Sent[] {
  const seen = new Set<number>();
  return lists
    .flat()
    .filter(({ id }) => !seen.has(id) && !!seen.add(id))
    .sort((a, b) => a.id - b.id);
}

/** The connection over which the loaded messages of a chat were last compared with the service's. */
export const renewed = new Map<number, number>();

export function insertMessage(chatId: number, list: Message[], message: Sent): void {
  let at = list.length;
  while (at > 0 && (list[at - 1].id ?? Number.POSITIVE_INFINITY) > message.id) at--;
  list.splice(at, 0, message);
  if (chatId !== state.openChat && list.length > IDLE * 2) trimMessages(chatId, IDLE);
}

/** The name of a message for `noteChanged` and `newsOf`. */
const nameOf = (id: number): string => `message ${id}`;

/** Changes a loaded message, and the same message in pages that are on their way. */
export function editMessage(chatId: number, id: number, apply: (message: Sent) => Sent): void {
  eachFlight(chatId, ({ edits }) => edits.push((message) => (message.id === id ? apply(message) : message)));
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  if (!list || at < 0) return;
  const before = list[at] as Sent;
  list[at] = apply(before);
  noteChanged(nameOf(id), differing(before, list[at]));
}

/** Whether a field of a message has changed since this answer was asked for. */
export const isLate = (answer: object, id: number, name: keyof Message): boolean => !isNews(nameOf(id), answer, name);

/** Takes over one field from the answer to a change, unless the answer is late. */
export function takeAnswer(chatId: number, id: number, answer: Partial<Message>, name: keyof Message): void {
  if (!isLate(answer, id, name)) editMessage(chatId, id, (message) => ({ ...message, [name]: answer[name] }));
}

export function putMessage(message: Message): void {
  if (isSent(message)) editMessage(message.chat_id, message.id, () => message);
}
