/*
 * Lets a user into a chat that `seenChat` shows them, and sends the chat to all their connected
 * devices.
 */
import type { Chat } from '../../www/app/core/types';
import type { Service } from '../base/service';
import { note, verb } from '../messages/posting';
import type { UserRow } from '../people/tables';
import { seenChat } from './access';
import { join } from './members';
import { chatFor, tellCount } from './records';

/** Somebody comes into a public chat by themselves. */
export function joinChat(service: Service, id: number, me: UserRow): Chat {
  const { chat, member } = seenChat(service, id, me);
  // Somebody who is a member already gets the record again, but no second membership, event, note
  // or count.
  if (!member) {
    service.events.tell('joined', { chat, member: join(service, id, me.id) });
    if (chat.type === 'group') note(service, id, `${me.name} ${verb(me, 'вступил')} в группу`);
    tellCount(service, chat);
  }
  const record = chatFor(service, chat, me.id);
  service.realtime.send([me.id], 'chat', record);
  return record;
}
