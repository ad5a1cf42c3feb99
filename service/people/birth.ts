/*
 * Turns a birth date from input into a checked string, or into null when it is empty.
 */
import * as check from '../base/check';
import { refuse } from '../base/refusal';

/** "YYYY-MM-DD" of a real day in the past. */
export function birthDate(value: unknown): string | null {
  const text = check.text(value, 'Дата рождения', 10);
  if (!text) return null;
  const day = new Date(`${text}T00:00:00Z`);
  // NaN is tested first, since toISOString throws on an invalid date.
  const real = /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(+day) && day.toISOString().startsWith(text);
  return real && text > '1900' && +day < Date.now() ? text : refuse(400, 'Проверьте дату рождения');
}
