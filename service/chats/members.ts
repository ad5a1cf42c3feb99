import type { ServerFrames } from '../../www/app/core/types';
import type { SessionRow } from '../auth/tables';
import type { Service } from '../base/service';
import { type ChatRow, type MemberRow, pairOf } from './tables';

export const isAdmin = (member: MemberRow | undefined): boolean => !!member && member.role !== 'member';

/** The other person of a private or secret chat; nobody in the saved messages. */
export const peerOf = ({ pair, saved }: ChatRow, userId: number): number | undefined =>
  saved
    ? undefined
    : pair
        ?.match(/\d+/g)
        ?.map(Number)
        .find((id) => id !== userId);

/** Members who have a device connected: nobody else needs a frame. */
export const listeners = ({ db, realtime }: Service, chatId: number): number[] =>
  db.values`SELECT user_id FROM members WHERE chat_id = ${chatId} AND user_id IN (SELECT value FROM json_each(${realtime.connected()}))`;

/** Tells everybody in a chat, on all their devices but the one that knows. */
export function tellChat<T extends keyof ServerFrames>(
  service: Service,
  chatId: number,
  t: T,
  d: ServerFrames[T] | ((reader: number) => ServerFrames[T]),
  except?: SessionRow,
): void {
  service.realtime.send(listeners(service, chatId), t, d, except);
}

/** Up to which message somebody other than this person has read. */
export function readByOthers({ db }: Service, chatId: number, userId = 0): number {
  const first = db.all<MemberRow>`SELECT user_id, read FROM members WHERE chat_id = ${chatId} ORDER BY read DESC LIMIT 2`;
  return first.find((member) => member.user_id !== userId)?.read ?? 0;
}

export const lastMessage = ({ db }: Service, chatId: number): number =>
  db.number`SELECT id FROM messages WHERE chat_id = ${chatId} ORDER BY id DESC LIMIT 1`;

/** Takes somebody into a chat, where everything that was said before counts as read. */
export const join = (service: Service, chat_id: number, user_id: number, fields: Partial<MemberRow> = {}): MemberRow =>
  service.db.add('members', { chat_id, user_id, role: 'member', read: lastMessage(service, chat_id), ...fields });

/** The private chat of two people, made on first use. With oneself it is the saved messages. */
export function privateChat(service: Service, from: number, to: number): ChatRow {
  const { db } = service;
  const pair = pairOf(from, to);
  const known = db.one<ChatRow>`SELECT * FROM chats WHERE pair = ${pair}`;
  if (known) return known;
  const saved = from === to;
  const chat = db.add('chats', { type: 'private', title: saved ? 'Избранное' : '', saved, pair });
  // Each side has the chat in its list once something is written there, or once it opened it.
  join(service, chat.id, from, { away: !saved });
  if (!saved) join(service, chat.id, to, { away: true });
  return chat;
}
