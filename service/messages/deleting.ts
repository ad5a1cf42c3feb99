import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { mayErase, seenMessage } from '../chats/access';
import { tellChat } from '../chats/members';
import { tellPinned } from '../chats/pinned';
import { newsOf } from '../chats/records';
import type { UserRow } from '../people/tables';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has deleted a message: for everybody, or for themselves alone. */
    deleted: { message: MessageRow; reader?: number };
  }
}

/** People take messages away, for themselves or for everybody. */
export function deleting(service: Service): void {
  const { db, events, realtime, routes } = service;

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
      events.tell('deleted', { message, reader: forAll ? undefined : me.id });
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
