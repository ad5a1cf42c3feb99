/*
 * Makes somebody a member of a chat and hands back the chat as they now see it. `joinChat` finds
 * the chat through `seenChat` and gives it to `enter`, which stores the membership, tells the
 * event, writes a note in groups and sends the new count.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat } from '#common/types';
import type { Service } from '../base/service';
import { seenChat } from '../chats/access';
import { join } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { note, verb } from '../messages/posting';
import type { UserRow } from '../people/tables';
import { chatFor, tellCount } from './records';

/** Adds somebody to a chat at their own wish. The caller has checked that they may. */
export function enter(service: Service, chat: ChatRow, user: UserRow): Chat {
  const { id, type } = chat;
  // Somebody who is a member already causes no event, note or count, and only gets a fresh record.
  if (!service.db.get('members', id, user.id)) {
    service.events.tell('joined', { chat, member: join(service, id, user.id) });
    if (type === 'group') note(service, id, `${user.name} ${verb(user, 'вступил')} ${kindName(chat).into}`);
    tellCount(service, chat);
  }
  const record = chatFor(service, chat, user.id);
  service.realtime.send([user.id], 'chat', record);
  return record;
}

/** Joins a public chat. */
export const joinChat = (service: Service, id: number, me: UserRow): Chat => enter(service, seenChat(service, id, me).chat, me);
