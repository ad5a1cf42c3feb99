/*
 * Passes a short-lived sign of activity from one member of a chat to the others over the realtime
 * connection; nothing is stored here. Membership and the right to write in the given topic are
 * checked before the recipients are worked out.
 */
import type { TypingKind } from '#common/types';
import * as check from '../base/check';
import type { Person } from '../base/guests';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { mayMeet, ownChat } from './access';
import { listeners, seeing } from './members';
import { need, topicOf } from './rights';

const DOINGS: TypingKind[] = ['text', 'voice', 'video', 'upload'];

/** Sends "typing" or "recording" to the others in a chat. */
export function tellDoing(service: Service, me: Person, body: Body): void {
  const { chat, member } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
  mayMeet(service, chat, member);
  // A missing `topic_id` and 0 both become undefined.
  const topic = topicOf(chat, { topic_id: body.topic_id ? check.id(body.topic_id, 'Тема') : undefined });
  need(service, chat, member, 'send_messages', undefined, topic);
  const kind = check.oneOf(body.kind ?? 'text', DOINGS, 'Занятие');
  // The sender's own id is taken out, so their other devices hear nothing.
  const others = seeing(service, chat.id, topic, listeners(service, chat.id)).filter((id) => id !== me.id);
  service.realtime.send(others, 'typing', { chat_id: chat.id, user_id: me.id, name: me.name, kind });
}
