import type { Chat, ChatMember, FoundMessage } from '../../www/app/core/types';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { isVisible, visibleIn, visibleTo } from '../messages/visible';
import { isBlocked, takesMessages } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';
import { listeners, peerOf, readByOthers } from './members';
import type { ChatRow, MemberRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A chat's record is made for a reader: areas add their fields. */
    'chat record': { record: Chat; chat: ChatRow; member?: MemberRow; reader: number };
    'member record': { record: ChatMember; member: MemberRow; reader: number };
  }
}

/** Nobody counts further than this. */
const MOST_UNREAD = 9999;

/** Messages of others that somebody hasn't read: in a whole chat, or in one topic. What is one to count, `isNews` says to the client. */
export function unreadOf(service: Service, chat: ChatRow, member: MemberRow, topicId?: number): number {
  const { user_id, read } = member;
  // Whoever reads topic by topic has a mark in each.
  const marks =
    chat.forum &&
    sql`AND NOT EXISTS (
      SELECT 1 FROM topic_places AS place
      WHERE place.chat_id = messages.chat_id AND place.user_id = ${user_id} AND place.topic_id = coalesce(messages.topic_id, 0)
        AND place.read >= messages.id)`;
  return service.db.number`SELECT count(*) FROM (
    SELECT 1 FROM messages
    WHERE chat_id = ${chat.id} ${topicId === undefined ? sql`` : sql`AND topic_id IS ${topicId || null}`}
      AND ${visibleTo(service, chat, member, read)} ${marks || sql``}
      AND type <> 'system' AND NOT (type = 'call' AND media ->> 'status' IN ('done', 'declined')) AND sender_id IS NOT ${user_id}
    LIMIT ${MOST_UNREAD})`;
}

/** Mentions that somebody hasn't seen yet: in one chat, or in all. What they may not see any more doesn't count. */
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

/** What the chat list tells of new messages. */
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

/** What search results show of a chat: of a private one, the other person. */
export function chatFaceFor(service: Service, chat: ChatRow, reader: number): FoundMessage['chat'] {
  const { id, type, title, avatar = null, color, saved } = chat;
  const user = service.db.get('users', peerOf(chat, reader));
  const peer = user && userFor(service, user, reader);
  return { id, type, title: peer?.name ?? title, avatar, color, saved, peer };
}

/** A chat as one person sees it. */
export function chatFor(service: Service, chat: ChatRow, reader: number): Chat {
  const { db, events } = service;
  const member = db.get('members', chat.id, reader);
  const pinned = db.get('messages', chat.pinned_id);
  const { id, type, username = null, description = null, is_public, verified } = chat;
  const face = chatFaceFor(service, chat, reader);
  const record: Chat = {
    ...{ ...face, username, description, is_public, verified },
    member: !!member,
    role: member?.role ?? null,
    ...newsOf(service, chat, reader, member),
    pinned_message: pinned && isVisible(service, pinned, member) ? messageFor(service, pinned, reader) : null,
    ttl: 0,
    renumbered: chat.renumbered ?? undefined,
  };
  if (member) {
    record.last_read_id = member.read;
    record.peer_read_id = type === 'channel' ? 0 : readByOthers(service, id, reader);
    record.pinned = member.pinned ?? 0;
    record.archived = !!member.archived;
    record.muted = !!member.muted;
    if (type === 'group') record.online_count = listeners(service, id).length;
  }
  if (type !== 'private') record.members_count = countMembers(service, chat);
  const peer = db.get('users', face.peer?.id);
  if (peer) {
    record.i_blocked = isBlocked(service, reader, peer.id);
    record.write_restricted = !takesMessages(service, peer, reader, id);
  }
  events.tell('chat record', { record, chat, member, reader });
  return record;
}

export const countMembers = ({ db }: Service, { id, audience = 0 }: ChatRow): number =>
  audience + db.number`SELECT count(*) FROM members WHERE chat_id = ${id}`;

/** Tells how many there are: in a channel those who run it, as its subscribers may be a great many. */
export function tellCount(service: Service, chat: ChatRow): void {
  const { db, realtime } = service;
  const told =
    chat.type === 'group'
      ? listeners(service, chat.id)
      : db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat.id} AND role <> 'member'`;
  realtime.send(told, 'chat', { id: chat.id, members_count: countMembers(service, chat) });
}

export function memberFor(service: Service, member: MemberRow, reader: number): ChatMember {
  const { bio: _, ...face } = userFor(service, service.db.get('users', member.user_id) as UserRow, reader);
  const record = { ...face, role: member.role };
  service.events.tell('member record', { record, member, reader });
  return record;
}
