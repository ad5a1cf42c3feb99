import { createHash, randomBytes } from 'node:crypto';
import type { Database } from '../base/database';
import type { UserRow } from '../people/tables';
import type { SessionRow } from './tables';

export const secret = (bytes = 32): string => randomBytes(bytes).toString('base64url');
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('base64url');

/** The session that a token belongs to, and whose it is. */
export function findSession(db: Database, token: string | null | undefined): { session: SessionRow; me: UserRow } | undefined {
  const session = token ? db.get('sessions', hashToken(token)) : undefined;
  const me = session && db.get('users', session.user_id);
  return me && { session, me };
}

/** Signs a device in and gives its token, which is nowhere kept. */
export function openSession(db: Database, userId: number, device: string): string {
  const token = secret();
  db.add('sessions', { id: hashToken(token), user_id: userId, device, created_at: Date.now() });
  return token;
}
