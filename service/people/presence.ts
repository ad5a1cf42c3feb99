import type { Service } from '../base/service';
import { allows } from './privacy';
import { userFor } from './records';
import type { UserRow } from './tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has changed their profile or privacy: areas send it to everybody who may have it on the screen. */
    'person changed': UserRow;
  }
}

/** In chats with more members, presence isn't sent: there would be too many frames. */
const FEW = 200;

/** Whoever is sent somebody's presence: friends, and members of the same small chats. Members of a channel don't see each other. */
const acquaintances = ({ db, realtime }: Service, userId: number): number[] =>
  db.values<number>`
    SELECT user_id FROM friends WHERE accepted AND asked_by = ${userId}
    UNION SELECT asked_by FROM friends WHERE accepted AND user_id = ${userId}
    UNION SELECT theirs.user_id FROM members AS own
      JOIN chats ON chats.id = own.chat_id AND chats.type <> 'channel'
      JOIN members AS theirs ON theirs.chat_id = own.chat_id
      WHERE own.user_id = ${userId} AND (pair IS NOT NULL OR (SELECT count(*) FROM (SELECT 1 FROM members WHERE chat_id = own.chat_id LIMIT ${FEW + 1})) <= ${FEW})`.filter(
    (other) => other !== userId && realtime.online(other),
  );

/** Stores and announces when somebody comes online or leaves. */
export function presence(service: Service): void {
  const { db, events, realtime } = service;
  events.on('presence', ({ user_id, online, at }) => {
    db.run`UPDATE users SET last_seen = ${at} WHERE id = ${user_id}`;
    const user = db.get('users', user_id);
    if (!user) return;
    const allowed = acquaintances(service, user_id).filter((other) => allows(service, user, other, 'last_seen'));
    realtime.send(allowed, 'presence', { user_id, online, last_seen: at });
  });
}

/** Sends somebody's presence to these readers, as far as each may see it. A client with that person's page open loads it again. */
export const tellPresence = (service: Service, user: UserRow, readers: readonly number[]): void =>
  service.realtime.send(readers, 'presence', (reader) => {
    const { online = false, last_seen } = userFor(service, user, reader);
    return { user_id: user.id, online, last_seen };
  });

/** Sends a changed profile or privacy to others. */
export function tellOthers(service: Service, user: UserRow): void {
  tellPresence(service, user, acquaintances(service, user.id));
  service.events.tell('person changed', user);
}
