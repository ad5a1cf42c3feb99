import { fail } from './errors';

/** The value of a cell. For an empty cell, the empty text. */
export type Scalar = number | string | boolean;

/** The longest text that other spreadsheet programs allow in a cell. */
export const MAX_TEXT = 32_767;

const NUMBER = /^\s*[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?\s*$/i;

/** The number of a value: 0 for the empty text, 1 or 0 for a boolean, null for other texts. */
export function toNumber(value: Scalar): number | null {
  if (typeof value === 'number') return value;
  if (typeof value === 'boolean') return value ? 1 : 0;
  if (value.trim() === '') return 0;
  const number = NUMBER.test(value) ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : null;
}

/** The value as text: numbers with a point, booleans as true and false. */
export const toText = (value: Scalar): string => (typeof value === 'string' ? value : String(value));

/** Joins texts. Without a limit, a few formulas that double each other's text would fill the memory. */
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
  // Turns −0 into 0.
  if (Number.isInteger(value) || !Number.isFinite(value)) return value + 0;
  // Above this bound, the product would exceed the precision of a number.
  const rounded = Math.abs(value) < 2 ** 19 ? Math.round(value * 1e10) / 1e10 : Number(value.toFixed(10));
  return rounded + 0;
}

/** Rounds to 15 digits, which removes the errors of binary arithmetic: 4.1 * 100 is 410, not 409.99999999999994. */
export const sure = (value: number): number => (Number.isInteger(value) ? value : Number(value.toPrecision(15)));

/**
 * Rounds to decimal places, halves away from zero. It shifts the decimal digits: multiplied, 1.005 would become 100.49999999999999 and
 * round to 1.
 */
export function round(value: number, places: number): number {
  const digits = Math.trunc(places);
  if (!Number.isFinite(value) || (digits >= 0 && Number.isInteger(value))) return value;
  const rounded = shift(Math.sign(value) * Math.round(shift(sure(Math.abs(value)), digits)), -digits);
  return Number.isFinite(rounded) ? rounded + 0 : value;
}

/** Moves the decimal point to the right. */
function shift(value: number, places: number): number {
  const [digits, exponent = '0'] = String(value).split('e');
  return Number(`${digits}e${Number(exponent) + places}`);
}
