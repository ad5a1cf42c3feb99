import { api, openTopics } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { cget, cset } from './cache';
import { fetchChat, isCounted, saveChats, sortedChats, updateUnread } from './chats';
import { socket } from './socket';
import { isMe, state } from './state';
import type { Message } from './types';

export const PAGE = 50;
const CACHED = 80;
/** A loaded list that nobody looks at keeps no more than this. */
const IDLE = 200;

/**
 * Up to which message a loaded list has no hole. An entry exists while there may be one above it: after a break in
 * the connection, messages that arrive are no proof that the ones between are there.
 */
const solidTo = new Map<number, number>();

/** Counts connections: an answer asked for in an earlier one says nothing about what this one missed. */
let session = 0;

/** What happens to a chat's messages while a page of them is on its way. The page knows nothing of it. */
interface Flight {
  chatId: number;
  topic: number | undefined;
  session: number;
  came: Map<number, Message>;
  changed: Set<number>;
  gone: Set<number>;
  /** The list was dropped meanwhile, so the page belongs to nobody. */
  stale: boolean;
}
const flights = new Set<Flight>();

const during = (chatId: number, tell: (flight: Flight) => void): void => {
  for (const flight of flights) if (flight.chatId === chatId) tell(flight);
};

type Sent = Message & { id: number };
const isSent = (message: Message): message is Sent => message.id !== null;
const order = (a: Message, b: Message): number =>
  isSent(a) && isSent(b) ? a.id - b.id : Number(isSent(b)) - Number(isSent(a)) || (b.temp ?? 0) - (a.temp ?? 0);

const newestId = (list: Message[] | undefined): number => list?.findLast(isSent)?.id ?? 0;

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
  solidTo.delete(chatId);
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
  const after = list.slice(to);
  const kept = list.slice(Math.max(0, from), to);
  state.msgs.set(chatId, [...kept, ...after.filter((message) => !isSent(message))]);
  if (from > 0) state.hasMore.set(chatId, true);
  if (!after.some(isSent)) return;
  state.partial.add(chatId);
  const known = solidTo.get(chatId);
  if (known !== undefined) solidTo.set(chatId, Math.min(known, newestId(kept)));
}

/** Lets the oldest loaded messages go. */
export const trimMessages = (chatId: number, keep: number): void => keepMessages(chatId, (state.msgs.get(chatId)?.length ?? 0) - keep);

async function fetchPage(chatId: number, query: string, merge: (page: Message[], flight: Flight) => void): Promise<Message[]> {
  const topic = openTopics.get(chatId);
  const flight: Flight = { chatId, topic, session, came: new Map(), changed: new Set(), gone: new Set(), stale: false };
  flights.add(flight);
  try {
    const path = `/api/chats/${chatId}/messages?${query}${topic === undefined ? '' : `&topic=${topic}`}`;
    const page = await api.get<Message[]>(path);
    if (!flight.stale && openTopics.get(chatId) === topic) merge(page, flight);
    return page;
  } finally {
    flights.delete(flight);
  }
}

/** The page's records, but for what changed since it was asked for. */
function fresh(page: Message[], flight: Flight, loaded: Message[]): Message[] {
  return page
    .filter((message) => !flight.gone.has(message.id as number))
    .map((message) => {
      const id = message.id as number;
      return (flight.changed.has(id) && loaded[indexOf(loaded, id)]) || message;
    });
}

/** Puts lists together, each message once; of equal ids the first counts. */
function joined(...lists: Message[][]): Message[] {
  const seen = new Set<number>();
  const all = lists.flat().filter((message) => {
    const key = (message.id ?? message.temp) as number;
    return !seen.has(key) && !!seen.add(key);
  });
  return all.sort(order);
}

function mergeNewest(chatId: number, page: Message[], flight: Flight, stay?: () => boolean): void {
  const loaded = state.msgs.get(chatId) ?? [];
  const full = page.length >= PAGE;
  const first = page[0]?.id ?? 0;
  // Only a page that reaches into what is known without a hole may keep the older messages before it.
  const solid = solidTo.get(chatId) ?? newestId(loaded.filter((message) => !flight.came.has(message.id as number)));
  const meets = full && first <= solid;
  if (full && !meets && solid && stay?.()) {
    keepMessages(chatId, 0, loaded.findLastIndex((message) => isSent(message) && message.id <= solid) + 1);
    state.partial.add(chatId);
    for (const message of page) adopt(message);
    return;
  }
  const older = meets ? loaded.filter((message) => isSent(message) && message.id < first) : [];
  const arrived = [...flight.came.values()].filter((message) => (message.id as number) > first);
  const pending = loaded.filter((message) => !isSent(message));
  const list = joined(older, fresh(page, flight, loaded), arrived, pending);
  state.msgs.set(chatId, list);
  state.hasMore.set(chatId, full);
  state.partial.delete(chatId);
  if (socket.connected && flight.session === session) solidTo.delete(chatId);
  else solidTo.set(chatId, page.at(-1)?.id ?? 0);
  for (const message of page) adopt(message);
  saveMessages(chatId);
}

/**
 * Loads the newest page, or the one before a message, and merges it into the chat's list. A newest page that leaves a gap
 * to the list takes its place, unless the user is to `stay` where they read: the list then ends before the gap.
 */
export function loadMessages(chatId: number, before?: number, stay?: () => boolean): Promise<Message[]> {
  if (before === undefined) return fetchPage(chatId, `limit=${PAGE}`, (page, flight) => mergeNewest(chatId, page, flight, stay));
  return fetchPage(chatId, `limit=${PAGE}&before=${before}`, (page, flight) => {
    const loaded = state.msgs.get(chatId) ?? [];
    // The list may have been replaced meanwhile by one that this page doesn't touch.
    if (!loaded.some((message) => message.id === before)) return;
    state.msgs.set(chatId, joined(loaded, fresh(page, flight, loaded)));
    if (page.length < PAGE) state.hasMore.set(chatId, false);
    saveMessages(chatId);
  });
}

/** Makes the page around a message the chat's whole list. It may end long before the newest message. */
export function loadAround(chatId: number, id: number): Promise<Message[]> {
  return fetchPage(chatId, `around=${id}`, (page, flight) => {
    const loaded = state.msgs.get(chatId) ?? [];
    const list = fresh(page, flight, loaded);
    state.msgs.set(
      chatId,
      joined(
        list,
        loaded.filter((message) => !isSent(message)),
      ),
    );
    state.hasMore.set(chatId, true);
    solidTo.delete(chatId);
    state.partial.add(chatId);
    reachedEnd(chatId, flight);
  });
}

/** Goes on towards the newest message in a list that ends before it. */
export function loadNewer(chatId: number): Promise<Message[]> {
  const last = newestId(state.msgs.get(chatId));
  return fetchPage(chatId, `around=${last}`, (page, flight) => {
    const loaded = state.msgs.get(chatId) ?? [];
    if (!state.partial.has(chatId) || newestId(loaded) !== last) return;
    const list = joined(loaded, fresh(page, flight, loaded));
    state.msgs.set(chatId, list);
    if (solidTo.has(chatId)) solidTo.set(chatId, newestId(list));
    if (newestId(page) <= last && !flight.came.size) toEnd(chatId, flight);
    reachedEnd(chatId, flight);
  });
}

/** A list that holds the chat's last message reaches the end, unless more came while it was loading. */
function reachedEnd(chatId: number, flight: Flight): void {
  const newest = newestId(state.msgs.get(chatId));
  const known =
    flight.topic === undefined ? (state.chats.get(chatId)?.last_message?.id ?? Number.POSITIVE_INFINITY) : Number.POSITIVE_INFINITY;
  if (newest >= known && [...flight.came.keys()].every((id) => id <= newest)) toEnd(chatId, flight);
}

function toEnd(chatId: number, flight: Flight): void {
  state.partial.delete(chatId);
  if (socket.connected && flight.session === session) solidTo.delete(chatId);
}

const cacheKey = (chatId: number): string => {
  const topic = openTopics.get(chatId);
  return `m_${chatId}${topic === undefined ? '' : `_t${topic}`}`;
};

/** Shows the messages of the last visit until the service answers. */
export async function loadCachedMessages(chatId: number): Promise<boolean> {
  if (state.msgs.get(chatId)?.length) return false;
  const key = cacheKey(chatId);
  const list = await cget<Message[]>(key);
  if (!list?.length || state.msgs.get(chatId)?.length || key !== cacheKey(chatId)) return false;
  state.msgs.set(chatId, list);
  solidTo.set(chatId, newestId(list));
  return true;
}

const writes = new Map<number, () => void>();

/** Schedules the write of a chat's newest messages to the local cache. */
export function saveMessages(chatId: number): void {
  let write = writes.get(chatId);
  if (!write) {
    write = debounce(800, () => {
      writes.delete(chatId);
      const list = state.msgs.get(chatId);
      if (list && !state.partial.has(chatId)) void cset(cacheKey(chatId), list.filter(isSent).slice(-CACHED));
    });
    writes.set(chatId, write);
  }
  write();
}

const saveChatsSoon = debounce(1500, saveChats);

/** Loads the newest pages of the first chats ahead of time, one after another. */
export async function prefetchMessages(count = 8): Promise<void> {
  for (const chat of sortedChats().slice(0, count)) {
    if (chat.forum || state.msgs.get(chat.id)?.length) continue;
    const cached = await cget<Message[]>(`m_${chat.id}`);
    if ((cached?.at(-1)?.id ?? -1) >= (chat.last_message?.id ?? 0)) continue;
    try {
      await loadMessages(chat.id);
    } catch {
      return;
    }
    await new Promise((next) => setTimeout(next, 250));
  }
}

let lastTemp = 0;

/** Which message was the newest when a pending copy was made: its own message can only be newer. */
const madeAfter = new Map<number, number>();

/** Messages that already took the place of a pending copy: they can't answer a second one. */
const answers = new Set<number>();

/** Shows what the user sends at once, until the service's record takes its place. */
export function addPending(chatId: number, fields: Partial<Message> & Pick<Message, 'type'>): Message {
  const message: Message = {
    id: null,
    temp: --lastTemp,
    chat_id: chatId,
    sender: state.me && { ...state.me },
    created_at: Date.now(),
    reactions: [],
    pending: true,
    ...fields,
  };
  madeAfter.set(message.temp as number, Math.max(state.chats.get(chatId)?.last_message?.id ?? 0, newestId(state.msgs.get(chatId))));
  const list = state.msgs.get(chatId);
  if (list) list.push(message);
  else state.msgs.set(chatId, [message]);
  bus.emit('msg:new', message);
  return message;
}

function takePending(chatId: number, temp: number): boolean {
  const list = state.msgs.get(chatId);
  const at = list?.findLastIndex((message) => message.temp === temp && !isSent(message)) ?? -1;
  if (at < 0) return false;
  list?.splice(at, 1);
  madeAfter.delete(temp);
  return true;
}

/** Whether a sent text or file still waits for its answer. */
export const isPending = (chatId: number, temp: number): boolean =>
  !!state.msgs.get(chatId)?.some((message) => message.temp === temp && !isSent(message));

/** The service's answer to a send: its record takes the place of the pending copy. */
export function resolvePending(temp: number, message: Message): void {
  takePending(message.chat_id, temp);
  answers.add(message.id as number);
  bus.emit('msg:replace', { temp, msg: message });
  onMessage(message, true);
}

export function failPending(chatId: number, temp: number): void {
  takePending(chatId, temp);
  bus.emit('msg:remove', { chat_id: chatId, temp });
}

/** The address under which the service knows the file of a message. */
const fileOf = (message: Message): string | undefined => {
  const media = message.media;
  const item = media?.items?.[0];
  return message.sent_url ?? media?.url ?? (item && 'url' in item ? item.url : undefined);
};

/**
 * The user's own message may arrive before the answer to the request that sent it, or without any answer when the
 * connection broke. It then takes the place of its pending copy at once: one row, and nothing is sent twice.
 */
function adopt(message: Message): void {
  if (!isSent(message) || !isMe(message.sender) || answers.has(message.id)) return;
  const copy = state.msgs
    .get(message.chat_id)
    ?.find(
      (waiting) =>
        !isSent(waiting) &&
        waiting.type === message.type &&
        (waiting.text ?? '') === (message.text ?? '') &&
        (waiting.reply_to?.id ?? 0) === (message.reply_to?.id ?? 0) &&
        fileOf(waiting) === fileOf(message) &&
        message.id > (madeAfter.get(waiting.temp as number) ?? 0),
    );
  if (!copy) return;
  answers.add(message.id);
  takePending(message.chat_id, copy.temp as number);
  bus.emit('msg:replace', { temp: copy.temp as number, msg: message });
}

/** A message arrives, over the realtime channel or as the answer to the user's own send. */
export function onMessage(message: Message, ownSend = false): void {
  if (!isSent(message)) return;
  const { id, chat_id: chatId } = message;
  const chat = state.chats.get(chatId);
  const mine = isMe(message.sender);
  const otherTopic = !!chat?.forum && openTopics.get(chatId) !== (message.topic_id ?? 0);

  let isNew = true;
  const list = otherTopic ? undefined : listFor(chatId);
  if (list) {
    isNew = indexOf(list, id) < 0;
    if (isNew) {
      if (!ownSend) adopt(message);
      during(chatId, (flight) => flight.came.set(id, message));
      // Without a connection, others' messages may be missing below the user's own.
      if (!socket.connected && !solidTo.has(chatId)) solidTo.set(chatId, newestId(list));
      if (!state.partial.has(chatId)) insert(chatId, list, message);
    }
  }

  if (!chat) {
    const notify = () => {
      if (!mine) bus.emit('msg:notify', { msg: message, otherTopic: false });
    };
    fetchChat(chatId).then(notify, () => {});
    if (isNew && !ownSend) bus.emit('msg:new', message);
    return;
  }

  if (id >= (chat.last_message?.id ?? 0)) chat.last_message = message;
  const onScreen = chatId === state.openChat && !otherTopic;
  if (isNew && !mine && !onScreen && message.type !== 'system' && !isCounted(chatId, id)) {
    chat.unread = (chat.unread ?? 0) + 1;
    updateUnread();
  }
  if (message.sender && state.typing.get(chatId)?.delete(message.sender.id)) bus.emit('typing', chatId);
  bus.emit('chats', chatId);
  saveChatsSoon();
  if (list) saveMessages(chatId);

  if (otherTopic) bus.emit('topic:msg', message);
  else if (isNew) bus.emit('msg:new', message);
  if (isNew && !mine) bus.emit('msg:notify', { msg: message, otherTopic });
}

/** The chat's loaded list. While the first page is on its way there is one already, or a message that comes now would be lost. */
function listFor(chatId: number): Message[] | undefined {
  const list = state.msgs.get(chatId);
  if (list) return list;
  let loading = false;
  during(chatId, (flight) => {
    loading ||= !flight.stale;
  });
  if (!loading) return undefined;
  state.msgs.set(chatId, []);
  solidTo.set(chatId, 0);
  return state.msgs.get(chatId);
}

function insert(chatId: number, list: Message[], message: Message): void {
  let at = list.length;
  while (at > 0 && order(list[at - 1], message) > 0) at--;
  list.splice(at, 0, message);
  if (chatId !== state.openChat && list.length > IDLE * 2) trimMessages(chatId, IDLE);
}

/** Replaces a loaded message by its newer record. */
export function putMessage(message: Message): void {
  if (!isSent(message)) return;
  during(message.chat_id, (flight) => {
    flight.changed.add(message.id);
    if (flight.came.has(message.id)) flight.came.set(message.id, message);
  });
  const list = state.msgs.get(message.chat_id);
  const at = list ? indexOf(list, message.id) : -1;
  if (list && at >= 0) list[at] = message;
}

bus.on('ws:message', (message) => onMessage(message));

bus.on('ws:message_edit', (message) => {
  putMessage(message);
  const chat = state.chats.get(message.chat_id);
  if (chat && chat.last_message?.id === message.id) {
    chat.last_message = message;
    bus.emit('chats', chat.id);
  }
  saveMessages(message.chat_id);
  bus.emit('msg:edit', message);
});

bus.on('ws:message_delete', ({ chat_id, id }) => {
  during(chat_id, (flight) => {
    flight.gone.add(id);
    flight.came.delete(id);
  });
  const list = state.msgs.get(chat_id);
  if (list) {
    const at = indexOf(list, id);
    if (at >= 0) list.splice(at, 1);
    saveMessages(chat_id);
  } else void forgetCached(chat_id, id);

  const chat = state.chats.get(chat_id);
  if (chat?.last_message?.id === id) {
    const before = state.partial.has(chat_id) || chat.forum ? undefined : list?.findLast(isSent);
    chat.last_message = before ?? { ...chat.last_message, deleted: true };
    bus.emit('chats', chat_id);
  }
  bus.emit('msg:delete', { chat_id, id });
});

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
  const message = findMessage(chat_id, id);
  if (message) putMessage({ ...message, reactions });
  saveMessages(chat_id);
  bus.emit('msg:reactions', { chat_id, id, reactions });
});

bus.on('ws:comments', ({ chat_id, id, count }) => {
  const message = findMessage(chat_id, id);
  if (message) putMessage({ ...message, comments: count });
});

bus.on('ws:chat_reload', ({ chat_id }) => {
  dropMessages(chat_id);
  bus.emit('msgs:reload', chat_id);
});

/** From here on something may be missing in every loaded list, until its newest page is loaded again. */
function doubt(): void {
  for (const [chatId, list] of state.msgs) if (!solidTo.has(chatId)) solidTo.set(chatId, newestId(list));
}

bus.on('ws:close', doubt);
bus.on('ws:open', () => {
  session++;
  doubt();
});

/**
 * Marks a chat as read up to its newest loaded message, here at once and on the service. Never goes backwards, and leaves
 * the unread count alone while messages that it counts are not loaded.
 */
export function readChat(chatId: number): void {
  const chat = state.chats.get(chatId);
  const newest = newestId(state.msgs.get(chatId));
  if (!chat?.member || !newest || state.partial.has(chatId)) return;
  const read = chat.last_read_id ?? 0;
  const last = chat.last_message;
  const all = newest >= (last?.id ?? 0) || !!last?.deleted;
  if (newest <= read && !(all && chat.unread)) return;
  const point = Math.max(newest, read);
  if (all) chat.unread = 0;
  chat.last_read_id = point;
  updateUnread();
  bus.emit('chats', chatId);
  void api.post(`/api/chats/${chatId}/read`, { message_id: point }).catch(() => {});
}
