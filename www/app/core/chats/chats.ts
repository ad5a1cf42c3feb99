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
import { asOld, differing, newsOf, noteSaid } from '../since';
import { state } from '../state';
import { saveChat, saveChats } from './cache';
import { getRecords, type Journal, makeChange } from './journal';
import { noteCounted, updateUnread } from './unread';
import { withMark } from './unsentmarks';
import { withWishes } from './wishes';

/** Under this name it is noted as of when a chat is known. */
const nameOf = (id: number): string => `chat ${id}`;

/** Changes the record of a chat that the client has. */
export const changeChat = (id: number, edit: (chat: Chat) => void): void =>
  makeChange(id, () => {
    const chat = state.chats.get(id);
    if (!chat) return;
    const before = { ...chat };
    edit(chat);
    noteSaid(nameOf(id), differing(before, chat));
  });

/** A record that was asked for earlier and comes later gets what is known by now. */
function overrule(older: Journal[], id: number): void {
  const now = state.chats.get(id);
  const known = now && { ...now };
  for (const journal of older)
    journal.push({ id, apply: () => (known ? mergeChat(known) : state.chats.delete(id)), at: Number.POSITIVE_INFINITY });
}

/** Which request for the list was the latest, which one's answer is shown, and over which connection it was asked for. */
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
    // Screens that follow a single chat have missed its changes, too.
    for (const chat of state.chats.values()) bus.emit(`chat:${chat.id}`, chat);
    saveChats();
    // While the line was down, messages may have got other numbers, and the frame that tells of it was lost.
    for (const { id, renumbered } of list)
      if (old.has(id) && old.get(id)?.renumbered !== renumbered) bus.emit('ws:chat_reload', { chat_id: id });
  });
  if (reached) return;
  reached = true;
  // With the first answer, whichever request it is to: that of the start may have been lost.
  bus.emit('start:online');
}

/**
 * The newest message of a chat, infinite as long as nobody can tell: after a break, only a new list knows it, and the
 * realtime channel tells members alone.
 */
export function newestMessage(chatId: number): number {
  const chat = state.chats.get(chatId);
  return chat?.member && shownSession === socket.session ? (chat.last_message?.id ?? 0) : Number.POSITIVE_INFINITY;
}

type ChatPart = Partial<Chat> & { id: number };

/** `source` is the answer that brought it, if one did. */
function mergeChat(chat: ChatPart, source?: object): void {
  noteSaid(nameOf(chat.id), Object.keys(chat), source);
  const known = state.chats.get(chat.id);
  // What changed in a chat that isn't here makes no record of it. Its next message brings the whole one.
  if (!known && !chat.type) return;
  noteCounted(chat);
  // Somebody has come or gone, and the record doesn't say who.
  if (chat.members_count !== undefined && chat.members_count !== known?.members_count) membersSince.delete(chat.id);
  state.chats.set(chat.id, withMark(withWishes({ title: '', ...known, ...chat } as Chat, chat)));
}

/** After every change of a chat: its row, the unread total and the copy on the device follow. */
export function chatChanged(id: number): void {
  updateUnread(id);
  saveChat(id);
  bus.emit('chats', id);
}

/** Tells of a chat's merged record. There is none when the user has left the chat meanwhile. */
function chatMerged(given: ChatPart): Chat {
  const { id } = given;
  const chat = state.chats.get(id);
  if (!chat) return given as Chat;
  chatChanged(id);
  bus.emit(`chat:${id}`, chat);
  return chat;
}

/**
 * Merges a whole or partial record. Of an answer, only what nobody has changed since it was asked for. Whoever holds the old
 * record takes what this gives, or the event's payload, in its place.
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

/**
 * Gets the members of a group, of a large one the first page, unless that was done over the present connection and
 * nobody has come or gone since.
 */
export async function loadMembers(id: number): Promise<void> {
  if (membersSince.get(id) === socket.session) return;
  membersSince.set(id, socket.session);
  const members = await api.get(`/api/chats/${id}/members`, { as: answers.members }).catch(() => null);
  if (members) upsertChat(asOld(members, { id, members }));
  else membersSince.delete(id);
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
  noteSaid(nameOf(id), Object.keys(state.chats.get(id) ?? {}));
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

/** Chats that the user is leaving at this moment: nobody has to tell them that they are gone. */
const leaving = new Set<number>();
export const isLeaving = (id: number): boolean => leaving.has(id);

/** Leaves a chat, or deletes it for everybody; a protected one with its code. */
export async function leaveChat(id: number, for_all: boolean, pin?: string): Promise<void> {
  leaving.add(id);
  try {
    await api.del(`/api/chats/${id}`, { for_all, pin });
    // If the frame about the deletion was faster, the chat is forgotten already. Its record may be a new one then: the saved
    // messages come back at once, empty.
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
