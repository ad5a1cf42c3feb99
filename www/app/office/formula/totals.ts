import { isError } from './errors';
import type { Scalar } from './values';

/** What the counting functions need to know of a list of values. Digits that are stored as a text are no number to them. */
export class Totals {
  sum = 0;
  numbers = 0;
  min = Number.POSITIVE_INFINITY;
  max = Number.NEGATIVE_INFINITY;
  /** How many values aren't the empty text. */
  filled = 0;
  /** The first of the values that is an error. */
  error?: string;

  add(value: Scalar): void {
    if (value === '') return;
    this.filled++;
    if (typeof value !== 'number') {
      if (!this.error && isError(value)) this.error = value;
      return;
    }
    this.numbers++;
    this.sum += value;
    if (!(value >= this.min)) this.min = value;
    if (!(value <= this.max)) this.max = value;
  }

  addAll(other: Totals): void {
    this.filled += other.filled;
    this.error ??= other.error;
    this.numbers += other.numbers;
    this.sum += other.sum;
    if (!(other.min >= this.min)) this.min = other.min;
    if (!(other.max <= this.max)) this.max = other.max;
  }
}
