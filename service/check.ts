import { refuse } from './http';

/** Rules for what arrives in a request. Each gives the value in its type or refuses with words for the person who sent it. */

/** A text without surrounding blanks. A missing one counts as empty. */
export function text(value: unknown, what: string, max: number, min = 0): string {
  if (value != null && typeof value !== 'string') refuse(400, `${what}: нужен текст`);
  const found = ((value as string) ?? '').trim();
  if (found.length < min) refuse(400, min === 1 ? `${what}: заполните это поле` : `${what}: не короче ${min} символов`);
  if (found.length > max) refuse(400, `${what}: не длиннее ${max} символов`);
  return found;
}

export function id(value: unknown, what: string): number {
  if (!Number.isSafeInteger(value) || (value as number) < 0) refuse(400, `${what}: неверный номер`);
  return value as number;
}

export function ids(value: unknown, what: string, max: number): number[] {
  if (!Array.isArray(value)) refuse(400, `${what}: нужен список`);
  if (value.length > max) refuse(400, `${what}: не больше ${max}`);
  return [...new Set(value.map((one) => id(one, what)))];
}

export function flag(value: unknown, what: string): boolean {
  if (typeof value !== 'boolean') refuse(400, `${what}: нужно да или нет`);
  return value;
}

export function oneOf<T extends string>(value: unknown, choices: readonly T[], what: string): T {
  if (!choices.includes(value as T)) refuse(400, `${what}: такого варианта нет`);
  return value as T;
}

/** A number of a query, or the one that counts without it. */
export function number(value: string | null, otherwise: number, max = Number.MAX_SAFE_INTEGER): number {
  const found = value === null ? Number.NaN : Number(value);
  return Number.isSafeInteger(found) && found >= 0 ? Math.min(found, max) : otherwise;
}
