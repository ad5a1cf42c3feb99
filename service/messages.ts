import type { MessageMedia, MessageType } from '../www/app/core/types';
import { isAdmin, ownChat, seenChat } from './chats';
import * as check from './check';
import { type ChatRow, firstFrom, type MemberRow, type MessageRow, type UserRow } from './data';
import { refuse } from './http';
import { post } from './posting';
import { isVisible, messageOf } from './records';
import type { Service } from './service';
import { checkMedia } from './uploads';

const PAGE = 50;
export const MAX_TEXT = 10_000;

/** Refuses unless the person may write in the chat now. */
export function mayWrite({ data }: Service, chat: ChatRow, member: MemberRow): void {
  if (chat.type === 'channel' && !isAdmin(member)) refuse(403, 'Публиковать в канале могут только администраторы');
  if (chat.type !== 'private' || chat.saved) return;
  const peer = [...data.membersOf(chat.id).keys()].find((id) => id !== member.user_id) as number;
  if (data.blocked(member.user_id, peer)) refuse(403, 'Вы заблокировали этого пользователя');
  if (data.blocked(peer, member.user_id)) refuse(403, 'Пользователь ограничил круг лиц, которые могут ему писать');
}

/** A message that the person can see, with its chat. */
export function seenMessage(service: Service, id: unknown, me: UserRow): { message: MessageRow; chat: ChatRow; member?: MemberRow } {
  const message = service.data.messages.get(id as number);
  const chat = message && service.data.chats.get(message.chat_id);
  const member = message && service.data.member(message.chat_id, me.id);
  if (!message || !chat || !(member || chat.is_public) || !isVisible(message, member)) refuse(404, 'Сообщение не найдено');
  return { message, chat, member };
}

/** The messages of one page, in ascending order. */
function page(service: Service, chatId: number, member: MemberRow | undefined, query: URLSearchParams): MessageRow[] {
  const limit = check.number(query.get('limit'), PAGE, 100);
  const topic = query.has('topic') ? check.number(query.get('topic'), 0) : null;
  const list = service.data
    .messagesOf(chatId)
    .filter((message) => isVisible(message, member) && (topic === null || (message.topic_id ?? 0) === topic));
  if (query.has('around')) {
    const middle = firstFrom(list, check.number(query.get('around'), 0));
    const start = Math.max(0, Math.min(middle - (limit >> 1), list.length - limit));
    return list.slice(start, start + limit);
  }
  const end = query.has('before') ? firstFrom(list, check.number(query.get('before'), 0)) : list.length;
  return list.slice(Math.max(0, end - limit), end);
}

export function messages(service: Service): void {
  const { data, routes } = service;

  routes.on('GET /api/chats/:id/messages', ({ me, id, query }) =>
    page(service, id, seenChat(service, id, me).member, query).map((message) => messageOf(service, message)),
  );

  routes.on('POST /api/chats/:id/messages', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    mayWrite(service, chat, member);
    const type = body.type as MessageType;
    const text = check.text(body.text, 'Сообщение', MAX_TEXT, type === 'text' ? 1 : 0);
    const media = checkMedia(service, type, body.media as MessageMedia);
    const answered = body.reply_to ? data.messages.get(body.reply_to as number) : undefined;
    const message = post(service, {
      chat_id: id,
      sender_id: me.id,
      type,
      text,
      media,
      ...(answered?.chat_id === id && {
        reply: {
          id: answered.id,
          sender_name: data.users.get(answered.sender_id)?.name ?? chat.title,
          quote: check.text(body.quote, 'Цитата', 1000) || undefined,
        },
      }),
      ...(body.topic_id ? { topic_id: check.id(body.topic_id, 'Тема') } : {}),
    });
    return messageOf(service, message);
  });
}
