import { isError } from './errors';
import type { Scalar } from './values';

/** The totals that counting functions need. Numbers stored as text don't count. */
export class Totals {
  sum = 0;
  numbers = 0;
  min = Number.POSITIVE_INFINITY;
  max = Number.NEGATIVE_INFINITY;
  /** The number of values that aren't the empty text. */
  filled = 0;
  /** The first error among the values. */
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
