import type { Scalar } from '#office/formula';
import type { OpenBook } from './openbook';

const collator = new Intl.Collator('ru');

/** Numbers come before texts: a column may hold both. */
function compare(a: Scalar, b: Scalar): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b || 0;
  return Number(typeof b === 'number') - Number(typeof a === 'number') || collator.compare(String(a), String(b));
}

/** Empty cells come last in either direction, so that what is filled stays in sight. */
const inOrder = (a: Scalar, b: Scalar, descending: boolean): number =>
  Number(a === '') - Number(b === '') || (descending ? compare(b, a) : compare(a, b));

/** Sorts whole rows by a column and answers whether the first one stayed in place as a header: a text above a number. */
export function sortRows({ changes, engine, sheet }: OpenBook, column: number, descending: boolean): boolean {
  const header = typeof engine.at(column, 0) === 'string' && typeof engine.at(column, 1) === 'number';
  const first = header ? 1 : 0;
  const count = Math.max(0, sheet.cells.extent().rows - first);
  const keys = Array.from({ length: count }, (_, i) => engine.at(column, first + i));
  const order = keys.map((_, i) => i).sort((a, b) => inOrder(keys[a], keys[b], descending));
  changes.reorderRows(
    first,
    order.map((i) => first + i),
  );
  return header;
}
