import * as check from './check';
import { refuse } from './http';
import type { Service } from './service';

const NAME = /^[a-z][a-z0-9_]{3,31}$/i;

/** A public name that is free, as typed but for the at sign. People, groups and channels share them. */
export function freeName({ data }: Service, value: unknown, what: string): string {
  const name = check.text(value, what, 33, 1).replace(/^@/, '');
  if (!NAME.test(name)) refuse(400, `${what}: латинские буквы, цифры и _, от 4 до 32 символов, первой — буква`);
  if (data.named(name)) refuse(409, 'Это имя уже занято');
  return name;
}
