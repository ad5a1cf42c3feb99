import { api, offlineError } from './api';
import { debounce } from './async';
import { bus } from './bus';
import { cdelMessages, cget, cset } from './cache';
import { firstWord } from './format';
import { dropMessages } from './loaded';
import { native } from './platform';
import { socket } from './socket';
import { state } from './state';
import type { Chat, FriendLists, TypingKind, User } from './types';

/** The newest message that a chat's unread count already includes: its realtime copy may come after the record. */
const counted = new Map<number, number>();

/** Adds a message to the unread count, once. */
export function countUnread(chat: Chat, messageId: number): void {
  if (messageId <= (counted.get(chat.id) ?? 0)) return;
  counted.set(chat.id, messageId);
  chat.unread = (chat.unread ?? 0) + 1;
}

const note = (chat: Partial<Chat>): void => {
  if (chat.id && chat.unread !== undefined && chat.last_message !== undefined) counted.set(chat.id, chat.last_message?.id ?? 0);
};

/** A change to a chat. While records are on their way that may not know it, it is kept to be made again on them. */
interface Change {
  id: number;
  apply: () => void;
}
const journals = new Set<Change[]>();

function change(id: number, apply: () => void): void {
  apply();
  for (const journal of journals) journal.push({ id, apply });
}

/** Changes the record of a chat that the client has. */
export const changeChat = (id: number, edit: (chat: Chat) => void): void =>
  change(id, () => {
    const chat = state.chats.get(id);
    if (chat) edit(chat);
  });

/** Gets records, and what changed since they were asked for. `older` are the journals of records that were asked for before. */
async function ask<T>(path: string, merge: (answer: T, since: Change[], older: Change[][]) => void): Promise<void> {
  const since: Change[] = [];
  const older = [...journals];
  journals.add(since);
  let answer: T;
  try {
    answer = await api.get<T>(path);
  } finally {
    journals.delete(since);
  }
  merge(answer, since, older);
}

/** A record that was asked for earlier and comes later gets what is known by now. */
function outdo(older: Change[][], id: number): void {
  const now = state.chats.get(id);
  const known = now && { ...now };
  for (const journal of older) journal.push({ id, apply: () => (known ? merge(known) : state.chats.delete(id)) });
}

/** Which request for the list was the latest, which one's answer is shown, and over which connection it was asked for. */
let asked = 0;
let shown = 0;
let shownSession = -1;

export async function loadChats(): Promise<void> {
  const mine = ++asked;
  const { session } = socket;
  await ask<Chat[]>('/api/chats', (list, since, older) => {
    if (mine < shown) return;
    shown = mine;
    shownSession = session;
    const old = state.chats;
    list.forEach(note);
    // The list comes without members, whose names the typing line needs.
    state.chats = new Map(
      list.map((chat) => [chat.id, { members: old.get(chat.id)?.members, ...chat, ...(chat.peer && { peer: userStatus(chat.peer) }) }]),
    );
    for (const { apply } of since) apply();
    if (older.length) for (const id of state.chats.keys()) outdo(older, id);
    state.chatsLoaded = true;
    state.offline = false;
    updateUnread();
    bus.emit('chats');
    saveChats();
  });
}

/**
 * The newest message of a chat, infinite as long as nobody can tell: after a break, only a new list knows it, and the
 * realtime channel tells members alone.
 */
export function newestMessage(chatId: number): number {
  const chat = state.chats.get(chatId);
  return chat?.member && shownSession === socket.session ? (chat.last_message?.id ?? 0) : Number.POSITIVE_INFINITY;
}

export const saveChats = (): void => void cset('chats', [...state.chats.values()]);

/** Shows the chats of the last visit until the service answers. */
export async function loadCachedChats(): Promise<boolean> {
  const list = await cget<Chat[]>('chats');
  if (!list || state.chatsLoaded) return false;
  state.chats = new Map(list.map((chat) => [chat.id, chat]));
  state.chatsLoaded = true;
  updateUnread();
  bus.emit('chats');
  return true;
}

/** Only the saved chats are there, and nobody knows who is online now. */
export function goOffline(): void {
  state.offline = true;
  for (const { peer } of state.chats.values()) if (peer) peer.online = false;
  bus.emit('chats');
}

const rank = (chat: Chat): number => Number(chat.pinned ?? 0);

/** The order of the chat list: pinned first, then the newest message. */
export const compareChats = (a: Chat, b: Chat): number =>
  rank(b) - rank(a) || (b.last_message?.id ?? 0) - (a.last_message?.id ?? 0) || b.id - a.id;

export const isListed = (chat: Chat, archived = false, withHidden = false): boolean =>
  !!chat.member && !!chat.archived === archived && (withHidden || !chat.hidden);

export const sortedChats = (archived = false, withHidden = false): Chat[] =>
  [...state.chats.values()].filter((chat) => isListed(chat, archived, withHidden)).sort(compareChats);

type ChatPart = Partial<Chat> & { id: number };

function merge(chat: ChatPart): void {
  const known = state.chats.get(chat.id);
  // What changed in a chat that isn't here makes no record of it. Its next message brings the whole one.
  if (!known && !chat.type) return;
  note(chat);
  state.chats.set(chat.id, { ...known, ...chat } as Chat);
}

/** Tells of a chat's merged record. There is none when the user has left the chat meanwhile. */
function announce(given: ChatPart): Chat {
  const { id } = given;
  const chat = state.chats.get(id);
  if (!chat) return given as Chat;
  updateUnread();
  bus.emit('chats', id);
  bus.emit(`chat:${id}`, chat);
  return chat;
}

/** Merges a whole or partial record. Whoever holds the old record takes the answer, or the event's payload, in its place. */
export function upsertChat(chat: ChatPart): Chat {
  change(chat.id, () => merge(chat));
  return announce(chat);
}

export async function fetchChat(id: number): Promise<Chat> {
  let record!: Chat;
  await ask<Chat>(`/api/chats/${id}`, (answer, since, older) => {
    record = answer;
    merge(answer);
    for (const later of since) if (later.id === id) later.apply();
    outdo(older, id);
  });
  return announce(record);
}

const coming = new Map<number, Promise<Chat>>();

/** Gets a chat whose messages arrive before it, once for all of them. What they change is made on its record. */
export function bringChat(id: number): Promise<Chat> {
  let chat = coming.get(id);
  if (!chat) {
    chat = fetchChat(id).finally(() => coming.delete(id));
    coming.set(id, chat);
  }
  return chat;
}

/** The connection since which the presence of a group's members is known. */
const membersSince = new Map<number, number>();

/** Gets a group with its members, unless that was done over the present connection: it tells of all that changed since. */
export async function loadMembers(id: number): Promise<void> {
  if (membersSince.get(id) === socket.session) return;
  membersSince.set(id, socket.session);
  await fetchChat(id).catch(() => membersSince.delete(id));
}

const recounts = new Set<number>();

/** Only the service can count what is left unread after a part was read elsewhere or deleted. */
export function recount(id: number): void {
  if (!state.chats.get(id)?.unread || recounts.has(id)) return;
  recounts.add(id);
  setTimeout(() => {
    recounts.delete(id);
    void fetchChat(id).catch(() => {});
  }, 300);
}

/** Marks a chat as read up to a message. Nothing stays unread when that covers its last one. */
export function markRead(id: number, messageId: number, covers = messageId): void {
  changeChat(id, (chat) => {
    chat.last_read_id = Math.max(chat.last_read_id ?? 0, messageId);
    if (covers >= (chat.last_message?.id ?? 0)) chat.unread = 0;
  });
  updateUnread();
  bus.emit('chats', id);
}

/** Names the chat whose conversation is on screen, if there is one. */
export function showChat(id: number | null): void {
  const before = state.openChat;
  if (id === before) return;
  state.openChat = id;
  for (const chat of [before, id]) if (chat !== null) bus.emit('chats', chat);
}

/** Forgets a chat that the user left or deleted. */
export function removeChat(id: number): void {
  change(id, () => state.chats.delete(id));
  dropMessages(id);
  membersSince.delete(id);
  void cdelMessages(id);
  updateUnread();
  bus.emit('chats', id);
}

export function updateUnread(): void {
  let count = 0;
  for (const chat of state.chats.values()) if (chat.unread && !chat.muted && isListed(chat)) count += chat.unread;
  bus.emit('nav:badge', { tab: 'chats', count });
  native('setBadge', count);
}

/** The user with the presence that the realtime channel told. */
export function userStatus<U extends { id?: number } | null | undefined>(user: U): U {
  const presence = user?.id === undefined ? undefined : state.presence.get(user.id);
  return presence ? { ...user, ...presence } : user;
}

const VERBS: Partial<Record<TypingKind, string>> = { voice: 'записывает аудио', video: 'записывает видео', upload: 'отправляет файл' };

export function typingText(chatId: number): string {
  const active = [...(state.typing.get(chatId) ?? [])].filter(([, entry]) => entry.until > Date.now());
  if (!active.length) return '';
  const verb = VERBS[active[0][1].kind ?? 'text'] ?? 'печатает';
  const chat = state.chats.get(chatId);
  if (chat?.type === 'private') return verb;
  const names = active.map(([id]) => firstWord(chat?.members?.find((member) => member.id === id)?.name)).filter(Boolean);
  return names.length ? `${names.slice(0, 2).join(', ')} ${verb}` : verb;
}

function setFriendRequests(count: number): void {
  state.friendRequests = count;
  bus.emit('nav:badge', { tab: 'friends', count });
}

export async function refreshFriendRequests(): Promise<FriendLists | null> {
  try {
    const lists = await api.get<FriendLists>('/api/friends');
    setFriendRequests(lists.incoming.length);
    return lists;
  } catch {
    return null;
  }
}

bus.on('ws:chat', upsertChat);

bus.on('ws:chat_removed', ({ chat_id }) => {
  removeChat(chat_id);
  bus.emit('chat_removed', chat_id);
});

bus.on('ws:read', ({ chat_id, user_id, message_id }) => {
  const chat = state.chats.get(chat_id);
  if (!chat) return;
  if (user_id === state.me?.id) {
    markRead(chat_id, message_id);
    return recount(chat_id);
  }
  changeChat(chat_id, (record) => {
    record.peer_read_id = Math.max(record.peer_read_id ?? 0, message_id);
  });
  bus.emit('chat:read', { chat_id, message_id });
  if (chat.type === 'private') bus.emit('chats', chat_id);
});

bus.on('ws:typing', ({ chat_id, user_id, kind }) => {
  let entries = state.typing.get(chat_id);
  if (!entries) state.typing.set(chat_id, (entries = new Map()));
  entries.set(user_id, { until: Date.now() + 5500, kind });
  bus.emit('typing', chat_id);
  setTimeout(() => bus.emit('typing', chat_id), 5600);
});

bus.on('ws:presence', ({ user_id, online, last_seen }) => {
  const presence = last_seen === undefined ? { online } : { online, last_seen };
  state.presence.set(user_id, presence);
  for (const chat of state.chats.values()) if (chat.peer?.id === user_id) Object.assign(chat.peer, presence);
  bus.emit('presence', user_id);
});

bus.on('ws:friend', ({ type }) => {
  if (type === 'request') setFriendRequests(state.friendRequests + 1);
  bus.emit('friends:changed');
});

/** Loads what a time without connection may have changed. */
function catchUp(): void {
  // Without any list, there is nothing to go on with.
  if (state.me) loadChats().catch((error) => (state.chatsLoaded ? orLater(error) : tryAgain()));
  bus.emit('resync');
}

const tryAgain = debounce(3000, () => {
  if (socket.connected) catchUp();
});

/** What got lost on its way is asked for again: a channel that stands opens no second time to start that. */
export function orLater(error: unknown): void {
  if (offlineError(error)) tryAgain();
}

bus.on('ws:open', () => {
  // What was learned before the break may be long over. The records bring the presence of now.
  state.presence.clear();
  catchUp();
});

bus.on('contacts:changed', () => void loadChats().catch(() => {}));

/** The peer of a one-to-one chat with the latest presence; none in groups, channels and saved messages. */
export const peerOf = (chat: Chat): User | null => (chat.peer && !chat.saved ? userStatus(chat.peer) : null);

/** Whose picture stands for a chat: the other person's in a private one. */
export const faceOf = (chat: Chat): User | Chat => (chat.type === 'private' && peerOf(chat)) || chat;
