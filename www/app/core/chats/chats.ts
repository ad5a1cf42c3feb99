import type { Chat } from '#common/types';
import * as answers from '../answers';
import { ApiError, api } from '../api';
import { ignore } from '../async';
import { bus } from '../bus';
import { cdelMessages } from '../device/cache';
import { dropMessages } from '../messages/loaded';
import { socket } from '../net/socket';
import { userStatus } from '../people/presence';
import { checkAll, checkChat, checkChatPart } from '../records';
import { asOld, differing, newsOf, noteChanged } from '../since';
import { state } from '../state';
import { saveChat, saveChats } from './cache';
import { getRecords, type Journal, makeChange } from './journal';
import { noteCounted, updateUnread } from './unread';
import { withMark } from './unsentmarks';
import { withWishes } from './wishes';

/** The name of a chat for `noteChanged` and `newsOf`. */
const nameOf = (id: number): string => `chat ${id}`;

export const changeChat = (id: number, edit: (chat: Chat) => void): void =>
  makeChange(id, () => {
    const chat = state.chats.get(id);
    if (!chat) return;
    const before = { ...chat };
    edit(chat);
    noteChanged(nameOf(id), differing(before, chat));
  });

/** Has the answers to earlier requests, which come later, take the chat as it is known at this moment. */
function overrule(older: Journal[], id: number): void {
  const now = state.chats.get(id);
  const known = now && { ...now };
  for (const journal of older)
    journal.push({ id, apply: () => (known ? mergeChat(known) : state.chats.delete(id)), at: Number.POSITIVE_INFINITY });
}

/** The number of the latest request for the list, the number of the request whose answer is shown, and its connection. */
let asked = 0;
let shown = 0;
let shownSession = -1;
let reached = false;

export async function loadChats(): Promise<void> {
  const mine = ++asked;
  const { session } = socket;
  await getRecords('/api/chats', (answer, since, older) => {
    if (mine < shown) return;
    shown = mine;
    shownSession = session;
    const old = state.chats;
    const list = checkAll(checkChat, answer);
    state.chats = new Map();
    for (const chat of list) {
      noteCounted(chat);
      // The list comes without members, whose names the typing line needs.
      const whole = { members: old.get(chat.id)?.members, ...chat, ...(chat.peer && { peer: userStatus(chat.peer) }) };
      state.chats.set(chat.id, withMark(withWishes(whole)));
    }
    for (const { apply } of since) apply();
    if (older.length) for (const id of state.chats.keys()) overrule(older, id);
    state.chatsLoaded = true;
    state.offline = false;
    updateUnread();
    bus.emit('chats');
    // Screens that follow a single chat hear only `chat:…`.
    for (const chat of state.chats.values()) bus.emit(`chat:${chat.id}`, chat);
    saveChats();
    // While the connection was down, messages may have got new numbers, and the frame `chat_reload` was lost.
    for (const { id, renumbered } of list)
      if (old.has(id) && old.get(id)?.renumbered !== renumbered) bus.emit('ws:chat_reload', { chat_id: id });
  });
  if (reached) return;
  reached = true;
  bus.emit('start:online');
}

/**
 * The newest message of a chat, or infinity where the client can't know it: after a lost connection until the next list, and in chats of
 * which the user isn't a member.
 */
export function newestMessage(chatId: number): number {
  const chat = state.chats.get(chatId);
  return chat?.member && shownSession === socket.session ? (chat.last_message?.id ?? 0) : Number.POSITIVE_INFINITY;
}

type ChatPart = Partial<Chat> & { id: number };

/** `source` is the answer that brought the record, if there was one. */
function mergeChat(chat: ChatPart, source?: object): void {
  noteChanged(nameOf(chat.id), Object.keys(chat), source);
  const known = state.chats.get(chat.id);
  // A part of a chat that isn't in the list would make a record without type or title. Its next message brings the whole record.
  if (!known && !chat.type) return;
  noteCounted(chat);
  // Somebody has joined or left, and the record doesn't say who.
  if (chat.members_count !== undefined && chat.members_count !== known?.members_count) membersSince.delete(chat.id);
  state.chats.set(chat.id, withMark(withWishes({ title: '', ...known, ...chat } as Chat, chat)));
}

/** After a change of a chat: updates the unread total, the copy on the device and its row. */
export function chatChanged(id: number): void {
  updateUnread(id);
  saveChat(id);
  bus.emit('chats', id);
}

/** Emits the merged record. It is missing when the user has left the chat meanwhile. */
function chatMerged(given: ChatPart): Chat {
  const { id } = given;
  const chat = state.chats.get(id);
  if (!chat) return given as Chat;
  chatChanged(id);
  bus.emit(`chat:${id}`, chat);
  return chat;
}

/**
 * Merges a whole or partial record; of an answer, only fields that haven't changed since its request went out. Callers must go on with
 * the returned record, not with their old one.
 */
export function upsertChat(chat: ChatPart): Chat {
  const part = checkChatPart({ ...newsOf(nameOf(chat.id), chat), id: chat.id });
  if (part) makeChange(part.id, () => mergeChat(part, chat), chat);
  return chatMerged(chat);
}

export async function fetchChat(id: number): Promise<Chat> {
  let record: Chat | undefined;
  await getRecords(`/api/chats/${id}`, (answer, since, older) => {
    record = checkChat(answer);
    if (record?.id !== id) throw new ApiError('Чат не загрузился', 200);
    mergeChat(record, answer as object);
    for (const later of since) if (later.id === id) later.apply();
    overrule(older, id);
  });
  return chatMerged(record as Chat);
}

const coming = new Map<number, Promise<Chat>>();

/** Loads a chat whose messages arrive before its record. Many messages share one request. */
export function bringChat(id: number): Promise<Chat> {
  let chat = coming.get(id);
  if (!chat) {
    chat = fetchChat(id).finally(() => coming.delete(id));
    coming.set(id, chat);
  }
  return chat;
}

/** The connection over which a group's members were last loaded. */
const membersSince = new Map<number, number>();

/**
 * Loads the members of a group, of a large one the first page, unless they are still right: same connection, and nobody has joined or
 * left.
 */
export async function loadMembers(id: number): Promise<void> {
  if (membersSince.get(id) === socket.session) return;
  membersSince.set(id, socket.session);
  const members = await api.get(`/api/chats/${id}/members`, { as: answers.members }).catch(() => null);
  if (members) upsertChat(asOld(members, { id, members }));
  else membersSince.delete(id);
}

/** Notes which chat is open on screen, or null. */
export function showChat(id: number | null): void {
  const before = state.openChat;
  if (id === before) return;
  state.openChat = id;
  for (const chat of [before, id]) if (chat !== null) bus.emit('chats', chat);
}

/** Forgets a chat that the user left or deleted. */
export function removeChat(id: number): void {
  noteChanged(nameOf(id), Object.keys(state.chats.get(id) ?? {}));
  makeChange(id, () => state.chats.delete(id));
  dropMessages(id);
  membersSince.delete(id);
  void cdelMessages(id);
  chatChanged(id);
}

bus.on('ws:chat', upsertChat);
bus.on('ws:gcall:state', ({ chat_id: id, state: active_call }) => {
  if (state.chats.has(id)) upsertChat({ id, active_call });
});

function forget(id: number): void {
  removeChat(id);
  bus.emit('chat_removed', id);
}

/** Chats that the user is leaving at this moment: no notice tells them that such a chat is gone. */
const leaving = new Set<number>();
export const isLeaving = (id: number): boolean => leaving.has(id);

/** Leaves a chat, or deletes it for everybody. Protected chats need their `pin`. */
export async function leaveChat(id: number, for_all: boolean, pin?: string): Promise<void> {
  leaving.add(id);
  try {
    await api.del(`/api/chats/${id}`, { for_all, pin });
    // If the frame `chat_removed` came first, the chat is forgotten already. Its record may be a new one by then: the saved messages come
    // back at once, empty.
    if (leaving.has(id)) forget(id);
  } finally {
    leaving.delete(id);
  }
}

bus.on('ws:chat_removed', ({ chat_id }) => {
  forget(chat_id);
  leaving.delete(chat_id);
});

bus.on('contacts:changed', () => void loadChats().catch(ignore));
