import type { Message } from '#common/types';
import { api } from '../api';
import { bus } from '../bus';
import { newestMessage } from '../chats/chats';
import { openTopics } from '../chats/opentopics';
import { sortedChats } from '../chats/order';
import { cget } from '../device/cache';
import { orLater } from '../net/resync';
import { socket } from '../net/socket';
import { checkAll, checkMessage } from '../records';
import { newestId, type Sent, state } from '../state';
import { saveMessages } from './cache';
import {
  endAt,
  type Flight,
  flights,
  indexOf,
  isLoaded,
  joinMessages,
  NO_SESSION,
  putMessage,
  reaches,
  renewed,
  sentOf,
  setMessages,
} from './loaded';
import { onDelete } from './messages';
import { adopt } from './pending';

export const PAGE = 50;

let asked = 0;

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
    const page = checkAll(checkMessage, await api.get(path)) as Sent[];
    if (!flight.stale && openTopics.get(chatId) === topic) merge(page, flight);
    for (const message of page) adopt(message);
    if (flight.session !== socket.session) {
      // The connection was lost meanwhile: changes made during the break may be missing from the page.
      renewed.delete(chatId);
      void renewMessages(chatId);
    }
    return page;
  } finally {
    flights.delete(flight);
  }
}

/** Applies the changes that came while the page was on its way. */
const withChanges = (messages: Sent[], { edits, gone }: Flight): Sent[] =>
  joinMessages(messages)
    .filter(({ id }) => !gone.has(id))
    .map((message) => edits.reduce((changed, edit) => edit(changed), message));

function mergeNewest(chatId: number, page: Sent[], flight: Flight, stay?: () => boolean): void {
  const { to = 0, asked: before = 0 } = reaches.get(chatId) ?? {};
  if (before > flight.asked) return;
  const loaded = sentOf(chatId);
  const full = page.length >= PAGE;
  const first = page[0]?.id ?? 0;
  // The older loaded messages stay only if the page overlaps with those loaded without a hole.
  const meets = full && first <= to;
  if (full && !meets && loaded[0]?.id <= to && stay?.()) return endAt(chatId, loaded);

  const came = [...flight.came.values()].filter(({ id }) => id > first);
  setMessages(chatId, joinMessages(withChanges([...page, ...came], flight), meets ? loaded.filter(({ id }) => id < first) : []));
  state.hasMore.set(chatId, full);
  follow(chatId, newestId(page), flight);
}

/** Marks the list as ending with the chat's newest message. That holds as long as the connection lasts. */
function follow(chatId: number, to: number, { asked, session, heard }: Flight): void {
  state.partial.delete(chatId);
  reaches.set(chatId, { to: session === socket.session ? Math.max(to, heard) : to, session, asked });
  saveMessages(chatId);
}

/**
 * Loads the newest page, or the page before a message, and merges it into the chat's list. If a newest page leaves a gap to the list, it
 * replaces the list; while `stay` returns true, the list ends before the gap instead.
 */
export function loadMessages(chatId: number, before?: number, stay?: () => boolean): Promise<Message[]> {
  if (before === undefined) {
    let again = false;
    const loading = fetchPage(chatId, `limit=${PAGE}`, (page, flight) => {
      // While the user reads further up, a new connection doesn't load this list. So the page from before the break isn't enough.
      again = state.partial.has(chatId) && flight.session !== socket.session;
      mergeNewest(chatId, page, flight, stay);
    }).then((page) => (again ? loadMessages(chatId, undefined, stay) : page));
    loading.catch(orLater);
    return loading;
  }
  return fetchPage(chatId, `limit=${PAGE}&before=${before}`, (page, flight) => {
    const loaded = sentOf(chatId);
    // The list may have been replaced meanwhile by one that doesn't overlap with this page.
    if (indexOf(loaded, before) < 0) return;
    setMessages(chatId, joinMessages(withChanges(page, flight), loaded));
    if (page.length < PAGE) state.hasMore.set(chatId, false);
    saveMessages(chatId);
  });
}

/** After a break, loads the messages again that were loaded before it, except for the `newest` page, and emits what has changed. */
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
    const records = new Map(withChanges(page, flight).map((message) => [message.id, message]));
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

/** A message without its sender, whose presence always changes. */
const print = (message: Message): string => JSON.stringify({ ...message, sender: null });

/**
 * Replaces the chat's list by the page around a message. With `exactly`, a page that lacks the message changes nothing: it was deleted.
 */
export async function loadAround(chatId: number, id: number, exactly = false): Promise<Message[]> {
  const page = await fetchPage(chatId, `around=${id}`, (page, flight) => {
    if (!page.length || (exactly && !page.some((message) => message.id === id)) || (reaches.get(chatId)?.asked ?? 0) > flight.asked) return;
    state.hasMore.set(chatId, true);
    placePart(chatId, withChanges(page, flight), flight, false);
  });
  // The page is empty when everything around the message was deleted.
  return page.length || exactly ? page : loadMessages(chatId);
}

/** Loads the next page of a list that ends before the newest message. */
export function loadNewer(chatId: number): Promise<Message[]> {
  const last = newestId(state.msgs.get(chatId));
  return fetchPage(chatId, `around=${last}`, (page, flight) => {
    const loaded = sentOf(chatId);
    if (!state.partial.has(chatId) || newestId(loaded) !== last) return;
    placePart(chatId, joinMessages(withChanges(page, flight), loaded), flight, newestId(page) <= last);
  });
}

/** Replaces the chat's list by a part of the history. If that holds the newest message, the list follows the chat from here on. */
function placePart(chatId: number, list: Sent[], flight: Flight, atEnd: boolean): void {
  const to = newestId(list);
  if (flight.session === socket.session && (atEnd || to >= flight.newest)) {
    setMessages(chatId, joinMessages(list, withChanges([...flight.came.values()], flight)));
    return follow(chatId, to, flight);
  }
  reaches.set(chatId, { to, session: NO_SESSION, asked: flight.asked });
  endAt(chatId, list);
}

/** Loads the newest pages of the first chats ahead of time, one after another. */
export async function prefetchMessages(count = 8): Promise<void> {
  for (const chat of sortedChats().slice(0, count)) {
    if (chat.forum) continue;
    const cached = await cget<Message[]>(`m_${chat.id}`);
    if ((cached?.at(-1)?.id ?? -1) >= (chat.last_message?.id ?? 0)) continue;
    if (isLoaded(chat.id) || chat.id === state.openChat) continue;
    try {
      await loadMessages(chat.id);
    } catch {
      return;
    }
    await new Promise((next) => setTimeout(next, 250));
  }
}
