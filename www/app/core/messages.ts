import { api, openTopics } from './api';
import { type Debounced, debounce } from './async';
import { bus } from './bus';
import { cdelMessages, cget, cset } from './cache';
import {
  changeChat,
  countUnread,
  fetchChat,
  markRead,
  newestMessage,
  orLater,
  recount,
  saveChats,
  sortedChats,
  updateUnread,
  upsertChat,
} from './chats';
import type { Events } from './events';
import { socket } from './socket';
import { isMe, state } from './state';
import type { Message } from './types';

export const PAGE = 50;
const CACHED = 80;
/** A loaded list that nobody looks at keeps no more than this. */
const IDLE = 200;

type Sent = Message & { id: number };
const isSent = (message: Message): message is Sent => message.id !== null;

/** What is known of a loaded list. */
interface Reach {
  /** It has no hole up to this message. Above it, the user's own sends and what came after a break may leave one. */
  to: number;
  /** The connection over which everything newer reaches the list. */
  session: number;
  /** The request whose answer it is: the answer to an earlier one knows less. */
  asked: number;
}
const reaches = new Map<number, Reach>();

/** The session of a list that newer messages don't reach, or that may have missed some. */
const NONE = -1;

/** What happens to a chat's messages while a page of them is on its way. The page may not know it. */
interface Flight {
  chatId: number;
  asked: number;
  session: number;
  /** The chat's newest message when the page was asked for, as far as that is known. */
  newest: number;
  came: Map<number, Sent>;
  /** The newest message of `came` that the realtime channel brought. */
  heard: number;
  edits: { id: number; apply: (message: Sent) => Sent }[];
  gone: Set<number>;
  /** The list was dropped meanwhile, so the page belongs to nobody. */
  stale: boolean;
}
const flights = new Set<Flight>();
let asked = 0;

const during = (chatId: number, tell: (flight: Flight) => void): void => {
  for (const flight of flights) if (flight.chatId === chatId) tell(flight);
};

const newestId = (list: Message[] | undefined): number => list?.findLast(isSent)?.id ?? 0;
const sentOf = (chatId: number): Sent[] => (state.msgs.get(chatId) ?? []).filter(isSent);

/** A list may have begun with what the user sent, before anything was loaded. */
const isLoaded = (chatId: number): boolean => state.msgs.has(chatId) && reaches.has(chatId);

/** Finds a loaded message by its id, in a list sorted by id. */
export function findMessage(chatId: number, id: number): Message | undefined {
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  return list?.[at];
}

function indexOf(list: Message[], id: number): number {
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
  during(chatId, (flight) => {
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
  else place(chatId, kept);
}

/** Lets the oldest loaded messages go. */
export const trimMessages = (chatId: number, keep: number): void => keepMessages(chatId, (state.msgs.get(chatId)?.length ?? 0) - keep);

/** Puts messages in the place of the chat's list. What waits for its answer stays behind them. */
function place(chatId: number, list: Sent[]): void {
  state.msgs.set(chatId, [...list, ...waitingIn(chatId)]);
}

/** Makes a list that ends before the chat's newest message, and before any hole. */
function endAt(chatId: number, list: Sent[]): void {
  const reach = reaches.get(chatId);
  const solid = list.filter(({ id }) => id <= (reach?.to ?? id));
  place(chatId, solid);
  reaches.set(chatId, { to: newestId(solid), session: NONE, asked: reach?.asked ?? 0 });
  state.partial.add(chatId);
}

async function fetchPage(chatId: number, query: string, merge: (page: Sent[], flight: Flight) => void): Promise<Message[]> {
  const topic = openTopics.get(chatId);
  const flight: Flight = {
    chatId,
    asked: ++asked,
    session: socket.session,
    newest: topic === undefined ? newestMessage(chatId) : Number.POSITIVE_INFINITY,
    came: new Map(),
    heard: 0,
    edits: [],
    gone: new Set(),
    stale: false,
  };
  flights.add(flight);
  try {
    const path = `/api/chats/${chatId}/messages?${query}${topic === undefined ? '' : `&topic=${topic}`}`;
    const page = await api.get<Sent[]>(path);
    if (!flight.stale && openTopics.get(chatId) === topic) merge(page, flight);
    for (const message of page) adopt(message);
    return page;
  } finally {
    flights.delete(flight);
  }
}

/** The records of a page, and what came since it was asked for, with all that happened to them meanwhile. */
function fresh(messages: Sent[], { edits, gone }: Flight): Sent[] {
  const list = joined(messages).filter(({ id }) => !gone.has(id));
  for (const { id, apply } of edits) {
    const at = indexOf(list, id);
    if (at >= 0) list[at] = apply(list[at]);
  }
  return list;
}

/** Puts lists together, each message once; of equal ids the first counts. */
function joined(...lists: Sent[][]): Sent[] {
  const seen = new Set<number>();
  return lists
    .flat()
    .filter(({ id }) => !seen.has(id) && !!seen.add(id))
    .sort((a, b) => a.id - b.id);
}

function mergeNewest(chatId: number, page: Sent[], flight: Flight, stay?: () => boolean): void {
  const { to = 0, asked: before = 0 } = reaches.get(chatId) ?? {};
  if (before > flight.asked) return;
  const loaded = sentOf(chatId);
  const full = page.length >= PAGE;
  const first = page[0]?.id ?? 0;
  // Only a page that reaches into what is known without a hole may keep the older messages before it.
  const meets = full && first <= to;
  if (full && !meets && loaded[0]?.id <= to && stay?.()) return endAt(chatId, loaded);

  const came = [...flight.came.values()].filter(({ id }) => id > first);
  place(chatId, joined(fresh([...page, ...came], flight), meets ? loaded.filter(({ id }) => id < first) : []));
  state.hasMore.set(chatId, full);
  follow(chatId, newestId(page), flight);
}

/** From here on the list ends with the chat's newest message, as long as the connection lasts. */
function follow(chatId: number, to: number, { asked, session, heard }: Flight): void {
  state.partial.delete(chatId);
  reaches.set(chatId, { to: session === socket.session ? Math.max(to, heard) : to, session, asked });
  saveMessages(chatId);
}

/**
 * Loads the newest page, or the one before a message, and merges it into the chat's list. A newest page that leaves a gap
 * to the list takes its place, unless the user is to `stay` where they read: the list then ends before the gap.
 */
export function loadMessages(chatId: number, before?: number, stay?: () => boolean): Promise<Message[]> {
  if (before === undefined) {
    const loading = fetchPage(chatId, `limit=${PAGE}`, (page, flight) => mergeNewest(chatId, page, flight, stay));
    loading.catch(orLater);
    return loading;
  }
  return fetchPage(chatId, `limit=${PAGE}&before=${before}`, (page, flight) => {
    const loaded = sentOf(chatId);
    // The list may have been replaced meanwhile by one that this page doesn't touch.
    if (indexOf(loaded, before) < 0) return;
    place(chatId, joined(fresh(page, flight), loaded));
    if (page.length < PAGE) state.hasMore.set(chatId, false);
    saveMessages(chatId);
  });
}

/** Over which connection the loaded messages of a chat were last seen to be as the service has them. */
const renewed = new Map<number, number>();

/**
 * What was loaded before a break may have been changed or deleted since. Asks for it again, except for a page that has
 * just come, and tells what is different.
 */
export async function renewMessages(chatId: number, newest: Message[] = []): Promise<void> {
  const { session } = socket;
  const first = sentOf(chatId)[0]?.id ?? 0;
  let before = Math.min(newest[0]?.id ?? Number.POSITIVE_INFINITY, newestId(state.msgs.get(chatId)) + 1);
  try {
    while (before > first && renewed.get(chatId) !== session && socket.session === session) before = await renewPage(chatId, before);
    if (before <= first) renewed.set(chatId, session);
  } catch (error) {
    orLater(error);
  }
}

async function renewPage(chatId: number, before: number): Promise<number> {
  let first = 0;
  await fetchPage(chatId, `limit=${PAGE}&before=${before}`, (page, flight) => {
    if (page.length >= PAGE) first = page[0].id;
    const records = new Map(fresh(page, flight).map((message) => [message.id, message]));
    for (const old of sentOf(chatId).filter(({ id }) => id >= first && id < before)) {
      const message = records.get(old.id);
      if (!message) onDelete({ chat_id: chatId, id: old.id });
      else if (print(message) !== print(old)) {
        putMessage(message);
        bus.emit('msg:edit', message);
      }
    }
  });
  return first;
}

/** Everything of a message but its sender, whose presence always changes. */
const print = (message: Message): string => JSON.stringify({ ...message, sender: null });

/** Makes the page around a message the chat's whole list. It may end long before the newest message. */
export async function loadAround(chatId: number, id: number): Promise<Message[]> {
  const page = await fetchPage(chatId, `around=${id}`, (page, flight) => {
    if (!page.length || (reaches.get(chatId)?.asked ?? 0) > flight.asked) return;
    state.hasMore.set(chatId, true);
    placePart(chatId, fresh(page, flight), flight, false);
  });
  // Nothing is left there.
  return page.length ? page : loadMessages(chatId);
}

/** Goes on towards the newest message in a list that ends before it. */
export function loadNewer(chatId: number): Promise<Message[]> {
  const last = newestId(state.msgs.get(chatId));
  return fetchPage(chatId, `around=${last}`, (page, flight) => {
    const loaded = sentOf(chatId);
    if (!state.partial.has(chatId) || newestId(loaded) !== last) return;
    placePart(chatId, joined(fresh(page, flight), loaded), flight, newestId(page) <= last);
  });
}

/** Makes a part of the history the chat's list. When it holds the newest message, the list goes on with what came since. */
function placePart(chatId: number, list: Sent[], flight: Flight, atEnd: boolean): void {
  const to = newestId(list);
  if (flight.session === socket.session && (atEnd || to >= flight.newest)) {
    place(chatId, joined(list, fresh([...flight.came.values()], flight)));
    return follow(chatId, to, flight);
  }
  reaches.set(chatId, { to, session: NONE, asked: flight.asked });
  endAt(chatId, list);
}

const cacheKey = (chatId: number): string => {
  const topic = openTopics.get(chatId);
  return `m_${chatId}${topic === undefined ? '' : `_t${topic}`}`;
};

/** Shows the messages of the last visit until the service answers. */
export async function loadCachedMessages(chatId: number): Promise<boolean> {
  if (isLoaded(chatId)) return false;
  const key = cacheKey(chatId);
  const list = await cget<Sent[]>(key);
  if (!list?.length || isLoaded(chatId) || key !== cacheKey(chatId)) return false;
  place(chatId, joined(list, sentOf(chatId)));
  reaches.set(chatId, { to: newestId(list), session: NONE, asked: 0 });
  renewed.delete(chatId);
  return true;
}

const writes = new Map<number, Debounced>();

/** Schedules the write of a chat's newest messages to the local cache. */
export function saveMessages(chatId: number): void {
  let write = writes.get(chatId);
  if (!write) {
    write = debounce(800, () => {
      writes.delete(chatId);
      const reach = reaches.get(chatId);
      if (!reach || !state.msgs.has(chatId) || state.partial.has(chatId)) return;
      // A hole in the copy would be taken for the history.
      const list = sentOf(chatId).filter(({ id }) => id <= reach.to);
      void cset(cacheKey(chatId), list.slice(-CACHED));
    });
    writes.set(chatId, write);
  }
  write();
}

const saveChatsSoon = debounce(1500, saveChats);

// A page that nobody sees may end at any moment.
const saveNow = (): void => {
  for (const write of writes.values()) write.now();
  saveChatsSoon.now();
};
addEventListener('pagehide', saveNow);
document.addEventListener('visibilitychange', () => document.hidden && saveNow());

/** Loads the newest pages of the first chats ahead of time, one after another. */
export async function prefetchMessages(count = 8): Promise<void> {
  for (const chat of sortedChats().slice(0, count)) {
    if (chat.forum) continue;
    const cached = await cget<Message[]>(`m_${chat.id}`);
    if ((cached?.at(-1)?.id ?? -1) >= (chat.last_message?.id ?? 0)) continue;
    // An open conversation may be loading the part of the history that the user wants to read.
    if (isLoaded(chat.id) || chat.id === state.openChat) continue;
    try {
      await loadMessages(chat.id);
    } catch {
      return;
    }
    await new Promise((next) => setTimeout(next, 250));
  }
}

let lastTemp = 0;

/**
 * The copies that wait for the service's answer, in the order of sending, each with the newest message that was there
 * before it: its own one can only be newer. They outlive the loaded list.
 */
const waiting = new Map<number, { copy: Message; above: number }>();

/** Messages that already took the place of a pending copy: they can't answer a second one. */
const answers = new Set<number>();

const isHere = ({ chat_id, topic_id }: Message): boolean => (openTopics.get(chat_id) ?? 0) === (topic_id ?? 0);

const waitingIn = (chatId: number): Message[] =>
  [...waiting.values()].map(({ copy }) => copy).filter((copy) => copy.chat_id === chatId && isHere(copy));

/** The newest message that the client knows of a chat. */
export const newestKnown = (chatId: number): number =>
  Math.max(state.chats.get(chatId)?.last_message?.id ?? 0, newestId(state.msgs.get(chatId)));

/** Shows what the user sends at once, until the service's record takes its place. */
export function addPending(chatId: number, fields: Partial<Message> & Pick<Message, 'type'>, above = newestKnown(chatId)): Message {
  const copy: Message = {
    id: null,
    temp: --lastTemp,
    chat_id: chatId,
    topic_id: openTopics.get(chatId),
    sender: state.me && { ...state.me },
    created_at: Date.now(),
    reactions: [],
    pending: true,
    ...fields,
  };
  waiting.set(lastTemp, { copy, above });
  if (!isHere(copy)) return copy;
  const list = state.msgs.get(chatId);
  if (list) list.push(copy);
  else state.msgs.set(chatId, [copy]);
  bus.emit('msg:new', copy);
  return copy;
}

function takePending(temp: number): void {
  const chatId = waiting.get(temp)?.copy.chat_id;
  waiting.delete(temp);
  const list = chatId && state.msgs.get(chatId);
  const at = list ? list.findLastIndex((message) => !isSent(message) && message.temp === temp) : -1;
  if (list && at >= 0) list.splice(at, 1);
}

/** The service's answer to a send: its record takes the place of the pending copy. */
export function resolvePending(temp: number, message: Message): void {
  takePending(temp);
  answers.add(message.id as number);
  bus.emit('msg:replace', { temp, msg: message });
  onMessage(message, true);
}

export function failPending(chatId: number, temp: number): void {
  takePending(temp);
  bus.emit('msg:remove', { chat_id: chatId, temp });
}

/** What tells the media of two messages apart: the address of the file, as the service knows it, or a built-in sticker. */
const mediaOf = ({ sent_url, media }: Partial<Message>): string | undefined => {
  const item = media?.items?.[0];
  return sent_url ?? media?.url ?? (item && 'url' in item ? item.url : media?.emoji);
};

/** Whether the message is what became of a copy that was made when the message `above` was the newest. */
export const isAnswerTo = (message: Message, copy: Partial<Message>, above: number): boolean => {
  if (!isSent(message) || !isMe(message.sender)) return false;
  if (message.key) return message.key === copy.key;
  return (
    message.id > above &&
    !answers.has(message.id) &&
    message.type === copy.type &&
    (message.text ?? '') === (copy.text ?? '') &&
    (message.reply_to?.id ?? 0) === (copy.reply_to?.id ?? 0) &&
    mediaOf(message) === mediaOf(copy)
  );
};

/**
 * The user's own message may arrive before the answer to the request that sent it, or without any answer when the
 * connection broke. It then takes the place of its pending copy at once: one row, and nothing is sent twice.
 */
function adopt(message: Message): void {
  for (const [temp, { copy, above }] of waiting) {
    if (copy.chat_id !== message.chat_id || !isAnswerTo(message, copy, above)) continue;
    answers.add(message.id as number);
    takePending(temp);
    return bus.emit('msg:replace', { temp, msg: message });
  }
}

/** A message arrives, over the realtime channel or as the answer to the user's own send. */
export function onMessage(message: Message, ownSend = false): void {
  if (!isSent(message)) return;
  const { id, chat_id: chatId } = message;
  const chat = state.chats.get(chatId);
  const mine = isMe(message.sender);
  const otherTopic = !!chat?.forum && openTopics.get(chatId) !== (message.topic_id ?? 0);
  const isNew = otherTopic || take(message, ownSend);
  if (!ownSend) adopt(message);

  if (!chat) {
    const notify = () => {
      if (!mine) bus.emit('msg:notify', { msg: message, otherTopic: false });
    };
    fetchChat(chatId).then(notify, () => {});
    if (isNew && !ownSend) bus.emit('msg:new', message);
    return;
  }

  // Who reads an old part of the history doesn't see what comes at its end.
  const onScreen = chatId === state.openChat && !otherTopic && !state.partial.has(chatId);
  const unseen = isNew && !mine && message.type !== 'system' && !onScreen;
  changeChat(chatId, (record) => {
    if (id >= (record.last_message?.id ?? 0)) record.last_message = message;
    if (unseen) countUnread(record, id);
  });
  if (unseen) updateUnread();
  if (message.sender && state.typing.get(chatId)?.delete(message.sender.id)) bus.emit('typing', chatId);
  bus.emit('chats', chatId);
  saveChatsSoon();

  if (otherTopic) bus.emit('topic:msg', message);
  else if (isNew) bus.emit('msg:new', message);
  if (isNew && !mine) bus.emit('msg:notify', { msg: message, otherTopic });
}

/** Takes a message into the chat's list, and into the pages on their way. Answers whether it was new. */
function take(message: Sent, ownSend: boolean): boolean {
  const { id, chat_id: chatId } = message;
  during(chatId, (flight) => {
    flight.came.set(id, message);
    if (!ownSend) flight.heard = Math.max(flight.heard, id);
  });
  const list = state.msgs.get(chatId);
  if (!list) return true;
  const isNew = indexOf(list, id) < 0;
  if (isNew && !state.partial.has(chatId)) insert(chatId, list, message);
  const reach = reaches.get(chatId);
  // The answer to the user's own send says nothing about what others wrote before it; the realtime channel leaves nothing out.
  if (reach && !ownSend && reach.session === socket.session) reach.to = Math.max(reach.to, id);
  saveMessages(chatId);
  return isNew;
}

function insert(chatId: number, list: Message[], message: Sent): void {
  let at = list.length;
  while (at > 0 && (list[at - 1].id ?? Number.POSITIVE_INFINITY) > message.id) at--;
  list.splice(at, 0, message);
  if (chatId !== state.openChat && list.length > IDLE * 2) trimMessages(chatId, IDLE);
}

/** Changes a loaded message, and the one that a page on its way may bring. */
function editMessage(chatId: number, id: number, apply: (message: Sent) => Sent): void {
  during(chatId, (flight) => flight.edits.push({ id, apply }));
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  if (list && at >= 0) list[at] = apply(list[at] as Sent);
}

/** Replaces a loaded message by its newer record. */
export function putMessage(message: Message): void {
  if (isSent(message)) editMessage(message.chat_id, message.id, () => message);
}

bus.on('ws:message', (message) => onMessage(message));

/** The chat's record holds a copy of the pinned message. */
function changePinned(chatId: number, id: number | null, message: Message | null): void {
  if (state.chats.get(chatId)?.pinned_message?.id === id) upsertChat({ id: chatId, pinned_message: message });
}

bus.on('ws:message_edit', (message) => {
  putMessage(message);
  const { id, chat_id: chatId } = message;
  changePinned(chatId, id, message);
  if (state.chats.get(chatId)?.last_message?.id === id) {
    changeChat(chatId, (chat) => {
      if (chat.last_message?.id === id) chat.last_message = message;
    });
    bus.emit('chats', chatId);
  }
  saveMessages(chatId);
  bus.emit('msg:edit', message);
});

function onDelete({ chat_id: chatId, id }: Events['ws:message_delete']): void {
  during(chatId, (flight) => {
    flight.gone.add(id);
    flight.came.delete(id);
  });
  const list = state.msgs.get(chatId);
  const at = list ? indexOf(list, id) : -1;
  if (at >= 0) list?.splice(at, 1);
  if (isLoaded(chatId)) saveMessages(chatId);
  else void forgetCached(chatId, id);

  const chat = state.chats.get(chatId);
  if (chat?.last_message?.id === id) {
    const before = state.partial.has(chatId) || chat.forum ? undefined : list?.findLast(isSent);
    changeChat(chatId, (record) => {
      if (record.last_message?.id === id) record.last_message = before ?? { ...record.last_message, deleted: true };
    });
    bus.emit('chats', chatId);
  }
  if (id > (chat?.last_read_id ?? 0)) recount(chatId);
  changePinned(chatId, id, null);
  bus.emit('msg:delete', { chat_id: chatId, id });
}

bus.on('ws:message_delete', onDelete);

async function forgetCached(chatId: number, id: number): Promise<void> {
  const key = `m_${chatId}`;
  const cached = await cget<Message[]>(key);
  if (cached?.some((message) => message.id === id))
    await cset(
      key,
      cached.filter((message) => message.id !== id),
    );
}

bus.on('ws:reactions', ({ chat_id, id, reactions }) => {
  editMessage(chat_id, id, (message) => ({ ...message, reactions }));
  saveMessages(chat_id);
  bus.emit('msg:reactions', { chat_id, id, reactions });
});

bus.on('ws:comments', ({ chat_id, id, count }) => editMessage(chat_id, id, (message) => ({ ...message, comments: count })));

bus.on('ws:chat_reload', ({ chat_id }) => {
  void cdelMessages(chat_id);
  dropMessages(chat_id);
  bus.emit('msgs:reload', chat_id);
});

/**
 * Marks a chat as read up to its newest loaded message, here at once and on the service. Never goes backwards, and leaves
 * the unread count alone while messages that it counts are not loaded.
 */
export function readChat(chatId: number): void {
  const chat = state.chats.get(chatId);
  const reach = reaches.get(chatId);
  if (!chat?.member || !reach?.to || state.partial.has(chatId)) return;
  const read = chat.last_read_id ?? 0;
  const last = chat.last_message?.id ?? 0;
  // A list that follows the chat has its newest message, even where the record still names a deleted one.
  const covers = reach.session === socket.session ? Math.max(reach.to, last) : reach.to;
  if (reach.to <= read && !(chat.unread && covers >= last)) return;
  const point = Math.max(reach.to, read);
  markRead(chatId, point, covers);
  void api.post(`/api/chats/${chatId}/read`, { message_id: point }).catch(orLater);
}

/** Marks the open topic as read, unless that was done up to the same message. Answers up to where it is marked. */
export function readTopic(chatId: number, topicId: number, marked: number): number {
  const newest = reaches.get(chatId)?.to ?? 0;
  if (!state.chats.get(chatId)?.member || state.partial.has(chatId) || newest <= marked) return marked;
  api.post<{ unread: number }>(`/api/chats/${chatId}/topics/${topicId}/read`, { message_id: newest }).then(
    ({ unread }) => {
      upsertChat({ id: chatId, unread });
      bus.emit('forum:refresh', chatId);
    },
    () => {},
  );
  return newest;
}
