import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import type { MemberRow } from '../chats/tables';
import type { MessageRow } from './tables';

/**
 * What somebody still sees of a chat after a message, as a part of a query over `messages`. Strangers see all of a public
 * one. There is one lower bound, since a query finds its first row by one only.
 */
export const visibleTo = (member: MemberRow | undefined, after = 0): Sql => sql`messages.id > ${Math.max(after, member?.cleared ?? 0)}
  AND NOT EXISTS (SELECT 1 FROM hidden WHERE message_id = messages.id AND user_id = ${member?.user_id})`;

export function isVisible({ db }: Service, message: MessageRow, member: MemberRow | undefined): boolean {
  if (!member) return !db.get('chats', message.chat_id)?.sub_price;
  return message.id > (member.cleared ?? 0) && !db.get('hidden', message.id, member.user_id);
}
