import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat } from '../chats/access';
import { lastMessage } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { seenMessage } from './access';
import { mentionsOf } from './news';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has read a chat up to a message; before, it was up to `from`. */
    read: { chat: ChatRow; member: MemberRow; from: number };
  }
}

/** Marks a chat as read up to a message, and tells those who learn of it. */
export function readChat(service: Service, chat: ChatRow, member: MemberRow, read: number): void {
  const { db, events, realtime } = service;
  const { id } = chat;
  const { read: from, user_id } = member;
  if (read <= from) return;
  events.tell('read', { chat, member: db.change('members', member, { read }), from });
  const mark = { chat_id: id, user_id, message_id: read };
  realtime.send([user_id], 'read', mark);
  if (db.run`DELETE FROM mentions WHERE user_id = ${user_id} AND chat_id = ${id} AND message_id <= ${read}`)
    realtime.send([user_id], 'chat', { id, mentions: mentionsOf(service, user_id, id) });
  if (chat.type === 'channel') return;
  // The mark matters to those whose messages were read just now.
  const writers = db.values<number>`
    SELECT DISTINCT sender_id FROM messages
    WHERE chat_id = ${id} AND id > ${from} AND id <= ${read} AND sender_id <> ${user_id}`;
  realtime.send(writers, 'read', mark);
}

/** How far people have read, and who learns of it. */
export function reading(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('POST /api/chats/:id/read', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    readChat(service, chat, member, Math.min(check.id(body.message_id, 'Сообщение'), lastMessage(service, id)));
  });

  routes.on('POST /api/mentions/seen', ({ me, body }) => {
    const { chat } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
    if (db.run`DELETE FROM mentions WHERE user_id = ${me.id} AND chat_id = ${chat.id}`)
      realtime.send([me.id], 'chat', { id: chat.id, mentions: 0 });
    return { unseen: mentionsOf(service, me.id) };
  });

  routes.on('GET /api/messages/:id/readers', ({ me, id }) => {
    const { message, chat } = seenMessage(service, id, me);
    if (chat.type !== 'group' || message.sender_id !== me.id) refuse(403, 'Читателей видит автор сообщения в группе');
    const readers = db.all<UserRow>`
      SELECT users.* FROM members JOIN users ON users.id = user_id
      WHERE chat_id = ${chat.id} AND read >= ${id} AND user_id <> ${me.id}
      LIMIT 200`;
    return readers.map((reader) => faceOf(service, reader, me.id));
  });
}
