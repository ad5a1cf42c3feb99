import { refuse } from './refusal';
import type { Body } from './routes';

/** Checks for the fields of a request. Each returns the typed value, or refuses with a text for the sender. */

/** Characters that show nothing: a name made only of these couldn't be seen or tapped. */
const SHAPELESS = /^[\p{Cc}\p{Cf}\p{Z}\p{M}\u115F\u1160\u2800\u3164\uFFA0]*$/u;

/** A trimmed text. A missing one counts as empty; where `min` is given, so does one of invisible characters. */
export function text(value: unknown, what: string, max: number, min = 0): string {
  if (value != null && typeof value !== 'string') refuse(400, `${what}: нужен текст`);
  const found = ((value as string) ?? '').trim();
  if (found.length < min || (min && SHAPELESS.test(found)))
    refuse(400, min === 1 ? `${what}: заполните это поле` : `${what}: не короче ${min} символов`);
  if (found.length > max) refuse(400, `${what}: не длиннее ${max} символов`);
  return found;
}

/** Emoji with their joiners, skin tones and flags. */
const EMOJI =
  /^(?:\p{Extended_Pictographic}|\p{Regional_Indicator}|\p{Emoji_Modifier}|[\d#*]\ufe0f?\u20e3|[\u200d\ufe0f]|[\u{e0020}-\u{e007f}])+$/u;

/** A text of emoji only. */
export function emoji(value: unknown, what: string, max = 40): string {
  const found = text(value, what, max, 1);
  return EMOJI.test(found) ? found : refuse(400, `${what}: нужен смайлик`);
}

/** A password is never trimmed. */
export function password(value: unknown): string {
  if (typeof value !== 'string' || value.length > 1000) refuse(400, 'Введите пароль');
  return value;
}

export function id(value: unknown, what: string): number {
  if (!Number.isSafeInteger(value) || (value as number) < 0) refuse(400, `${what}: неверный номер`);
  return value as number;
}

export function list(value: unknown, what: string, max: number): unknown[] {
  if (!Array.isArray(value)) refuse(400, `${what}: нужен список`);
  if (value.length > max) refuse(400, `${what}: не больше ${max}`);
  return value;
}

export const ids = (value: unknown, what: string, max: number): number[] => [
  ...new Set(list(value, what, max).map((one) => id(one, what))),
];

/** An object whose fields are still to be checked. */
export function fields(value: unknown, what: string): Body {
  if (!value || typeof value !== 'object') refuse(400, `${what}: неверные данные`);
  return value as Body;
}

export function flag(value: unknown, what: string): boolean {
  if (typeof value !== 'boolean') refuse(400, `${what}: нужно да или нет`);
  return value;
}

/** The new state of a switch. A request without a value toggles it. */
export const turned = (value: unknown, was: boolean): boolean => (value === undefined ? !was : flag(value, 'Отметка'));

/**
 * Which choices to turn `on` and `off`. Older clients name a single one in the field `name`, which toggles it; `has` tells its
 * state.
 */
export function choices<T>(body: Body, name: string, max: number, each: (value: unknown) => T, has: (one: T) => boolean): Choices<T> {
  if (body[name] === undefined)
    return { on: list(body.on ?? [], 'Выбор', max).map(each), off: list(body.off ?? [], 'Выбор', max).map(each) };
  const one = each(body[name]);
  return has(one) ? { on: [], off: [one] } : { on: [one], off: [] };
}

interface Choices<T> {
  on: T[];
  off: T[];
}

export function oneOf<T extends string>(value: unknown, choices: readonly T[], what: string): T {
  if (!choices.includes(value as T)) refuse(400, `${what}: такого варианта нет`);
  return value as T;
}

/** A number from the query, or `otherwise`. */
export function number(value: string | null, otherwise: number, max = Number.MAX_SAFE_INTEGER): number {
  const found = value === null ? Number.NaN : Number(value);
  return Number.isSafeInteger(found) && found >= 0 ? Math.min(found, max) : otherwise;
}
