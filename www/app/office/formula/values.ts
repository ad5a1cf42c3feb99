import { fail } from './errors';

/** The value of a cell. An empty cell has the empty text. */
export type Scalar = number | string | boolean;

/** Longer texts don't fit into a cell of any spreadsheet program. */
export const MAX_TEXT = 32_767;

const NUMBER = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** The number that a value reads as: the empty text as 0, a boolean as 1 or 0; null for other texts. */
export function toNumber(value: Scalar): number | null {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value.trim() === '') return 0;
  const number = NUMBER.test(value) ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** The text form: numbers with a point, booleans as true and false. */
export const toText = (value: Scalar): string => (typeof value === 'string' ? value : String(value));

/** Joins texts. Without a bound, a few formulas that double each other's text would fill the memory. */
export function join(texts: readonly string[], between = ''): string {
  let length = 0;
  for (const text of texts) length += text.length + between.length;
  return length > MAX_TEXT ? fail('value') : texts.join(between);
}

export function truthy(value: Scalar): boolean {
  if (typeof value !== 'string') return value !== false && value !== 0;
  return value !== '' && value !== '0' && value.toLowerCase() !== 'false';
}

/** Rounds to 10 decimal places, so that 0.1 + 0.2 is 0.3. */
export function tidy(value: number): number {
  // Nobody knows a −0.
  if (Number.isInteger(value) || !Number.isFinite(value)) return value + 0;
  // Above this bound the product would have more digits than a number holds.
  const rounded = Math.abs(value) < 2 ** 19 ? Math.round(value * 1e10) / 1e10 : Number(value.toFixed(10));
  return rounded + 0;
}

/** The number without what arithmetic has added beyond the 15 digits that are sure: 4.1 * 100 is 410 and not 409.99999999999994. */
export const sure = (value: number): number => (Number.isInteger(value) ? value : Number(value.toPrecision(15)));

/** Rounds to a number of decimal places, halves away from zero. Works on the decimal digits: 1.005 has no exact binary form and would become 1. */
export function round(value: number, places: number): number {
  const digits = Math.trunc(places);
  if (!Number.isFinite(value) || (digits >= 0 && Number.isInteger(value))) return value;
  const rounded = shift(Math.sign(value) * Math.round(shift(sure(Math.abs(value)), digits)), -digits);
  return Number.isFinite(rounded) ? rounded + 0 : value;
}

/** Moves the decimal point by some places to the right. */
function shift(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e');
  return Number(`${digits}e${Number(exponent) + places}`);
}
