import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { Turns } from '../base/turns';

const SIZE = 32;

/** Hashing runs on Node's few threads for files. Two at a time leave some free for everybody else. */
const hashing = new Turns<'all'>(2, 300);

const derive = (password: string, salt: Buffer): Promise<Buffer> =>
  hashing.run(
    'all',
    () => new Promise((resolve, reject) => scrypt(password, salt, SIZE, (error, key) => (error ? reject(error) : resolve(key)))),
  );

const join = (salt: Buffer, key: Buffer): string => `${salt.toString('base64')} ${key.toString('base64')}`;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return join(salt, await derive(password, salt));
}

/** Blocks the service: only for the first start. */
export function hashPasswordNow(password: string): string {
  const salt = randomBytes(16);
  return join(salt, scryptSync(password, salt, SIZE));
}

/** Takes as long for an account that doesn't exist: otherwise the time would reveal which ones do. */
export async function isPassword(password: string, stored = ' '): Promise<boolean> {
  const [salt, key] = stored.split(' ').map((part) => Buffer.from(part, 'base64'));
  const found = await derive(password, salt);
  return key.length === found.length && timingSafeEqual(found, key);
}
