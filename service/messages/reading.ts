import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat, ownPlace } from '../chats/access';
import { lastMessage, readersOf, seeing } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { seenMessage } from './access';
import { inTopic, mentionsOf } from './news';
import { visibleTo } from './visible';

declare module '../base/service' {
  interface Happenings {
    /**
     * A member has read a chat or one of its topics, having read up to `from` before. `views` counts the messages of others in
     * between.
     */
    read: { chat: ChatRow; member: MemberRow; from: number; views: number };
  }
}

/** Sends the new read mark to the member's devices and to the writers of the messages. */
function tellRead(service: Service, chat: ChatRow, member: MemberRow, from: number, to: number, topic_id?: number): void {
  const { id } = chat;
  const { user_id } = member;
  const writers = service.db.all<{ sender_id: number | null; count: number }>`
    SELECT sender_id, count(*) AS count FROM messages
    WHERE chat_id = ${id} AND id > ${from} AND id <= ${to} AND type <> 'system' AND sender_id IS NOT ${user_id} ${inTopic(topic_id)}
    GROUP BY sender_id`;
  service.events.tell('read', { chat, member, from, views: writers.reduce((all, { count }) => all + count, 0) });
  if (chat.type === 'channel') return;
  const told = writers.flatMap(({ sender_id }) => sender_id ?? []);
  service.realtime.send(told, 'read', { chat_id: id, user_id, message_id: to, topic_id });
}

/** Marks a topic as read up to a message. */
export function readTopic(service: Service, chat: ChatRow, member: MemberRow, topic_id: number, read: number): void {
  const { db } = service;
  const key = { chat_id: chat.id, user_id: member.user_id, topic_id };
  const from = db.get('topic_places', chat.id, member.user_id, topic_id)?.read ?? 0;
  if (read <= from) return;
  db.put('topic_places', { ...key, read });
  tellRead(service, chat, member, Math.max(from, member.read), read, topic_id);
}

/** Marks a chat as read up to a message, with all topics that the member sees. */
export function readChat(service: Service, chat: ChatRow, member: MemberRow, read: number): void {
  const { db, realtime } = service;
  const { id } = chat;
  const { read: from, user_id } = member;
  if (read <= from) return;
  if (chat.forum) {
    const topics = db.values<number>`
      SELECT DISTINCT coalesce(topic_id, 0) FROM messages
      WHERE chat_id = ${id} AND id <= ${read} AND ${visibleTo(service, chat, member, from)}`;
    for (const topic of topics) readTopic(service, chat, member, topic, read);
  }
  const now = db.change('members', member, { read });
  if (!chat.forum) tellRead(service, chat, now, from, read);
  realtime.send([user_id], 'read', { chat_id: id, user_id, message_id: read });
  if (db.run`DELETE FROM mentions WHERE user_id = ${user_id} AND chat_id = ${id} AND message_id <= ${read}`)
    realtime.send([user_id], 'chat', { id, mentions: mentionsOf(service, user_id, id) });
}

/** Requests about what was read, and by whom. */
export function reading(service: Service): void {
  const { db, realtime, routes } = service;

  routes.on('POST /api/chats/:id/read', ({ me, id, body }) => {
    const { chat, member } = ownPlace(service, id, me);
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
      SELECT * FROM users WHERE id IN (${readersOf(chat, message)}) AND id <> ${me.id} LIMIT 200`;
    // Members who can't see the channel any more aren't listed.
    const seen = new Set(
      seeing(
        service,
        chat.id,
        message.topic_id,
        readers.map(({ id }) => id),
      ),
    );
    return readers.filter(({ id }) => seen.has(id)).map((reader) => faceOf(service, reader, me.id));
  });
}
