import { kindName } from '#common/chats/kindname';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, Waiting } from '../base/routes';
import type { Service } from '../base/service';
import { isBlocked, takesMessages } from '../people/privacy';
import type { UserRow } from '../people/tables';
import { peerOf } from './members';
import { ChatRights, need, topicOf } from './rights';
import type { ChatRow, MemberRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A member is about to write in a chat. Areas may refuse. */
    writing: { chat: ChatRow; member: MemberRow };
    /** A member is about to leave a chat, delete it or clear its history. The request waits for the promises in `proofs`. */
    'about to lose': { member: MemberRow; call: Losing; proofs: Promise<void>[] };
  }
}

/** A request that takes a chat, or its history, from its sender. */
type Losing = Pick<Waiting, 'still'> & { me: UserRow; id: number; body: Body };

/** A chat that this user may look into: as a member, or because it is public. */
export function seenChat({ db }: Service, id: number, me: UserRow): { chat: ChatRow; member?: MemberRow } {
  const chat = db.get('chats', id);
  const member = db.get('members', id, me.id);
  if (!chat || !(member || chat.is_public)) refuse(404, 'Чат не найден');
  return { chat, member };
}

/** A chat with the user's membership. Enough for what concerns only themselves, as muting, pinning and leaving. */
export function ownPlace(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const { chat, member } = seenChat(service, id, me);
  return {
    chat,
    member: member ?? refuse(403, chat.type === 'channel' ? 'Сначала подпишитесь на канал' : `Сначала вступите ${kindName(chat).into}`),
  };
}

/** `ownPlace` for taking part: refuses until the user has accepted the chat's rules. */
export function ownChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const found = ownPlace(service, id, me);
  if (new ChatRights(service, found.chat).mustAccept(found.member)) refuse(403, 'Сначала примите правила сервера');
  return found;
}

/** Waits until all areas allow a member to leave, delete or clear a chat, as a locked chat asks for its code. */
export async function mayLose(service: Service, call: Losing): Promise<void> {
  const proofs: Promise<void>[] = [];
  service.events.tell('about to lose', { member: ownPlace(service, call.id, call.me).member, call, proofs });
  await Promise.all(proofs);
}

/** Refuses a private chat where one has blocked the other, or doesn't take their messages. */
export function mayMeet(service: Service, chat: ChatRow, { user_id }: MemberRow): void {
  const peer = service.db.get('users', peerOf(chat, user_id));
  if (!peer) return;
  if (isBlocked(service, user_id, peer.id)) refuse(403, 'Вы заблокировали этого пользователя');
  if (!takesMessages(service, peer, user_id, chat.id)) refuse(403, 'Сообщение не доставлено');
}

/**
 * Refuses those who can't write in a chat, or in the topic that the request names. Returns the topic's id for the message:
 * undefined for the general topic, and where there are no topics.
 */
export function mayWrite(service: Service, chat: ChatRow, member: MemberRow, topic?: unknown): number | undefined {
  const named = chat.forum && topic ? check.id(topic, 'Тема') : undefined;
  const words = chat.type === 'channel' ? 'Публиковать в канале могут только администраторы' : 'Писать здесь могут только администраторы';
  need(service, chat, member, 'send_messages', words, topicOf(chat, { topic_id: named }));
  mayMeet(service, chat, member);
  service.events.tell('writing', { chat, member });
  return named;
}

export function mayPin(service: Service, chat: ChatRow, member: MemberRow, topicId?: number): void {
  need(service, chat, member, 'pin_messages', undefined, topicId);
  mayMeet(service, chat, member);
}
