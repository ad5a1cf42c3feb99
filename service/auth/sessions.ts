import { createHash } from 'node:crypto';
import * as check from '../base/check';
import type { Database } from '../base/database';
import { isFull } from '../base/full';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import type { SessionRow } from './tables';

export const hashToken = (token: string): string => createHash('sha256').update(token).digest('base64url');

/** The session of a token, and its user. */
export function findSession(db: Database, token: string | null | undefined): { session: SessionRow; me: UserRow } | undefined {
  const session = token ? db.get('sessions', hashToken(token)) : undefined;
  const me = session && db.get('users', session.user_id);
  return me && { session, me };
}

/** Whether an account is banned. Bots are banned with their owner. */
export const isBanned = (db: Database, userId?: number): boolean =>
  !!(db.get('account_bans', userId) ?? db.get('account_bans', db.get('users', userId)?.owner_id));

/** Refuses banned accounts, with the reason. */
export function needUnbanned(db: Database, userId?: number): void {
  if (!isBanned(db, userId)) return;
  if (db.get('users', userId)?.is_bot) refuse(403, 'Этот бот заблокирован');
  const reason = db.get('account_bans', userId)?.reason;
  refuse(403, `Аккаунт заблокирован${reason && `: ${reason}`}`);
}

/** The name that a device gives itself, as others may be asked about it. Too short for a message that could deceive them. */
export const deviceOf = (name: unknown): string =>
  check
    .text(name, 'Устройство', 1000)
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
    .slice(0, 60);

/** Signs a device in and returns its token, of which only a hash is stored. Every way to sign in ends here, so bans always hold. */
export function openSession(db: Database, userId: number, device: string): string {
  needUnbanned(db, userId);
  const token = secret();
  db.add('sessions', { id: hashToken(token), user_id: userId, device, created_at: Date.now() });
  return token;
}

/** The last use of a device is stored at most once in so many ms. */
const NOTED_EVERY = 60_000;

/** Stores when and from which address a device was last used. */
export function noteUse(db: Database, session: SessionRow, ip: string): void {
  const now = Date.now();
  if (session.ip === ip && now - (session.last_active ?? 0) <= NOTED_EVERY) return;
  const write = () => {
    db.change('sessions', session, { ip, last_active: now });
    if (ip) db.put('addresses', { user_id: session.user_id, ip, seen_at: now });
  };
  try {
    db.transaction(write, { light: true });
  } catch (error) {
    // Reading goes on while the disk is full.
    if (!isFull(error)) throw error;
  }
}

export function endSession({ db, realtime }: Service, session: SessionRow): void {
  db.delete('sessions', session.id);
  realtime.end(session);
}

/** How many signed-out devices are remembered for each account. */
const KNOWN = 10;

/** Signs a device out at its user's wish, and remembers it as theirs: see `Tries`. */
export function leaveSession(service: Service, session: SessionRow): void {
  const { db } = service;
  const { id, user_id } = session;
  endSession(service, session);
  db.add('left_sessions', { id, user_id, left_at: Date.now() });
  db.run`
    DELETE FROM left_sessions WHERE user_id = ${user_id} AND id NOT IN (
      SELECT id FROM left_sessions WHERE user_id = ${user_id} ORDER BY left_at DESC LIMIT ${KNOWN})`;
}

/** Signs out all devices, or all but one, and returns how many. Sign-ins that wait for the second step end, too. */
export function endSessions(service: Service, userId: number, but?: SessionRow): number {
  service.db.run`DELETE FROM tickets WHERE user_id = ${userId} AND kind = '2fa'`;
  const sessions = service.db.all<SessionRow>`SELECT * FROM sessions WHERE user_id = ${userId} AND id IS NOT ${but?.id}`;
  for (const session of sessions) endSession(service, session);
  service.db.run`DELETE FROM left_sessions WHERE user_id = ${userId}`;
  return sessions.length;
}
