/*
 * Builds what a client learns of a chat or a member, made for one reader. `chatFor` starts from
 * the short face of `chatFaceFor`, adds news, pins and the reader's own settings, and then lets
 * other areas add fields through an event. Title, role and marks differ between readers, so a
 * record must go only to the reader it was built for. `tellCount` sends just the id and the
 * number, which are the same for all.
 */
import type { Chat, ChatMember, FoundMessage } from '#common/types';
import type { Service } from '../base/service';
import { listeners, onlineIn, peerOf, readByOthers } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { newsOf } from '../messages/news';
import { pinsForEach } from '../messages/pinned';
import { isBlocked, takesMessages } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

declare module '../base/service' {
  interface Happenings {
    /** For the record of a chat: areas add their fields for this reader. */
    'chat record': { record: Chat; chat: ChatRow; member?: MemberRow; reader: number };
    'member record': { record: ChatMember; member: MemberRow; reader: number };
  }
}

/** A chat in search results. A private one has the name of the other person. */
export function chatFaceFor(service: Service, chat: ChatRow, reader: number): FoundMessage['chat'] {
  const { id, type, title, avatar = null, color, saved } = chat;
  const user = service.db.get('users', peerOf(chat, reader));
  const peer = user && userFor(service, user, reader);
  // The stored title serves where there is no other person to name the chat after.
  return { id, type, title: peer?.name ?? title, avatar, color, saved, peer };
}

/** The record of a chat for one reader. */
export function chatFor(service: Service, chat: ChatRow, reader: number): Chat {
  const { db, events } = service;
  const member = db.get('members', chat.id, reader);
  const { id, type, username = null, description = null, is_public, verified } = chat;
  const face = chatFaceFor(service, chat, reader);
  const record: Chat = {
    ...face,
    username,
    description,
    is_public,
    verified,
    member: !!member,
    role: member?.role ?? null,
    ...newsOf(service, chat, reader, member),
    ...pinsForEach(service, chat)(reader),
    ttl: 0,
    renumbered: chat.renumbered ?? undefined,
  };
  // These fields come from the reader's own member row, so somebody who only looks at the chat
  // gets none of them.
  if (member) {
    record.last_read_id = member.read;
    // A channel always gives 0 here, so its readers' marks aren't looked up.
    record.peer_read_id = type === 'channel' ? 0 : readByOthers(service, id, reader);
    record.pinned = member.pinned ?? 0;
    record.archived = !!member.archived;
    record.muted = !!member.muted;
    if (type === 'group') record.online_count = onlineIn(service, id);
  }
  if (type !== 'private') record.members_count = countMembers(service, chat);
  const peer = db.get('users', face.peer?.id);
  if (peer) {
    // The two lines look in opposite directions: first whether the reader has blocked the other
    // person, then whether that person takes messages from the reader.
    record.i_blocked = isBlocked(service, reader, peer.id);
    record.write_restricted = !takesMessages(service, peer, reader, id);
  }
  // Told last, when the record is otherwise complete. Listeners write into this same object, and
  // it is returned right after.
  events.tell('chat record', { record, chat, member, reader });
  return record;
}

/**
 * An `audience` of 1000 and 3 member rows make 1003.
 */
export const countMembers = ({ db }: Service, { id, audience = 0 }: ChatRow): number =>
  audience + db.number`SELECT count(*) FROM members WHERE chat_id = ${id}`;

/** Sends the number of members to the members, in a channel only to its administrators: there may be very many subscribers. */
export function tellCount(service: Service, chat: ChatRow): void {
  const { db, realtime } = service;
  const told =
    chat.type === 'group'
      ? listeners(service, chat.id)
      : db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat.id} AND role <> 'member'`;
  realtime.send(told, 'chat', { id: chat.id, members_count: countMembers(service, chat) });
}

export function memberFor(service: Service, member: MemberRow, reader: number): ChatMember {
  // The bio is taken out, so lists of members go without it.
  const { bio: _, ...face } = userFor(service, service.db.get('users', member.user_id) as UserRow, reader);
  const record = { ...face, role: member.role };
  service.events.tell('member record', { record, member, reader });
  return record;
}
