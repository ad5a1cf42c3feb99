import { api } from './api';
import { bus } from './bus';
import { cget, cset } from './cache';
import { firstWord } from './format';
import { native } from './platform';
import { state } from './state';
import type { Chat, FriendLists, TypingKind, User } from './types';

/** The newest message that a chat's unread count already includes: its realtime copy may come after the record. */
const counted = new Map<number, number>();

export const isCounted = (chatId: number, messageId: number): boolean => messageId <= (counted.get(chatId) ?? 0);

const note = (chat: Partial<Chat>): void => {
  if (chat.id && chat.unread !== undefined && chat.last_message?.id) counted.set(chat.id, chat.last_message.id);
};

/** Chats removed while a list is on its way must not come back with it. */
const removed = new Set<number>();

export async function loadChats(): Promise<void> {
  removed.clear();
  const list = await api.get<Chat[]>('/api/chats');
  const old = state.chats;
  state.chats = new Map();
  // The records bring the presence of now; what was learned before a break in the connection may be long over.
  state.presence.clear();
  for (const chat of list) {
    if (removed.has(chat.id)) continue;
    note(chat);
    const known = old.get(chat.id);
    // A message that arrived while the list was on its way is newer than the list.
    const newer = known && (known.last_message?.id ?? 0) > (chat.last_message?.id ?? 0);
    state.chats.set(chat.id, newer ? { ...chat, last_message: known.last_message, unread: known.unread } : chat);
  }
  state.chatsLoaded = true;
  state.offline = false;
  updateUnread();
  bus.emit('chats');
  saveChats();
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

const rank = (chat: Chat): number => Number(chat.pinned ?? 0);

/** The order of the chat list: pinned first, then the newest message. */
export const compareChats = (a: Chat, b: Chat): number =>
  rank(b) - rank(a) || (b.last_message?.id ?? 0) - (a.last_message?.id ?? 0) || b.id - a.id;

export const isListed = (chat: Chat, archived = false, withHidden = false): boolean =>
  !!chat.member && !!chat.archived === archived && (withHidden || !chat.hidden);

export const sortedChats = (archived = false, withHidden = false): Chat[] =>
  [...state.chats.values()].filter((chat) => isListed(chat, archived, withHidden)).sort(compareChats);

/** Merges a whole or partial record. Whoever holds the old record takes the answer, or the event's payload, in its place. */
export function upsertChat(chat: Partial<Chat> & { id: number }): Chat {
  note(chat);
  const merged = { ...state.chats.get(chat.id), ...chat } as Chat;
  state.chats.set(chat.id, merged);
  updateUnread();
  bus.emit('chats', chat.id);
  bus.emit(`chat:${chat.id}`, merged);
  return merged;
}

export const fetchChat = async (id: number): Promise<Chat> => upsertChat(await api.get<Chat>(`/api/chats/${id}`));

/** Names the chat whose conversation is on screen. */
export function setOpenChat(id: number | null): void {
  const before = state.openChat;
  if (before === id) return;
  state.openChat = id;
  for (const changed of [before, id]) if (changed !== null) bus.emit('chats', changed);
}

/** Forgets a chat that the user left or deleted. */
export function removeChat(id: number): void {
  removed.add(id);
  state.chats.delete(id);
  state.msgs.delete(id);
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
    chat.last_read_id = Math.max(chat.last_read_id ?? 0, message_id);
    // Read on another device; what came after that message is still unread, and only the service can count it.
    if (message_id >= (chat.last_message?.id ?? 0)) chat.unread = 0;
    else if (chat.unread) void fetchChat(chat_id).catch(() => {});
    updateUnread();
    bus.emit('chats', chat_id);
    return;
  }
  chat.peer_read_id = Math.max(chat.peer_read_id ?? 0, message_id);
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

bus.on('ws:open', () => {
  if (state.chatsLoaded) void loadChats().catch(() => {});
  bus.emit('resync');
});

bus.on('contacts:changed', () => void loadChats().catch(() => {}));

/** The peer of a one-to-one chat with the latest presence; none in groups, channels and saved messages. */
export const peerOf = (chat: Chat): User | null => (chat.peer && !chat.saved ? userStatus(chat.peer) : null);
