import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

const derive = (password: string, salt: Buffer): Promise<Buffer> =>
  new Promise((resolve, reject) => scrypt(password, salt, 32, (error, key) => (error ? reject(error) : resolve(key))));

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString('base64')} ${(await derive(password, salt)).toString('base64')}`;
}

/** Takes as long for an account that doesn't exist, so that the time tells nothing. */
export async function isPassword(password: string, stored = ' '): Promise<boolean> {
  const [salt, key] = stored.split(' ').map((part) => Buffer.from(part, 'base64'));
  const found = await derive(password, salt);
  return key.length === found.length && timingSafeEqual(found, key);
}
