import { LINE_KEPT } from '#common/limits';
import type { Service } from '../../base/service';
import { endRoom, leaveRoom, roomsOf, rowOf, seatKey } from '../rooms';

declare module '../../base/timers' {
  interface Due {
    'place in call lost': { chat_id: number; user_id: number };
    'call empty': { chat_id: number };
  }
}

/** Keeps the places of participants who are offline for a moment, also during a restart. */
export function lines(service: Service): void {
  const { db, events, timers } = service;
  const rooms = roomsOf(service);

  events.on('disconnected', (link) => {
    for (const room of rooms.values()) {
      const participant = room.people.get(link.session.user_id);
      if (participant?.link !== link) continue;
      participant.link = undefined;
      const user_id = participant.user.id;
      // A device that was signed out won't come back.
      if (!db.get('sessions', link.session.id)) leaveRoom(service, room, user_id);
      else timers.set('place in call lost', Date.now() + LINE_KEPT, { chat_id: room.id, user_id }, seatKey(room, user_id));
    }
  });
  timers.on('place in call lost', ({ chat_id, user_id }) => {
    const room = rooms.get(chat_id);
    if (room && !room.people.get(user_id)?.link) leaveRoom(service, room, user_id);
  });

  // After a restart, the clients join their calls again.
  for (const { chat_id } of db.all<{ chat_id: number }>`SELECT chat_id FROM group_calls`) {
    rooms.set(chat_id, { id: chat_id, people: new Map() });
    timers.set('call empty', Date.now() + LINE_KEPT, { chat_id }, chat_id);
  }
  timers.on('call empty', ({ chat_id }) => {
    const room = rooms.get(chat_id);
    if (!room) return;
    const { mode, host } = rowOf(service, room);
    if (!room.people.size || (mode === 'stream' && !room.people.has(host))) endRoom(service, room);
  });
}
