import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { mayPin, ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { topicOf } from '../chats/rights';
import { seenMessage } from './access';
import { note, verb } from './posting';
import { messageForEach } from './records';
import type { MessageRow } from './tables';
import { isVisible } from './visible';

/** Tells every member which message is pinned now, as far as they can see it. */
export function tellPinned(service: Service, id: number, message: MessageRow | null): void {
  const record = message && messageForEach(service, message);
  tellChat(service, id, 'chat', (reader) => {
    const seen = message && isVisible(service, message, service.db.get('members', id, reader));
    return { id, pinned_message: seen && record ? record(reader) : null };
  });
}

export function pinning(service: Service): void {
  const { db, routes } = service;

  routes.on('POST /api/chats/:id/pin', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const message = body.message_id === null ? null : seenMessage(service, check.id(body.message_id, 'Сообщение'), me).message;
    if (message && message.chat_id !== id) refuse(404, 'Сообщение не найдено');
    const before = db.get('messages', chat.pinned_id);
    for (const one of [message ?? before, before]) mayPin(service, chat, member, one && topicOf(chat, one));
    db.change('chats', chat, { pinned_id: message?.id ?? null });
    tellPinned(service, id, message);
    logOnServer(service, id, message ? 'pin' : 'unpin', me);
    if (message && chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'закрепил')} сообщение`);
  });
}
