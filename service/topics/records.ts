import type { Topic } from '#common/types';
import type { Service } from '../base/service';
import { sql } from '../base/sql';
import { tellChat } from '../chats/members';
import type { ChatRights, Topic as TopicRow } from '../chats/rights';
import { topicName } from '../chats/rights';
import type { MemberRow, TopicPlaceRow } from '../chats/tables';
import { isNews, MOST_UNREAD, newsOf } from '../messages/news';
import { messageFor } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { visibleTo } from '../messages/visible';

declare module '../base/service' {
  interface Happenings {
    /** The rights of members in a chat or its topics may have changed. */
    'rights changed': { chat_id: number };
  }
}

export function tellTopics(service: Service, chat_id: number, access?: true): void {
  service.events.tell('rights changed', { chat_id });
  tellChat(service, chat_id, 'topics:changed', { chat_id, access });
}

/** `tellTopics` for when topics were hidden or shown. It also updates the last message in the chat list. */
export function tellAccess(service: Service, chat_id: number): void {
  const { db } = service;
  const chat = db.get('chats', chat_id);
  if (chat)
    tellChat(service, chat_id, 'chat', (reader) => ({ id: chat_id, ...newsOf(service, chat, reader, db.get('members', chat_id, reader)) }));
  tellTopics(service, chat_id, true);
}

/** The topics that a member can see, in order, with their unread messages. */
export function topicsFor(service: Service, rights: ChatRights, member: MemberRow | undefined, reader: number): (TopicRow & Topic)[] {
  const { db } = service;
  const { chat } = rights;
  const seen = visibleTo(service, chat, member);
  const places = new Map(
    db.all<TopicPlaceRow>`SELECT * FROM topic_places WHERE chat_id = ${chat.id} AND user_id = ${reader}`.map((place) => [
      place.topic_id,
      place,
    ]),
  );
  const unread = new Map<number, number>();
  const news = member
    ? db.all<{ id: number; topic: number }>`
        SELECT id, coalesce(topic_id, 0) AS topic FROM messages
        WHERE chat_id = ${chat.id} AND id > ${member.read} AND ${seen} AND ${isNews(reader)}
        ORDER BY id DESC LIMIT ${MOST_UNREAD}`
    : [];
  for (const { id, topic } of news) if (id > (places.get(topic)?.read ?? 0)) unread.set(topic, (unread.get(topic) ?? 0) + 1);

  const lastIn = (id: number): MessageRow | undefined =>
    db.one`
      SELECT * FROM messages WHERE chat_id = ${chat.id} AND ${id ? sql`topic_id = ${id}` : sql`topic_id IS NULL`} AND ${seen}
      ORDER BY id DESC LIMIT 1`;
  // Those who manage channels also get `private`, which says if a channel is hidden from some.
  const orders = rights.of(member).has('manage_channels');
  return [...rights.topics.values()].flatMap((topic) => {
    const own = rights.of(member, topic.id);
    if (!own.has('view_channel')) return [];
    const last = lastIn(topic.id);
    return {
      ...topic,
      overwrites: orders ? topic.overwrites : undefined,
      title: topicName(chat, topic),
      general: !topic.id,
      muted: !!places.get(topic.id)?.muted,
      unread: unread.get(topic.id) ?? 0,
      last_read_id: Math.max(member?.read ?? 0, places.get(topic.id)?.read ?? 0),
      last_message: last ? messageFor(service, last, reader) : null,
      can_send: own.has('send_messages'),
      can_pin: own.has('pin_messages'),
      ...(chat.server && { can_call_all: own.has('mention_all') }),
    };
  });
}
