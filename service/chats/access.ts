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
    /** Somebody wants to write in a chat: areas refuse where something of theirs is against it. */
    writing: { chat: ChatRow; member: MemberRow };
    /** Somebody wants to leave a chat, delete it or clear its history: that waits for what areas put into `proofs`. */
    'about to lose': { member: MemberRow; call: Losing; proofs: Promise<void>[] };
  }
}

/** A request that would take something of a chat from whoever asks. */
type Losing = Pick<Waiting, 'still'> & { me: UserRow; id: number; body: Body };

/** Who may see and do what. Every function gives the rows that the caller needs next, or refuses. */

/** A chat that the person may look into: one of theirs, or a public one. */
export function seenChat({ db }: Service, id: number, me: UserRow): { chat: ChatRow; member?: MemberRow } {
  const chat = db.get('chats', id);
  const member = db.get('members', id, me.id);
  if (!chat || !(member || chat.is_public)) refuse(404, 'Чат не найден');
  return { chat, member };
}

/** Somebody's own place in a chat: whether they hear of it, where it stands in their list, and the way out. */
export function ownPlace(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const { chat, member } = seenChat(service, id, me);
  return {
    chat,
    member: member ?? refuse(403, chat.type === 'channel' ? 'Сначала подпишитесь на канал' : `Сначала вступите ${kindName(chat).into}`),
  };
}

/** A chat in which somebody takes part: they have accepted its rules, where that comes first. */
export function ownChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const found = ownPlace(service, id, me);
  if (new ChatRights(service, found.chat).mustAccept(found.member)) refuse(403, 'Сначала примите правила сервера');
  return found;
}

/** Waits until nothing is against it that a member loses what they have of a chat. */
export async function mayLose(service: Service, call: Losing): Promise<void> {
  const proofs: Promise<void>[] = [];
  service.events.tell('about to lose', { member: ownPlace(service, call.id, call.me).member, call, proofs });
  await Promise.all(proofs);
}

/** Refuses when one of two people in a private chat has blocked the other, or doesn't take their messages. */
export function mayMeet(service: Service, chat: ChatRow, { user_id }: MemberRow): void {
  const peer = service.db.get('users', peerOf(chat, user_id));
  if (!peer) return;
  if (isBlocked(service, user_id, peer.id)) refuse(403, 'Вы заблокировали этого пользователя');
  if (!takesMessages(service, peer, user_id, chat.id)) refuse(403, 'Сообщение не доставлено');
}

/**
 * Refuses who may not write in a chat, or in the topic that a request names. Gives that topic as messages carry it: the
 * general one has no number there, and where there are no topics, none counts.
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
