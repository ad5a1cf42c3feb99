import type { Service } from '../base/service';
import { roomsOf, rowOf } from '../calls/rooms';
import type { MemberRow } from '../chats/tables';
import { whyNoPlace } from './moving';

declare module '../base/timers' {
  interface Due {
    'silence in voice': { chat_id: number };
  }
}

const MINUTE = 60_000;

/** Moves people who have been silent for long to the server's AFK channel. */
export function afk(service: Service): void {
  const { db, events, timers } = service;
  const rooms = roomsOf(service);
  const look = (chat_id: number, wait: number) => timers.set('silence in voice', Date.now() + wait, { chat_id }, chat_id);

  events.on('talk begins', ({ chat_id }) => chat_id < 0 && look(chat_id, MINUTE));

  timers.on('silence in voice', ({ chat_id }) => {
    const room = rooms.get(chat_id);
    const chat = db.get('chats', db.get('topics', -chat_id)?.chat_id);
    if (!room || !chat) return;
    const now = Date.now();
    const people = [...room.people.values()];
    const shows = !!rowOf(service, room).watch || people.some(({ media }) => media.video);
    // While somebody shows a video or screen, all others count as active.
    for (const one of people) if (shows || one.speaking) one.heard = now;
    const patience = (chat.afk_timeout ?? 5) * MINUTE;
    const to = db.get('topics', chat.afk_channel);
    const wait = ({ heard }: (typeof people)[0]) => heard + patience - now;
    if (to && to.id !== -chat_id)
      for (const one of people) {
        const { id } = one.user;
        if (!one.link || wait(one) > 0 || whyNoPlace(service, chat, db.get('members', chat.id, id) as MemberRow, to)) continue;
        events.tell('voice order', { chat_id, user_id: id, order: { to: to.id } });
      }
    // At least every minute, since the settings may change.
    look(chat_id, Math.min(MINUTE, ...people.map(wait).filter((ms) => ms > 0)));
  });
}
