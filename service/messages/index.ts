import { canEdit, canForward } from '../../www/app/core/kinds';
import type { Message, MessageType, Reaction } from '../../www/app/core/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import { mayErase, mayMeet, mayWrite, ownChat, seenChat, seenMessage } from '../chats/access';
import { tellChat } from '../chats/members';
import { tellPinned } from '../chats/pinned';
import { newsOf } from '../chats/records';
import type { ChatRow, MemberRow } from '../chats/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { schedule } from '../scheduled/schedule';
import { pageOf } from './history';
import { kindOf } from './kinds';
import { kinds } from './media';
import { type Draft, post } from './posting';
import { messageFor, messageForEach } from './records';
import { notes, seedTalks, talks } from './seed';
import { type MessageRow, steps } from './tables';
import { isVisible } from './visible';

declare module '../base/service' {
  interface Happenings {
    /** A message is about to be sent: areas add what it brings along, or refuse. */
    sending: { chat: ChatRow; member: MemberRow; draft: Draft; body: Body };
  }
}

const MAX_TEXT = 10_000;
const MAX_REACTIONS = 20;

/** The words of a message. Only one that brings something else may do without. */
function wordsOf(text: unknown, type: MessageType): string {
  return check.text(text, 'Сообщение', MAX_TEXT) || (type === 'text' ? refuse(400, 'Сообщение не может быть пустым') : '');
}

/** Adds somebody's reaction, or takes it away when it is there. */
function toggle(list: Reaction[] = [], emoji: string, user: number): Reaction[] {
  const known = list.find((one) => one.emoji === emoji);
  if (!known) return [...list, { emoji, users: [user] }];
  const users = known.users.includes(user) ? known.users.filter((one) => one !== user) : [...known.users, user];
  return users.length ? list.map((one) => (one === known ? { emoji, users } : one)) : list.filter((one) => one !== known);
}

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on('GET /api/chats/:id/messages', ({ me, id, query }) =>
    pageOf(service, id, seenChat(service, id, me).member, query).map((message) => messageFor(service, message, me.id)),
  );

  const replyTo = (chat: ChatRow, member: MemberRow, body: Body): MessageRow['reply'] => {
    const answered = body.reply_to ? db.get('messages', check.id(body.reply_to, 'Ответ')) : undefined;
    if (answered?.chat_id !== chat.id || !isVisible(service, answered, member)) return undefined;
    const sender_name = db.get('users', answered.sender_id)?.name ?? chat.title;
    return { id: answered.id, sender_name, quote: check.text(body.quote, 'Цитата', 1000) || undefined };
  };

  routes.on('POST /api/chats/:id/messages', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const key = check.text(body.key, 'Ключ', 60) || undefined;
    const taken = key && db.one<MessageRow>`SELECT * FROM messages WHERE sender_id = ${me.id} AND key = ${key} AND chat_id = ${id}`;
    if (taken) return messageFor(service, taken, me.id);
    mayWrite(service, chat, member);
    if (body.price) refuse(400, 'Платные публикации здесь пока не работают');
    const kind = kindOf(service, body.type) ?? refuse(400, 'Такие сообщения здесь пока нельзя отправить');
    const type = body.type as MessageType;
    const draft: Draft = {
      chat_id: id,
      sender_id: me.id,
      type,
      media: kind.check(service, body.media ? check.fields(body.media, 'Вложение') : {}),
      text: wordsOf(body.text, type),
      reply: replyTo(chat, member, body),
      topic_id: body.topic_id ? check.id(body.topic_id, 'Тема') : undefined,
      saved_folder: chat.saved && body.saved_folder ? check.id(body.saved_folder, 'Папка') : undefined,
      effect: check.text(body.effect, 'Эффект', 30) || undefined,
      key,
    };
    events.tell('sending', { chat, member, draft, body });
    if (body.schedule_at) return schedule(service, draft, body.schedule_at);
    return messageFor(service, post(service, draft), me.id);
  });

  routes.on('PATCH /api/messages/:id', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    if (message.sender_id !== me.id) refuse(403, 'Изменить можно только своё сообщение');
    if (!canEdit(message)) refuse(400, 'Это сообщение нельзя изменить');
    mayWrite(service, chat, member ?? refuse(403, 'Вы больше не состоите в этом чате'));
    const text = wordsOf(body.text, message.type);
    if (text === message.text) return messageFor(service, message, me.id);
    const changed = db.change('messages', message, { text, edited_at: Date.now() });
    events.tell('worded', changed);
    tellChat(service, chat.id, 'message_edit', messageForEach(service, changed));
    return messageFor(service, changed, me.id);
  });

  routes.on('POST /api/messages/:id/forward', ({ me, id, body }): Message[] => {
    const { message, chat } = seenMessage(service, id, me);
    if (!canForward(message)) refuse(400, 'Это сообщение нельзя переслать');
    const targets = check.ids(body.chat_ids, 'Чаты', 20).map((one) => ownChat(service, one, me));
    for (const target of targets) mayWrite(service, target.chat, target.member);
    const { type, text, media } = message;
    const name = chat.type === 'channel' ? chat.title : (db.get('users', message.sender_id)?.name ?? chat.title);
    const forward_from = message.forward_from ?? { name };
    return targets.map((target) =>
      messageFor(service, post(service, { chat_id: target.chat.id, sender_id: me.id, type, text, media, forward_from }), me.id),
    );
  });

  routes.on('POST /api/messages/:id/react', ({ me, id, body }) => {
    const { message, chat, member } = seenMessage(service, id, me);
    mayMeet(service, chat, member ?? refuse(403, 'Реакции ставят участники чата'));
    const emoji = check.text(body.emoji, 'Реакция', 40, 1);
    if (message.type === 'system' || !/\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3/u.test(emoji))
      refuse(400, 'Такую реакцию поставить нельзя');

    const reactions = toggle(message.reactions, emoji, me.id);
    if (reactions.length > MAX_REACTIONS) refuse(400, 'У этого сообщения слишком много разных реакций');
    db.change('messages', message, { reactions });
    tellChat(service, chat.id, 'reactions', { chat_id: chat.id, id, reactions });
    const added = reactions.some((one) => one.emoji === emoji && one.users.includes(me.id));
    const writer = db.get('members', chat.id, message.sender_id);
    if (added && writer && writer.user_id !== me.id && !writer.muted && chat.type !== 'channel')
      realtime.send([writer.user_id], 'notify', { kind: 'reaction', user: faceOf(service, me), emoji, chat_id: chat.id });
    return { reactions };
  });

  routes.on('GET /api/messages/:id/readers', ({ me, id }) => {
    const { message, chat } = seenMessage(service, id, me);
    if (chat.type !== 'group' || message.sender_id !== me.id) refuse(403, 'Читателей видит автор сообщения в группе');
    const readers = db.all<UserRow>`
      SELECT users.* FROM members JOIN users ON users.id = user_id
      WHERE chat_id = ${chat.id} AND read >= ${id} AND user_id <> ${me.id}
      LIMIT 200`;
    return readers.map((reader) => faceOf(service, reader));
  });

  const chosen = (me: UserRow, body: Body) =>
    check
      .ids(body.ids, 'Сообщения', 1000)
      .filter((id) => db.get('messages', id))
      .map((id) => {
        const { message, chat, member } = seenMessage(service, id, me);
        return { message, chat, member: member ?? refuse(403, 'Удалять сообщения могут участники чата') };
      });

  routes.on('POST /api/messages/delete-check', ({ me, body }) => ({
    for_all: chosen(me, body).every(({ chat, member, message }) => mayErase(chat, member, message)),
  }));

  routes.on('POST /api/messages/delete', ({ me, body }) => {
    const forAll = check.flag(body.for_all, 'Удаление');
    const found = chosen(me, body);
    const allowed = forAll ? found.filter(({ chat, member, message }) => mayErase(chat, member, message)) : found;
    for (const { message, chat } of allowed) {
      const gone = { chat_id: chat.id, id: message.id };
      if (forAll) {
        db.delete('messages', message.id);
        tellChat(service, chat.id, 'message_delete', gone);
        if (chat.pinned_id === message.id) tellPinned(service, chat.id, null);
      } else {
        db.put('hidden', { message_id: message.id, user_id: me.id });
        realtime.send([me.id], 'message_delete', gone);
      }
    }
    // Without these messages the list shows another last one, and the unread count may be lower.
    for (const id of new Set(allowed.map((one) => one.chat.id))) {
      const news = (reader: number) => ({ id, ...newsOf(service, id, reader, db.get('members', id, reader)) });
      if (forAll) tellChat(service, id, 'chat', news);
      else realtime.send([me.id], 'chat', news);
    }
    const denied = found.length - allowed.length;
    return denied ? { denied } : {};
  });
}

export default { needs: ['chats', 'uploads'], steps, start, kinds, talks, notes, seed: seedTalks } satisfies Area;
