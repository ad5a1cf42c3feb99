import type { ServerFrames } from '#common/types';
import { ownOf } from '../base/own';
import type { Service } from '../base/service';
import { type Sql, sound, sql } from '../base/sql';
import { ChatRights } from './rights';
import { type ChatRow, type MemberRow, pairOf } from './tables';

/** The other person in a private or secret chat. Undefined in the saved messages. */
export const peerOf = ({ pair, saved }: ChatRow, userId: number): number | undefined =>
  saved
    ? undefined
    : pair
        ?.match(/\d+/g)
        ?.map(Number)
        .find((id) => id !== userId);

/** Up to this size, all members are read; beyond it, only those who are connected. */
const FEW = 200;

/** Members who are connected, and so can get a frame. */
export function listeners({ db, realtime }: Service, chatId: number): number[] {
  const few = db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chatId} LIMIT ${FEW + 1}`;
  if (few.length <= FEW) return few.filter(realtime.online);
  return db.values`SELECT user_id FROM members WHERE chat_id = ${chatId} AND user_id IN (SELECT value FROM json_each(${realtime.connected()}))`;
}

/**
 * In chats with more than `SMALL` members, the number online is kept for so many ms: after a restart, everybody asks for it at
 * once.
 */
const HOLDS = 3000;
const SMALL = 50;
const countsOf = ownOf(() => new Map<number, { at: number; count: number }>());

/** How many members are online, without those who hide it. */
export function onlineIn(service: Service, chatId: number): number {
  const { db } = service;
  const counts = countsOf(service);
  const known = counts.get(chatId);
  if (known && Date.now() - known.at < HOLDS) return known.count;
  const count = db.number`
    SELECT count(*) FROM json_each(${listeners(service, chatId)}) AS listening JOIN users ON users.id = listening.value
    WHERE coalesce(${sound('privacy')} ->> 'last_seen', 'all') = 'all' AND coalesce(json_array_length(${sound('privacy')}, '$.exc.last_seen.deny'), 0) = 0`;
  const size = db.number`SELECT count(*) FROM (SELECT 1 FROM members WHERE chat_id = ${chatId} LIMIT ${SMALL + 1})`;
  if (size > SMALL) counts.set(chatId, { at: Date.now(), count });
  return count;
}

/** Which of these users can see a topic. */
export function seeing(service: Service, chatId: number, topicId: number | null | undefined, users: number[]): number[] {
  const { db } = service;
  const chat = db.get('chats', chatId);
  if (!chat || chat.forum === undefined || !users.length) return users;
  const rights = new ChatRights(service, chat);
  const members = db.all<MemberRow>`SELECT * FROM members WHERE chat_id = ${chatId} AND user_id IN (SELECT value FROM json_each(${users}))`;
  return members.filter((member) => rights.sees(member, topicId ?? 0)).map(({ user_id }) => user_id);
}

/** Sends a frame about a message to everybody who may see it. */
export function tellReaders<T extends keyof ServerFrames>(
  service: Service,
  { chat_id, topic_id }: { chat_id: number; topic_id?: number | null },
  t: T,
  d: ServerFrames[T] | ((reader: number) => ServerFrames[T]),
): void {
  service.realtime.send(seeing(service, chat_id, topic_id, listeners(service, chat_id)), t, d);
}

/**
 * Sends a frame to all members, on all devices: the one that made the change needs it too, to know which of two changes came last.
 */
export function tellChat<T extends keyof ServerFrames>(
  service: Service,
  chatId: number,
  t: T,
  d: ServerFrames[T] | ((reader: number) => ServerFrames[T]),
): void {
  service.realtime.send(listeners(service, chatId), t, d);
}

/** The last message that anybody but this user has read. */
export const readByOthers = ({ db }: Service, chatId: number, userId = 0): number =>
  db.number`SELECT read FROM members WHERE chat_id = ${chatId} AND user_id <> ${userId} ORDER BY read DESC LIMIT 1`;

/** A query for the ids of those who have read a message. With topics, each topic has its own mark. */
export const readersOf = ({ forum }: ChatRow, { id, chat_id, topic_id }: { id: number; chat_id: number; topic_id?: number | null }): Sql =>
  forum
    ? sql`SELECT user_id FROM topic_places WHERE chat_id = ${chat_id} AND topic_id = ${topic_id ?? 0} AND read >= ${id}`
    : sql`SELECT user_id FROM members WHERE chat_id = ${chat_id} AND read >= ${id}`;

export const lastMessage = ({ db }: Service, chatId: number): number =>
  db.number`SELECT id FROM messages WHERE chat_id = ${chatId} ORDER BY id DESC LIMIT 1`;

/** Adds somebody to a chat, with all earlier messages marked as read. `by` is the person who has added them. */
export function join(
  service: Service,
  chat_id: number,
  user_id: number,
  { by, ...fields }: Partial<MemberRow> & { by?: { id: number } } = {},
): MemberRow {
  const { db } = service;
  const rules = db.get('chats', chat_id)?.rules;
  const user = db.get('users', user_id);
  // Bots can't accept rules.
  const came = { joined_at: Date.now(), newcomer: !!rules?.enabled && rules.require && !user?.is_bot };
  const by_owner = !!by && user?.owner_id === by.id;
  return db.add('members', { chat_id, user_id, role: 'member', read: lastMessage(service, chat_id), ...came, by_owner, ...fields });
}

/** The private chat of two people, made on first use. With oneself, it is the saved messages. */
export function privateChat(service: Service, from: number, to: number): ChatRow {
  const { db } = service;
  const pair = pairOf(from, to);
  const known = db.one<ChatRow>`SELECT * FROM chats WHERE pair = ${pair}`;
  if (known) return known;
  const saved = from === to;
  const chat = db.add('chats', { type: 'private', title: saved ? 'Избранное' : '', saved, pair });
  // The chat appears in a list only once it is opened or written in.
  join(service, chat.id, from, { away: !saved });
  if (!saved) join(service, chat.id, to, { away: true });
  return chat;
}
