import { randomInt } from 'node:crypto';
import type { Seed } from '../base/seed';
import { hashPasswordNow } from './passwords';

/** The accounts whose passwords the first start prints. Viktor's has no email address, like the oldest ones. */
const MAIN = ['anya', 'ilya', 'viktor'];
const WITHOUT_MAIL = 'viktor';

/** A random password that is easy to type. */
function password(): string {
  const signs = 'abcdefghjkmnpqrstuvwxyz23456789';
  return Array.from({ length: 14 }, (_, at) => (at % 5 === 4 ? '-' : signs[randomInt(signs.length)])).join('');
}

/** Gives an account a password and prints it. */
export function grantAccess(seed: Seed, username: string): void {
  const { db, print } = seed.service;
  const given = password();
  db.change('users', seed.user(username), {
    email: username === WITHOUT_MAIL ? null : `${username}@example.org`,
    password: hashPasswordNow(given),
  });
  db.afterwards(() => print(`Sign in as ${username} with the password ${given}`));
}

export function seedAccess(seed: Seed): void {
  for (const username of MAIN) grantAccess(seed, username);
}
