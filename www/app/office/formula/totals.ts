import { type Scalar, toNumber } from './values';

/** What the counting functions need to know of a list of values. Numbers and texts that read as numbers count; booleans don't. */
export class Totals {
  sum = 0;
  numbers = 0;
  min = Number.POSITIVE_INFINITY;
  max = Number.NEGATIVE_INFINITY;
  /** How many values aren't the empty text. */
  filled = 0;

  add(value: Scalar): void {
    if (value === '') return;
    this.filled++;
    const number = typeof value === 'boolean' ? null : toNumber(value);
    if (number === null) return;
    this.numbers++;
    this.sum += number;
    if (!(number >= this.min)) this.min = number;
    if (!(number <= this.max)) this.max = number;
  }

  addAll(other: Totals): void {
    this.filled += other.filled;
    this.numbers += other.numbers;
    this.sum += other.sum;
    if (!(other.min >= this.min)) this.min = other.min;
    if (!(other.max <= this.max)) this.max = other.max;
  }
}
