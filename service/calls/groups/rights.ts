/*
 * Brings people in running calls in line with what their chat now allows. Somebody who leaves the
 * chat is put out of its call. After a change of rights, `renew` computes each participant's
 * rights again, cuts their media down to them and tells their device what it lost.
 */
import type { Service } from '../../base/service';
import { leads, placeNow, rightsIn } from '../places';
import { type Participant, putOut, type Room, roomsOf, rowOf, tellState } from '../rooms';
import { letIn } from './joining';
import { mediaOf, show } from './media';

/** Applies changed rights to people who are in a call already. */
export function rights(service: Service): void {
  const { db, events } = service;
  events.on('left', ({ member }) => putOut(service, member.chat_id, member.user_id));
  events.on('rights changed', ({ chat_id }) => {
    // A negative room id is a negated topic id: room -7 belongs to the chat of topic 7. The rooms
    // are copied first, since renewing can put people out during the loop.
    for (const room of [...roomsOf(service).values()])
      if (room.id === chat_id || db.get('topics', -room.id)?.chat_id === chat_id)
        for (const one of room.people.values()) renew(service, room, one);
  });
}

function renew(service: Service, room: Room, one: Participant): void {
  const { events, realtime } = service;
  const { rights: before, link, user, viewer } = one;
  const place = placeNow(service, room.id, user);
  if (!place) return putOut(service, room.id, user.id, 'kicked');
  const { mode, host } = rowOf(service, room);
  if (mode === 'stream' && host === user.id && !place.mayStart(mode)) return putOut(service, room.id, user.id);
  one.rights = rightsIn(place, mode, viewer);
  const changed = JSON.stringify(one.rights) !== JSON.stringify(before);
  if (changed) events.tell('talk changes', { chat_id: room.id });
  // The stored media passes the same filter as a frame. Losing `can_speak` sets `muted`, and
  // regaining it doesn't unmute, because `muted` is kept.
  const media = mediaOf({ ...one.media }, one.rights);
  if (JSON.stringify(media) !== JSON.stringify(one.media)) show(service, room, one, media);
  const prio = leads(place, room.id);
  if (prio !== one.prio) {
    one.prio = prio;
    tellState(service, room);
  }
  // Offline participants get their rights when they are back.
  if (!link || !changed) return;
  if (before.can_video && !one.rights.can_video) realtime.pass([link], 'gcall:novideo', { chat_id: room.id });
  if (before.can_stream && !one.rights.can_stream) realtime.pass([link], 'gcall:noscreen', { chat_id: room.id });
  letIn(service, room, one);
}
