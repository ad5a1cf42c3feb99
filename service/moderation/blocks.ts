import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { pairOf, secretPairOf } from '../chats/tables';
import { endFriendship } from '../friends/asking';
import { tellPresence } from '../people/presence';
import { takesMessages } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

declare module '../base/service' {
  interface Happenings {
    /** Somebody has blocked another person. `chats` are those that only the two share. */
    blocked: { by: UserRow; other: UserRow; chats: number[] };
  }
}

/** Requests to block people. What a block prevents is checked at each place, with `isBlocked`. */
export function blocks(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on('GET /api/blocks', ({ me }) => {
    const blocked = db.all<UserRow>`
      SELECT users.* FROM blocks JOIN users ON users.id = user_id WHERE blocked_by = ${me.id} ORDER BY name, users.id`;
    return blocked.map((user) => userFor(service, user, me.id));
  });

  /** Blocks or unblocks somebody. Both clients learn whether they can still write. */
  const block = (me: UserRow, id: number, blocked: boolean) => {
    const other = db.get('users', id);
    if (!other || other.id === me.id) refuse(404, 'Пользователь не найден');
    if (blocked) {
      db.put('blocks', { blocked_by: me.id, user_id: id });
      endFriendship(service, me, other);
    } else db.delete('blocks', me.id, id);
    const shared = db.values<number>`SELECT id FROM chats WHERE pair IN (${pairOf(me.id, id)}, ${secretPairOf(me.id, id)})`;
    for (const chat of shared) {
      realtime.send([me.id], 'chat', { id: chat, i_blocked: blocked });
      const write_restricted = !takesMessages(service, me, id, chat);
      realtime.send([id], 'chat', { id: chat, write_restricted, peer: userFor(service, me, id) });
    }
    if (blocked) events.tell('blocked', { by: me, other, chats: shared });
    tellPresence(service, me, [id]);
  };
  routes.on('POST /api/blocks/:id', ({ me, id }) => block(me, id, true));
  routes.on('DELETE /api/blocks/:id', ({ me, id }) => block(me, id, false));
}
