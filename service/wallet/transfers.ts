import { LENGTHS } from '#common/limits';
import type { MediaOf, OperationKind } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { mayMeet, seenChat } from '../chats/access';
import { privateChat } from '../chats/members';
import type { ChatRow, MemberRow } from '../chats/tables';
import { post } from '../messages/posting';
import { isBlocked } from '../people/privacy';
import type { UserRow } from '../people/tables';
import { book, kopecks } from './books';

declare module '../base/service' {
  interface Happenings {
    /** Somebody supports a post. The area that keeps posts sets `user_id` to its author. */
    'post author': { post_id: number; user_id?: number };
  }
}

/**
 * The private chat in which something is given. Refuses where the two can't write to each other. Support may also come from
 * strangers, but not from blocked people.
 */
export function chatForGiving(service: Service, from: UserRow, to: UserRow, supports = false): ChatRow {
  if (from.id === to.id) refuse(400, 'Это ваш собственный аккаунт');
  if (to.is_bot) refuse(400, 'Бот не может это принять');
  if (service.db.get('account_bans', to.id)) refuse(403, 'Получатель заблокирован: до него ничего не дойдёт');
  const chat = privateChat(service, from.id, to.id);
  if (!supports || to.gone || isBlocked(service, from.id, to.id) || isBlocked(service, to.id, from.id))
    mayMeet(service, chat, service.db.get('members', chat.id, from.id) as MemberRow);
  return chat;
}

interface Transfer {
  from: UserRow;
  to: UserRow;
  /** Kopecks. */
  amount: number;
  comment: string;
  kind: OperationKind & ('transfer' | 'donate');
  media?: MediaOf['transfer'];
}

/** Moves rubles from one user to another and posts a message about it in their chat. */
function transfer(service: Service, { from, to, amount, comment, kind, media }: Transfer): void {
  const chat = chatForGiving(service, from, to, kind === 'donate');
  book(service, [
    { account: from.id, amount: -amount, kind, other_id: to.id, comment },
    { account: to.id, amount, kind, other_id: from.id, comment },
  ]);
  post(service, { chat_id: chat.id, sender_id: from.id, type: 'transfer', text: comment, media: { ...media, amount: amount / 100 } });
}

/** Requests to transfer rubles and to support chats and authors. */
export function transfers(service: Service): void {
  const { db, events, routes } = service;

  routes.keyed('POST /api/wallet/transfer', ({ me, body }) => {
    const to = db.get('users', check.id(body.to_user_id, 'Получатель')) ?? refuse(404, 'Пользователь не найден');
    const comment = check.text(body.comment, 'Комментарий', LENGTHS.payment);
    transfer(service, { from: me, to, amount: kopecks(body.amount, 'Сумма'), comment, kind: 'transfer' });
  });

  /** The owner or author who gets the support, and the title of what is supported. */
  const supported = (me: UserRow, { chat_id, post_id }: Record<string, unknown>): { user_id?: number; target: string } => {
    if (post_id === undefined) {
      const { chat } = seenChat(service, check.id(chat_id, 'Чат'), me);
      const [user_id] = db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat.id} AND role = 'owner'`;
      return { user_id: chat.pair ? undefined : user_id, target: chat.title };
    }
    const asked: { post_id: number; user_id?: number } = { post_id: check.id(post_id, 'Пост') };
    events.tell('post author', asked);
    return { ...asked, target: 'пост в ленте' };
  };

  routes.keyed('POST /api/wallet/donate', ({ me, body }) => {
    const { user_id, target } = supported(me, body);
    const to = db.get('users', user_id) ?? refuse(404, 'Некого поддержать: владелец не найден');
    const comment = check.text(body.comment, 'Комментарий', LENGTHS.payment);
    const amount = kopecks(body.amount, 'Сумма');
    transfer(service, { from: me, to, amount, comment, kind: 'donate', media: { donate: true, target } });
    if (body.post_id === undefined) events.tell('earned', { chat_id: body.chat_id as number, source: 'tips', amount });
  });
}
