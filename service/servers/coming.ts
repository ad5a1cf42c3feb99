import type { Service } from '../base/service';
import { ChatRights } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { EventRow } from './tables';

/** How long an event goes on that names no end. */
const USUAL = 2 * 3_600_000;

export const endOf = ({ starts_at, ends_at }: Pick<EventRow, 'starts_at' | 'ends_at'>): number => ends_at ?? starts_at + USUAL;
export const isLive = (event: EventRow): boolean => event.starts_at <= Date.now() && endOf(event) > Date.now();

/** What is yet to come or goes on, as far as somebody sees where it takes place. */
export function comingEvents(service: Service, chat: ChatRow, member: MemberRow): EventRow[] {
  const rights = new ChatRights(service, chat);
  if (rights.mustAccept(member)) return [];
  const all = service.db.all<EventRow>`
    SELECT * FROM server_events WHERE chat_id = ${chat.id} AND coalesce(ends_at, starts_at + ${USUAL}) > ${Date.now()} ORDER BY starts_at, id`;
  return all.filter(({ topic_id = null }) => topic_id === null || !rights.topics.has(topic_id) || rights.sees(member, topic_id));
}
