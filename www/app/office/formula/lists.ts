import { fail, isError } from './errors';
import { Range } from './range';
import { join, MAX_TEXT, type Scalar, toText } from './values';

/** A value inside a formula: a single one, or those of a range. A single value is a list of one. */
export type Value = Scalar | Range;

export const sizeOf = (value: Value): number => (value instanceof Range ? value.size : 1);

/** The value at a place in the list, or "" beyond its end. */
export const entry = (value: Value, place: number): Scalar => (value instanceof Range ? value.at(place) : place === 0 ? value : '');

/** The first error among the values. */
export const errorOf = (value: Value): string | undefined =>
  value instanceof Range ? value.totals().error : isError(value) ? value : undefined;

export const first = (value: Value): Scalar => entry(value, 0);

export function eachFilled(value: Value, visit: (value: Scalar, place: number) => void): void {
  if (value instanceof Range) value.each(visit);
  else if (value !== '') visit(value, 0);
}

/** The value as text. Those of a range are joined by commas. */
export function textOf(value: Value): string {
  if (!(value instanceof Range)) return toText(value);
  if (value.size > MAX_TEXT) return fail('value');
  const texts = new Array<string>(value.size).fill('');
  value.each((one, place) => {
    texts[place] = toText(one);
  });
  return join(texts, ',');
}
