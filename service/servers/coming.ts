import type { Service } from '../base/service';
import { ChatRights } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { EventRow } from './tables';

/** The length of an event without an end. */
const USUAL = 2 * 3_600_000;

export const endOf = ({ starts_at, ends_at }: Pick<EventRow, 'starts_at' | 'ends_at'>): number => ends_at ?? starts_at + USUAL;
export const isLive = (event: EventRow): boolean => event.starts_at <= Date.now() && endOf(event) > Date.now();

/** Current and future events. Those in channels that the member can't see are left out. */
export function comingEvents(service: Service, chat: ChatRow, member: MemberRow): EventRow[] {
  const rights = new ChatRights(service, chat);
  if (rights.mustAccept(member)) return [];
  const all = service.db.all<EventRow>`
    SELECT * FROM server_events WHERE chat_id = ${chat.id} AND coalesce(ends_at, starts_at + ${USUAL}) > ${Date.now()} ORDER BY starts_at, id`;
  return all.filter(({ topic_id = null }) => topic_id === null || !rights.topics.has(topic_id) || rights.sees(member, topic_id));
}
