import { endSessions } from '../auth/sessions';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { logForStaff } from '../duty/log';
import { needAbove } from '../duty/roles';
import { tellOthers } from '../people/presence';
import type { UserRow } from '../people/tables';

declare module '../base/service' {
  interface Happenings {
    /** An account was banned, or freed again. */
    banned: UserRow;
  }
}

/** Marks banned accounts in their record, so that nobody waits for an answer. */
export function markBanned({ db, events }: Service): void {
  events.on('user record', ({ record, user }) => {
    if (db.get('account_bans', user.id)) record.banned = true;
  });
}

/** Bans an account and signs it out everywhere. `by` is undefined for automatic bans. `openSession` keeps banned accounts out. */
export function ban(service: Service, by: UserRow | undefined, user: UserRow, reason: string, by_address?: boolean): void {
  const { db, events } = service;
  if (user.gone || (user.is_bot && !user.owner_id)) refuse(400, 'Заблокировать можно человека или его бота');
  if (by) needAbove(by, db.get('users', user.owner_id) ?? user);
  db.put('account_bans', { user_id: user.id, reason, by_id: by?.id ?? 0, created_at: Date.now(), by_address });
  // Their devices learn the reason when they try to go on.
  db.run`INSERT INTO banned_sessions SELECT id, user_id FROM sessions WHERE user_id = ${user.id}`;
  endSessions(service, user.id);
  events.tell('banned', user);
  tellOthers(service, user);
  logForStaff(db, by ? 'ban' : 'autoban', { by, target_id: user.id, details: [reason] });
}

/** Ends a ban. */
export function unban(service: Service, by: UserRow, user: UserRow): void {
  const { db, events } = service;
  if (!db.delete('account_bans', user.id)) return;
  events.tell('banned', user);
  tellOthers(service, user);
  logForStaff(db, 'unban', { by, target_id: user.id });
}
