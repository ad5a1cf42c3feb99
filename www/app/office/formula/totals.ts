import type { Scalar } from './values';

/** What the counting functions need to know of a list of values. Digits that are stored as a text are no number to them. */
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
    if (typeof value !== 'number') return;
    this.numbers++;
    this.sum += value;
    if (!(value >= this.min)) this.min = value;
    if (!(value <= this.max)) this.max = value;
  }

  addAll(other: Totals): void {
    this.filled += other.filled;
    this.numbers += other.numbers;
    this.sum += other.sum;
    if (!(other.min >= this.min)) this.min = other.min;
    if (!(other.max <= this.max)) this.max = other.max;
  }
}
