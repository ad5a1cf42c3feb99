import { type ChatRow, type MemberRow, pair, type UserRow } from './data';
import { refuse } from './http';
import { chatFor } from './records';
import type { Service } from './service';

export function findChat({ data }: Service, id: number): ChatRow {
  return data.chats.get(id) ?? refuse(404, 'Чат не найден');
}

/** The chat and the person's place in it, or a refusal. */
export function ownChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member: MemberRow } {
  const chat = findChat(service, id);
  const member = service.data.member(id, me.id);
  if (!member) refuse(chat.is_public ? 403 : 404, chat.is_public ? 'Сначала вступите в чат' : 'Чат не найден');
  return { chat, member };
}

/** A chat that the person may look into: one of theirs, or a public one. */
export function seenChat(service: Service, id: number, me: UserRow): { chat: ChatRow; member?: MemberRow } {
  const chat = findChat(service, id);
  const member = service.data.member(id, me.id);
  if (!member && !chat.is_public) refuse(404, 'Чат не найден');
  return { chat, member };
}

export const isAdmin = (member: MemberRow): boolean => member.role !== 'member';

export function join({ data }: Service, chatId: number, userId: number, fields: Partial<MemberRow> = {}): MemberRow {
  return data.members.put({ id: pair(chatId, userId), chat_id: chatId, user_id: userId, role: 'member', read: 0, ...fields });
}

/** The private chat of two people, made on first use. With oneself it is the saved messages. */
export function privateChat(service: Service, from: number, to: number): ChatRow {
  const { data } = service;
  const known = data.privateChat(from, to);
  if (known) return known;
  const own = from === to;
  const chat = data.chats.put({ id: data.store.next('chats'), type: 'private', title: own ? 'Избранное' : '', saved: own });
  join(service, chat.id, from);
  // The other side sees the chat once something is written there.
  if (!own) join(service, chat.id, to, { away: true });
  return chat;
}

export function chats(service: Service): void {
  const { data, routes } = service;

  routes.on('GET /api/chats', ({ me }) =>
    [...data.chatsOf(me.id)].filter((id) => !data.member(id, me.id)?.away).map((id) => chatFor(service, findChat(service, id), me.id)),
  );

  routes.on('GET /api/chats/:id', ({ me, id }) => chatFor(service, seenChat(service, id, me).chat, me.id, true));

  routes.on('POST /api/chats/private', ({ me, body }) => {
    const user = data.users.get(body.user_id as number) ?? refuse(404, 'Пользователь не найден');
    const chat = privateChat(service, me.id, user.id);
    const member = data.member(chat.id, me.id) as MemberRow;
    if (member.away) data.members.change(member, { away: false });
    return chatFor(service, chat, me.id);
  });
}
