import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import { ChatRights, topicOf } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { MessageRow } from './tables';

const NOTHING = sql``;

/** A condition over `messages` that leaves out topics which the reader can't see. */
function inOpenTopics(service: Service, chat: ChatRow, member: MemberRow | undefined): Sql {
  if (!member && (chat.sub_price || !chat.is_public)) return sql`AND FALSE`;
  const { hidden, recent } = new ChatRights(service, chat).closedTo(member);
  if (!hidden.length && !recent.length) return NOTHING;
  return sql`AND coalesce(messages.topic_id, 0) NOT IN (SELECT value FROM json_each(${hidden}))
    AND (messages.created_at > ${member?.joined_at ?? 0} OR coalesce(messages.topic_id, 0) NOT IN (SELECT value FROM json_each(${recent})))`;
}

/**
 * A condition over `messages`: what a member sees of a chat after a message. Without a membership, it is what a public chat shows
 * everybody. One lower bound for the id, since SQLite's index search uses only one.
 */
export const visibleTo = (service: Service, chat: ChatRow, member: MemberRow | undefined, after = 0): Sql => sql`
  messages.id > ${Math.max(after, member?.cleared ?? 0)}
  AND NOT EXISTS (SELECT 1 FROM hidden WHERE message_id = messages.id AND user_id = ${member?.user_id})
  ${inOpenTopics(service, chat, member)}`;

/**
 * `visibleTo` for several chats, in a query that joins `messages` with the reader's `members`. Chats without the reader must be
 * public.
 */
export function visibleIn(service: Service, reader: number, chats: number[]): Sql {
  const { db } = service;
  const ordered = db.all<ChatRow>`SELECT * FROM chats WHERE forum IS NOT NULL AND id IN (SELECT value FROM json_each(${chats}))`;
  const closed = ordered.flatMap((chat) => {
    const { hidden, recent } = new ChatRights(service, chat).closedTo(db.get('members', chat.id, reader));
    // The general topic has no id, so it is found by its chat.
    return [...hidden, ...recent].map((id) => id || -chat.id);
  });
  return sql`messages.id > coalesce(members.cleared, 0)
    AND NOT EXISTS (SELECT 1 FROM hidden WHERE message_id = messages.id AND user_id = members.user_id)
    ${closed.length ? sql`AND coalesce(messages.topic_id, -messages.chat_id) NOT IN (SELECT value FROM json_each(${closed}))` : NOTHING}`;
}

/** Whether a member sees a message. For many members, pass the chat's rights in `known`. */
export function isVisible(service: Service, message: MessageRow, member: MemberRow | undefined, known?: ChatRights): boolean {
  const { db } = service;
  const chat = known?.chat ?? db.get('chats', message.chat_id);
  if (!chat) return false;
  if (member && (message.id <= (member.cleared ?? 0) || db.get('hidden', message.id, member.user_id))) return false;
  const rights = (known ?? new ChatRights(service, chat)).of(member, topicOf(chat, message));
  return rights.has('view_channel') && (rights.has('read_history') || message.created_at > (member?.joined_at ?? 0));
}
