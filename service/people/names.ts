import * as check from '../base/check';
import type { Database, Tables } from '../base/database';
import { refuse } from '../base/refusal';
import type { UserRow } from './tables';

const NAME = /^[a-z][a-z0-9_]{3,31}$/i;

/** As it is kept: without the at sign. */
export const bare = (name: string): string => name.replace(/^@/, '');

/** Finds somebody by their public name, in any letter case. */
export const userByName = (db: Database, name: string): UserRow | undefined =>
  db.one<UserRow>`SELECT * FROM users WHERE username = ${bare(name)}`;

export const userByEmail = (db: Database, email: string): UserRow | undefined =>
  db.one<UserRow>`SELECT * FROM users WHERE email = ${email}`;

export const chatByName = (db: Database, name: string): Tables['chats'] | undefined =>
  db.one<Tables['chats']>`SELECT * FROM chats WHERE username = ${bare(name)}`;

/** The service's own channel, and the common chat. Either may begin later than somebody looks for a good name. */
export const OWN = { channel: 'vantiro', common: 'vantiro_chat' } as const;

/** A public name that is free, as typed but for the at sign. People, groups and channels share them. */
export function freeName(db: Database, value: unknown, what: string): string {
  const name = bare(check.text(value, what, 33, 1));
  if (!NAME.test(name)) refuse(400, `${what}: латинские буквы, цифры и _, от 4 до 32 символов, первой — буква`, { field: 'username' });
  const isOurs = Object.values<string>(OWN).includes(name.toLowerCase());
  if (isOurs || userByName(db, name) || chatByName(db, name)) refuse(409, 'Это имя уже занято', { field: 'username' });
  return name;
}
