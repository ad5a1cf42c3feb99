/*
 * Wires group calls into the service: starts the modules that handle them, ends a call when its
 * chat or topic goes, and adds call details to the records of chats other than pairs.
 */
import type { Service } from '../../base/service';
import { ChatRights, everyoneIn } from '../../chats/rights';
import { callIn, endRoom, roomsOf } from '../rooms';
import { joining } from './joining';
import { lines } from './lines';
import { media } from './media';
import { orders } from './orders';
import { rights } from './rights';

/** Group calls, voice rooms and streams. */
export function groups(service: Service): void {
  const { events } = service;
  joining(service);
  media(service);
  rights(service);
  orders(service);
  lines(service);

  const end = (placeId: number) => {
    const room = roomsOf(service).get(placeId);
    if (room) endRoom(service, room);
  };
  events.on('chat gone', ({ id }) => end(id));
  // Rooms of topics share one map with those of chats, under negated ids: topic 7 is looked up as
  // -7.
  events.on('topic gone', ({ topic }) => end(-topic.id));
  events.on('chat record', ({ record, chat, member, reader }) => {
    if (chat.pair) return;
    // A member for whom `mustAccept` holds gets null even while a call is going on.
    record.active_call = new ChatRights(service, chat).mustAccept(member) ? null : callIn(service, chat.id, reader);
    record.voice_sounds ??= true;
    // Clients read from `perms` whether members may begin calls.
    if (chat.type === 'group') record.perms ??= everyoneIn(chat);
  });
}
