import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { ownChat } from '../chats/access';
import { tellChat } from '../chats/members';
import { ChatRights, need } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { tellTopics } from '../topics/records';

/** A group or channel with the user's membership. Private chats have no roles. */
export function roleChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const found = ownChat(service, id, me);
  return found.chat.pair ? refuse(400, 'Роли бывают в группах и каналах') : found;
}

/** `roleChat` for members who can manage roles. */
export function managedRoles(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow; rights: ChatRights } {
  const found = roleChat(service, id, me);
  need(service, found.chat, found.member, 'manage_roles', 'Ролями управляют администраторы');
  return { ...found, rights: new ChatRights(service, found.chat) };
}

export const otherIn = ({ db }: Service, id: number, userId: number): MemberRow =>
  db.get('members', id, userId) ?? refuse(404, 'Этого человека здесь уже нет');

/** Sends all members the chat's record again, after the rights of many have changed. */
export function tellRights(service: Service, chat: ChatRow): void {
  tellChat(service, chat.id, 'chat', (reader) => chatFor(service, chat, reader));
  if (chat.forum) tellTopics(service, chat.id, true);
  else service.events.tell('rights changed', { chat_id: chat.id });
}

/** Sends a member the chat's record after their own rights have changed. */
export function tellOwnRights(service: Service, chat: ChatRow, userId: number): void {
  const { events, realtime } = service;
  realtime.send([userId], 'chat', chatFor(service, chat, userId));
  events.tell('rights changed', { chat_id: chat.id });
  if (chat.forum) realtime.send([userId], 'topics:changed', { chat_id: chat.id, access: true });
}
