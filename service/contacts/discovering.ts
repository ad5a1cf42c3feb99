import { createHash } from 'node:crypto';
import { normEmail } from '#common/account/contactkeys';
import { MOST_OF } from '#common/limits';
import type { DiscoverAnswer } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { allows } from '../people/privacy';
import { userFor } from '../people/records';
import type { UserRow } from '../people/tables';

/** Finds people by the hashes of a phone book. */

/** Hashes that one person can look up in a day. Nobody has a larger phone book: more would be guessing numbers. */
const A_DAY = 50_000;

const hashOf = (text: string): string => createHash('sha256').update(text).digest('hex');

/** Makes new hashes for everybody whose phone number or email address has changed. */
function trace({ db }: Service): void {
  for (const id of db.values<number>`SELECT user_id FROM untraced`) {
    db.run`DELETE FROM traces WHERE user_id = ${id}`;
    const keys = [db.get('phones', id)?.phone, normEmail(db.get('users', id)?.email)];
    for (const key of keys) if (key) db.put('traces', { hash: hashOf(key), user_id: id });
  }
  db.run`DELETE FROM untraced`;
}

export function discovering(service: Service): void {
  const { db, routes } = service;
  const asked = new Map<number, { day: string; count: number }>();

  const count = (me: UserRow, hashes: number) => {
    const day = new Date().toDateString();
    const before = asked.get(me.id);
    const sum = hashes + (before?.day === day ? before.count : 0);
    if (sum > A_DAY) refuse(429, 'На сегодня проверок достаточно. Попробуйте завтра');
    asked.set(me.id, { day, count: sum });
  };

  routes.on('POST /api/contacts/discover', ({ me, body }): DiscoverAnswer => {
    const hashes = check.list(body.hashes, 'Контакты', MOST_OF.contactsAsked).map((hash) => check.text(hash, 'Контакт', 64, 64));
    count(me, hashes.length);
    trace(service);
    const found: DiscoverAnswer['found'] = [];
    for (const hash of hashes) {
      const user = db.get('users', db.get('traces', hash)?.user_id);
      if (!user || user.id === me.id || !allows(service, user, me.id, 'discover')) continue;
      found.push({ user: userFor(service, user, me.id), hash, contact: !!db.get('contacts', me.id, user.id) });
    }
    return { found };
  });
}
