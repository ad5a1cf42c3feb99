import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { ownChat, seenChat } from '../chats/access';
import { may, topicOf } from '../chats/rights';
import type { ChatRow, MemberRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { numberNow } from './moving';
import type { MessageRow } from './tables';
import { isVisible } from './visible';

/** A message that this user can see, with its chat and membership. */
export function seenMessage(service: Service, id: number, me: UserRow): { message: MessageRow; chat: ChatRow; member?: MemberRow } {
  const message = service.db.get('messages', numberNow(service, id)) ?? refuse(404, 'Сообщение не найдено');
  const { chat, member } = seenChat(service, message.chat_id, me);
  if (!isVisible(service, message, member)) refuse(404, 'Сообщение не найдено');
  return { message, chat, member };
}

/** `seenMessage` for taking part, as in a poll or a game: the user must also be a member. */
export function ownMessage(service: Service, id: number, me: UserRow): { message: MessageRow; chat: ChatRow; member: MemberRow } {
  const { message } = seenMessage(service, id, me);
  return { message, ...ownChat(service, message.chat_id, me) };
}

/** Whether a member may delete a message for everybody. */
export function mayErase(service: Service, chat: ChatRow, member: MemberRow | undefined, message: MessageRow): boolean {
  if (!member) return false;
  if (chat.saved || may(service, chat, member, 'delete_messages', topicOf(chat, message))) return true;
  return chat.type !== 'channel' && message.sender_id === member.user_id;
}
