import type { ChatRow, MemberRow, MessageRow, UserRow } from './data';
import { refuse } from './http';
import { isVisible } from './records';
import type { Service } from './service';

/** Who may see and do what. Every function gives the rows that the caller needs next, or refuses. */

export const isAdmin = (member: MemberRow | undefined): boolean => !!member && member.role !== 'member';

/** A chat that the person may look into: one of theirs, or a public one. */
export function seenChat({ data }: Service, id: number, me: UserRow): { chat: ChatRow; member?: MemberRow } {
  const chat = data.chats.get(id);
  const member = data.member(id, me.id);
  if (!chat || !(member || chat.is_public)) refuse(404, 'Чат не найден');
  return { chat, member };
}

export function ownChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const { chat, member } = seenChat(service, id, me);
  return { chat, member: member ?? refuse(403, chat.type === 'channel' ? 'Сначала подпишитесь на канал' : 'Сначала вступите в группу') };
}

export function seenMessage(service: Service, id: number, me: UserRow): { message: MessageRow; chat: ChatRow; member?: MemberRow } {
  const message = service.data.messages.get(id) ?? refuse(404, 'Сообщение не найдено');
  const { chat, member } = seenChat(service, message.chat_id, me);
  if (!isVisible(message, member)) refuse(404, 'Сообщение не найдено');
  return { message, chat, member };
}

/** Refuses when one of two people in a private chat has blocked the other. */
export function mayMeet({ data }: Service, chat: ChatRow, member: MemberRow): void {
  if (chat.type !== 'private' || chat.saved) return;
  const peer = [...data.membersOf(chat.id).keys()].find((id) => id !== member.user_id) as number;
  if (data.blocked(member.user_id, peer)) refuse(403, 'Вы заблокировали этого пользователя');
  if (data.blocked(peer, member.user_id)) refuse(403, 'Пользователь ограничил круг лиц, которые могут ему писать');
}

export function mayWrite(service: Service, chat: ChatRow, member: MemberRow): void {
  if (chat.type === 'channel' && !isAdmin(member)) refuse(403, 'Публиковать в канале могут только администраторы');
  mayMeet(service, chat, member);
}

export function mayPin(service: Service, chat: ChatRow, member: MemberRow): void {
  if (chat.type !== 'private' && !isAdmin(member)) refuse(403, 'Закреплять сообщения могут только администраторы');
  mayMeet(service, chat, member);
}

/** Whether somebody may delete a message for everybody. */
export function mayErase(chat: ChatRow, member: MemberRow | undefined, message: MessageRow): boolean {
  if (!member) return false;
  if (chat.saved || isAdmin(member)) return true;
  return chat.type !== 'channel' && message.sender_id === member.user_id;
}
