/*
 * Checks access to servers and builds the records that describe a server to one member. `serverOf`
 * and `serverFor` are the entry checks for routes, the second adding a required right.
 * `serverRecord` combines the chat, its channels, coming events and rules, all worked out from
 * that member's rights, so a record made for one member must not be sent to another.
 */
import type { Right } from '#common/chats/rights';
import type { ServerChannel, ServerData } from '#common/records/server';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { callIn } from '../calls/rooms';
import { chatFor, countMembers } from '../chatlist/records';
import { ownPlace } from '../chats/access';
import { onlineIn } from '../chats/members';
import { ChatRights, heldBack, need } from '../chats/rights';
import type { Category, ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { topicsFor } from '../topics/records';
import { comingEvents, isLive } from './coming';

/** A server with the user's membership. */
export function serverOf(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const found = ownPlace(service, id, me);
  // An ordinary group that the user belongs to gets this far, so it has to be turned away here.
  return found.chat.server ? found : refuse(400, 'Это не сервер');
}

/** `serverOf` for members with a right. */
export function serverFor(service: Service, id: number, me: UserRow, right: Right): { chat: ChatRow; member: MemberRow } {
  const found = serverOf(service, id, me);
  need(service, found.chat, found.member, right, 'Это могут администраторы сервера');
  return found;
}

/**
 * Describes the topics that `topicsFor` returns for this member. `position` is the place in that
 * list and replaces the stored one, so the third topic gets 3 even if its row says 7.
 */
export function channelsFor(service: Service, chat: ChatRow, member: MemberRow): ServerChannel[] {
  const rights = new ChatRights(service, chat);
  // Someone held back can't stream or show video in any channel, whatever their rights;
  // `can_connect` isn't affected by this.
  const quiet = !!heldBack(service, chat, member);
  // An invented ordinary member with no roles set. A channel counts as private if such a member
  // couldn't see it.
  const anybody: MemberRow = { chat_id: chat.id, user_id: 0, role: 'member', read: 0 };
  return topicsFor(service, rights, member, member.user_id).map((topic, at) => {
    const own = rights.of(member, topic.id);
    // Only voice and video channels get the call fields below; for others the spread of `false`
    // adds no keys. Calls of channels are found under the negated topic id: -12 for topic 12.
    const voice = topic.kind === 'voice' || topic.kind === 'video';
    const record: ServerChannel = {
      ...topic,
      title: topic.title as string,
      category: topic.category ?? null,
      position: at + 1,
      overwrites: topic.overwrites ?? null,
      private: !rights.sees(anybody, topic.id),
      ...(voice && {
        can_connect: own.has('connect'),
        can_stream: !quiet && own.has('stream'),
        can_video: !quiet && own.has('video'),
        can_vad: own.has('use_vad'),
        can_status: own.has('set_voice_status'),
        voice: callIn(service, -topic.id, member.user_id),
      }),
    };
    return record;
  });
}

/** The record of a server for one member. */
export function serverRecord(service: Service, chat: ChatRow, member: MemberRow): ServerData {
  const { db } = service;
  const rights = new ChatRights(service, chat);
  // Worked out without a topic, so the `can_` flags below describe rights in the server as a
  // whole, not in a channel.
  const own = rights.of(member);
  const pending = rights.mustAccept(member);
  const record = chatFor(service, chat, member.user_id);
  const events = comingEvents(service, chat, member);
  // The events are sorted by start, so if several are running, this is the one that began first.
  const live = events.find(isLive);
  // A chat without rules leaves `enabled` undefined, and the record then has `rules: null`. Rules
  // that are stored but switched off aren't sent either.
  const { enabled, welcome = '', text = '', image = null } = chat.rules ?? {};
  const categories = chat.categories ?? [];
  // Must come before `isShown`, which uses it to let channel managers see empty categories too.
  const can = (right: Right) => own.has(right);
  const channels = channelsFor(service, chat, member);
  // A category without a visible channel is left out, since its name alone could reveal something.
  const isShown = ({ name }: Category) => can('manage_channels') || channels.some(({ category }) => category === name);
  return {
    chat: record,
    categories: categories.filter(isShown).map(({ name }) => name),
    channels,
    roles: record.roles ?? [],
    category_overwrites: can('manage_channels')
      ? Object.fromEntries(categories.flatMap(({ name, overwrites }) => (overwrites ? [[name, overwrites]] : [])))
      : {},
    online: onlineIn(service, chat.id),
    members_count: countMembers(service, chat),
    events: { count: events.length, live: live ? { id: live.id, title: live.title } : null },
    rules: enabled ? { welcome, text, image } : null,
    rules_pending: pending,
    catalog: { listed: !!db.get('server_listings', chat.id)?.listed },
    can_manage: can('change_info'),
    can_channels: can('manage_channels'),
    can_roles: can('manage_roles'),
    can_audit: can('view_audit'),
    can_mute: can('mute_members'),
    can_deafen: can('deafen_members'),
    can_move: can('move_members'),
    can_nicks: can('manage_nicks'),
    can_kick: can('kick_members'),
    can_ban: can('ban_members'),
    can_timeout: can('timeout_members'),
    is_staff: member.role !== 'member' || can('administrator'),
  };
}
