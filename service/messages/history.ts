import * as check from '../base/check';
import type { Service } from '../base/service';
import { type Sql, sql } from '../base/sql';
import type { ChatRow, MemberRow } from '../chats/tables';
import { numberNow } from './moving';
import { inTopic } from './news';
import type { MessageRow } from './tables';
import { visibleTo } from './visible';

const PAGE = 50;

/**
 * A page of the messages that a user sees in a chat, the oldest first: the newest ones, those `before` a message, or `around` one.
 */
export function pageOf(service: Service, chat: ChatRow, member: MemberRow | undefined, query: URLSearchParams): MessageRow[] {
  const { db } = service;
  const limit = check.number(query.get('limit'), PAGE, 100);
  const topic = inTopic(query.has('topic') ? check.number(query.get('topic'), 0) : undefined);
  const older = (than: Sql, count: number) =>
    db.all<MessageRow>`
      SELECT * FROM messages WHERE chat_id = ${chat.id} ${topic} AND ${visibleTo(service, chat, member)} ${than}
      ORDER BY id DESC LIMIT ${count}`.reverse();

  if (query.has('before')) return older(sql`AND id < ${check.number(query.get('before'), 0)}`, limit);
  if (!query.has('around')) return older(sql``, limit);
  const middle = numberNow(service, check.number(query.get('around'), 0));
  const newer = db.all<MessageRow>`
    SELECT * FROM messages WHERE chat_id = ${chat.id} ${topic} AND ${visibleTo(service, chat, member, middle - 1)}
    ORDER BY id LIMIT ${(limit + 1) >> 1}`;
  return [...older(sql`AND id < ${middle}`, limit - newer.length), ...newer];
}
