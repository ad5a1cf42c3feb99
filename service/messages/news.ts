import { KNOWN_CALLS } from '#common/messages/content';
import type { Chat } from '#common/types';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import type { ChatRow, MemberRow } from '../chats/tables';
import { messageFor } from './records';
import type { MessageRow } from './tables';
import { visibleIn, visibleTo } from './visible';

/** Counting unread messages stops here. */
export const MOST_UNREAD = 9999;

/** A condition over `messages`: it counts as unread for this reader. The client's function of this name follows the same rule. */
export const isNews = (reader: number): Sql => sql`
  type <> 'system' AND NOT (type = 'call' AND media ->> 'status' IN (SELECT value FROM json_each(${KNOWN_CALLS}))) AND sender_id IS NOT ${reader}`;

/** A condition over `messages` for one topic, 0 being the general one. Empty without a topic. */
export const inTopic = (topicId?: number): Sql => (topicId === undefined ? sql`` : sql`AND topic_id IS ${topicId || null}`);

/** How many messages a member hasn't read, in a whole chat or in one topic. */
export function unreadOf(service: Service, chat: ChatRow, member: MemberRow, topicId?: number): number {
  const { user_id, read } = member;
  // In chats with topics, each topic has its own mark.
  const marks =
    chat.forum &&
    sql`AND NOT EXISTS (
      SELECT 1 FROM topic_places AS place
      WHERE place.chat_id = messages.chat_id AND place.user_id = ${user_id} AND place.topic_id = coalesce(messages.topic_id, 0)
        AND place.read >= messages.id)`;
  return service.db.number`SELECT count(*) FROM (
    SELECT 1 FROM messages
    WHERE chat_id = ${chat.id} ${inTopic(topicId)}
      AND ${visibleTo(service, chat, member, read)} ${marks || sql``}
      AND ${isNews(user_id)}
    LIMIT ${MOST_UNREAD})`;
}

/** How many mentions a user hasn't seen, in one chat or in all. Messages that they can't see any more don't count. */
export function mentionsOf(service: Service, userId: number, chatId?: number): number {
  const { db } = service;
  const here = chatId === undefined ? sql`` : sql`AND chat_id = ${chatId}`;
  const chats = db.values<number>`SELECT DISTINCT chat_id FROM mentions WHERE user_id = ${userId} ${here}`;
  if (!chats.length) return 0;
  return db.number`
    SELECT count(*) FROM mentions
    JOIN messages ON messages.id = message_id
    JOIN members ON members.chat_id = mentions.chat_id AND members.user_id = mentions.user_id
    WHERE mentions.user_id = ${userId} AND mentions.chat_id IN (SELECT value FROM json_each(${chats})) AND ${visibleIn(service, userId, chats)}`;
}

/** The fields of a chat's record that change with new messages. */
export function newsOf(
  service: Service,
  chat: ChatRow,
  reader: number,
  member?: MemberRow,
): Pick<Chat, 'last_message' | 'unread' | 'mentions'> {
  const last = service.db.one<MessageRow>`
    SELECT * FROM messages WHERE chat_id = ${chat.id} AND ${visibleTo(service, chat, member)} ORDER BY id DESC LIMIT 1`;
  const last_message = last ? messageFor(service, last, reader) : null;
  if (!member) return { last_message };
  return { last_message, unread: unreadOf(service, chat, member), mentions: mentionsOf(service, reader, chat.id) };
}
