import type { Chat } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { mayPin, ownChat } from '../chats/access';
import { logOnServer } from '../chats/audit';
import { tellChat } from '../chats/members';
import { ChatRights, topicOf } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { seenMessage } from './access';
import { note, verb } from './posting';
import { messageForEach } from './records';
import type { MessageRow } from './tables';
import { isVisible } from './visible';

/** The pinned messages of a chat: one, or one in each topic. */
export function pinnedIn({ db }: Service, { id, forum, pinned_id }: ChatRow): MessageRow[] {
  const inTopics = forum ? db.values<number>`SELECT pinned_id FROM topics WHERE chat_id = ${id} AND pinned_id IS NOT NULL` : [];
  return [pinned_id, ...inTopics].flatMap((pinned) => db.get('messages', pinned) ?? []);
}

/** The pinned messages for each of many readers, as far as they can see them. */
export function pinsForEach(service: Service, chat: ChatRow): (reader: number) => Pick<Chat, 'pinned_message' | 'topic_pins'> {
  const pins = pinnedIn(service, chat).map((message) => ({ message, record: messageForEach(service, message) }));
  const rights = new ChatRights(service, chat);
  return (reader) => {
    const member = pins.length ? service.db.get('members', chat.id, reader) : undefined;
    const seen = pins.filter(({ message }) => isVisible(service, message, member, rights)).map(({ record }) => record(reader));
    const pinned_message = seen.find(({ id }) => id === chat.pinned_id) ?? null;
    return { pinned_message, topic_pins: chat.forum ? seen.filter((message) => message !== pinned_message) : undefined };
  };
}

/** Sends the pinned messages to all members. */
export function tellPinned(service: Service, id: number): void {
  const pins = pinsForEach(service, service.db.get('chats', id) as ChatRow);
  tellChat(service, id, 'chat', (reader) => ({ id, ...pins(reader) }));
}

export function pinning(service: Service): void {
  const { db, routes } = service;

  routes.on('POST /api/chats/:id/pin', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const message = body.message_id === null ? null : seenMessage(service, check.id(body.message_id, 'Сообщение'), me).message;
    if (message && message.chat_id !== id) refuse(404, 'Сообщение не найдено');
    const topic_id = message ? message.topic_id : body.topic_id ? check.id(body.topic_id, 'Тема') : undefined;
    mayPin(service, chat, member, topicOf(chat, { topic_id }));
    const pinned = { pinned_id: message?.id ?? null };
    if (chat.forum && topic_id) {
      const topic = db.get('topics', topic_id);
      if (topic?.chat_id !== id) refuse(404, 'Тема не найдена');
      db.change('topics', topic, pinned);
    } else db.change('chats', chat, pinned);
    tellPinned(service, id);
    logOnServer(service, id, message ? 'pin' : 'unpin', me);
    if (message && chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'закрепил')} сообщение`);
  });
}
