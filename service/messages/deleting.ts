import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { logOnServer } from '../chats/audit';
import { tellChat, tellReaders } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import type { UserRow } from '../people/tables';
import { mayErase, seenMessage } from './access';
import { numberNow } from './moving';
import { newsOf } from './news';
import { pinnedIn, tellPinned } from './pinned';
import type { MessageRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** A message was deleted: for everybody, or only for `reader`. */
    deleted: { message: MessageRow; reader?: number };
    /** Messages are about to be deleted for everybody. */
    'taken back': { chat: ChatRow; messages: MessageRow[] } & Why;
  }
}

/** Why messages are deleted. Without a reason, their time is over. */
interface Why {
  /** The member who deletes them. */
  by?: number;
  /** The staff deletes them for breaking the law or the rules. */
  unlawful?: boolean;
}

/** When more are deleted at once, clients load the chat again instead of removing single messages. */
const MANY = 200;

/** Deletes messages of a chat for everybody. */
export function erase(service: Service, chat: ChatRow, messages: MessageRow[], why: Why = {}): void {
  const { db, events } = service;
  const { id } = chat;
  events.tell('taken back', { chat, messages, ...why });
  const many = messages.length > MANY;
  const pinned = new Set(pinnedIn(service, chat).map((message) => message.id));
  if (many) tellChat(service, id, 'chat_reload', { chat_id: id });
  for (const message of messages) {
    db.delete('messages', message.id);
    if (!many) tellReaders(service, message, 'message_delete', { chat_id: id, id: message.id });
    events.tell('deleted', { message });
  }
  if (messages.some((message) => pinned.has(message.id))) tellPinned(service, id);
  // The chat list may now show another last message and fewer unread ones.
  tellChat(service, id, 'chat', (reader) => newsFor(service, chat, reader));
}

const newsFor = (service: Service, chat: ChatRow, reader: number) => ({
  id: chat.id,
  ...newsOf(service, chat, reader, service.db.get('members', chat.id, reader)),
});

/** Requests to delete messages, for oneself or for everybody. */
export function deleting(service: Service): void {
  const { db, events, realtime, routes } = service;

  const chosen = (me: UserRow, body: Body) =>
    check
      .ids(body.ids, 'Сообщения', 1000)
      .filter((id) => db.get('messages', numberNow(service, id)))
      .map((id) => {
        const { message, chat, member } = seenMessage(service, id, me);
        return { message, chat, member: member ?? refuse(403, 'Удалять сообщения могут участники чата') };
      });

  routes.on('POST /api/messages/delete-check', ({ me, body }) => ({
    for_all: chosen(me, body).every(({ chat, member, message }) => mayErase(service, chat, member, message)),
  }));

  routes.on('POST /api/messages/delete', ({ me, body }) => {
    const forAll = check.flag(body.for_all, 'Удаление');
    const found = chosen(me, body);
    const allowed = forAll ? found.filter(({ chat, member, message }) => mayErase(service, chat, member, message)) : found;
    const chats = new Map(allowed.map(({ chat }) => [chat.id, chat]));
    for (const [id, chat] of chats) {
      const messages = allowed.filter((one) => one.chat.id === id).map(({ message }) => message);
      if (forAll) {
        erase(service, chat, messages, { by: me.id });
        const others = messages.filter(({ sender_id }) => sender_id !== me.id);
        if (others.length)
          logOnServer(service, id, 'message_delete', me, { target_id: others[0].sender_id, details: { count: others.length } });
        continue;
      }
      for (const message of messages) {
        db.put('hidden', { message_id: message.id, user_id: me.id });
        realtime.send([me.id], 'message_delete', { chat_id: id, id: message.id });
        events.tell('deleted', { message, reader: me.id });
      }
      realtime.send([me.id], 'chat', newsFor(service, chat, me.id));
    }
    const denied = found.length - allowed.length;
    return denied ? { denied } : {};
  });
}
