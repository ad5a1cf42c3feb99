import { fail, isError } from './errors';
import { Range } from './range';
import { join, MAX_TEXT, type Scalar, toText } from './values';

/** A value inside a formula: what a cell can hold, or the values of a range. A single value is a list of one. */
export type Value = Scalar | Range;

export const sizeOf = (value: Value): number => (value instanceof Range ? value.size : 1);

/** The value at a place of the list; the empty text beyond its end. */
export const entry = (value: Value, place: number): Scalar => (value instanceof Range ? value.at(place) : place === 0 ? value : '');

/** The first error among the values, if there is one. */
export const errorOf = (value: Value): string | undefined =>
  value instanceof Range ? value.totals().error : isError(value) ? value : undefined;

export const first = (value: Value): Scalar => entry(value, 0);

/** Calls `visit` for every value that isn't the empty text. */
export function eachFilled(value: Value, visit: (value: Scalar, place: number) => void): void {
  if (value instanceof Range) value.each(visit);
  else if (value !== '') visit(value, 0);
}

/** The text form: a range's values are joined by commas. */
export function textOf(value: Value): string {
  if (!(value instanceof Range)) return toText(value);
  if (value.size > MAX_TEXT) return fail('value');
  const texts = new Array<string>(value.size).fill('');
  value.each((one, place) => {
    texts[place] = toText(one);
  });
  return join(texts, ',');
}
