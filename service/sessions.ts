/*
 * Makes session tokens and finds sessions by them. The device gets the token, while the data holds
 * its SHA-256 hash as the session's id, so a lookup hashes the token first.
 */
import { createHash, randomBytes } from 'node:crypto';
import type { Data, SessionRow } from './data';

/**
 * 32 bytes become 43 characters that need no escaping in a URL or header.
 */
export const secret = (bytes = 32): string => randomBytes(bytes).toString('base64url');
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('base64url');

export const findSession = (data: Data, token: string | null | undefined): SessionRow | undefined =>
  token ? data.sessions.get(hashToken(token)) : undefined;

/** Signs a device in and gives its token, which is nowhere kept. */
export function openSession(data: Data, userId: number, device: string): string {
  const token = secret();
  data.sessions.put({ id: hashToken(token), user_id: userId, device, created_at: Date.now() });
  return token;
}
