/*
 * Pins and unpins a chat's message and tells the members. The route checks the right, finds the
 * message, stores its id, and then sends the frame, the log entry and, in groups, a note.
 */
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { log } from '../community/audit';
import { note, verb } from '../messages/posting';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { isVisible } from '../messages/visible';
import { mayPin, ownChat, seenMessage } from './access';
import { tellChat } from './members';

/** Tells every member which message is pinned now, as far as they can see it. */
export function tellPinned(service: Service, id: number, message: MessageRow | null): void {
  // Prepared once for all; the function it returns makes the record for each reader.
  const record = message && messageForEach(service, message);
  tellChat(service, id, 'chat', (reader) => {
    // Readers who can't see the message get null, the same as when nothing is pinned.
    const seen = message && isVisible(service, message, service.db.get('members', id, reader));
    return { id, pinned_message: seen && record ? record(reader) : null };
  });
}

export function pinning(service: Service): void {
  const { db, routes } = service;

  routes.on('POST /api/chats/:id/pin', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    mayPin(service, chat, member);
    // Only an explicit null unpins. A missing `message_id` goes to the check of ids.
    const message = body.message_id === null ? null : seenMessage(service, check.id(body.message_id, 'Сообщение'), me).message;
    // The user may see this message in another chat, but it can't be pinned here.
    if (message && message.chat_id !== id) refuse(404, 'Сообщение не найдено');
    db.change('chats', chat, { pinned_id: message?.id ?? null });
    tellPinned(service, id, message);
    log(service, id, message ? 'pin' : 'unpin', me);
    if (message && chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'закрепил')} сообщение`);
  });
}
