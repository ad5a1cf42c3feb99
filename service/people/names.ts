import * as check from '../base/check';
import type { Database, Tables } from '../base/database';
import { refuse } from '../base/refusal';
import type { UserRow } from './tables';

const NAME = /^[a-z][a-z0-9_]{3,31}$/i;

/** A username without the at sign, as it is stored. */
export const bare = (name: string): string => name.replace(/^@/, '');

/** Finds a user by username, in any letter case. */
export const userByName = (db: Database, name: string): UserRow | undefined =>
  db.one<UserRow>`SELECT * FROM users WHERE username = ${bare(name)}`;

export const userByEmail = (db: Database, email: string): UserRow | undefined =>
  db.one<UserRow>`SELECT * FROM users WHERE email = ${email}`;

export const chatByName = (db: Database, name: string): Tables['chats'] | undefined =>
  db.one<Tables['chats']>`SELECT * FROM chats WHERE username = ${bare(name)}`;

/** The usernames of the service's own channel and chat. They are reserved, since the chats may be made later. */
export const OWN = { channel: 'vantiro', common: 'vantiro_chat' } as const;

/** Checks that a username is valid and free. People, groups and channels share them. */
export function freeName(db: Database, value: unknown, what: string): string {
  const name = bare(check.text(value, what, 33, 1));
  if (!NAME.test(name)) refuse(400, `${what}: латинские буквы, цифры и _, от 4 до 32 символов, первой — буква`, { field: 'username' });
  const isOurs = Object.values<string>(OWN).includes(name.toLowerCase());
  if (isOurs || userByName(db, name) || chatByName(db, name)) refuse(409, 'Это имя уже занято', { field: 'username' });
  return name;
}
