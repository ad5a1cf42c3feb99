import type { Scalar } from '#office/formula';
import type { OpenBook } from './openbook';

const collator = new Intl.Collator('ru');

/** Empty cells come first, then numbers, then texts: a column may hold all of them. */
const kindOf = (value: Scalar): number => (value === '' ? 0 : typeof value === 'number' ? 1 : 2);

function compare(a: Scalar, b: Scalar): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b || 0;
  return kindOf(a) - kindOf(b) || collator.compare(String(a), String(b));
}

/** Sorts whole rows by a column and answers whether the first one stayed in place as a header: a text above a number. */
export function sortRows({ changes, engine, sheet }: OpenBook, column: number, descending: boolean): boolean {
  const header = typeof engine.at(column, 0) === 'string' && typeof engine.at(column, 1) === 'number';
  const first = header ? 1 : 0;
  const count = Math.max(0, sheet.cells.extent().rows - first);
  const keys = Array.from({ length: count }, (_, i) => engine.at(column, first + i));
  const order = keys.map((_, i) => i).sort((a, b) => (descending ? compare(keys[b], keys[a]) : compare(keys[a], keys[b])));
  changes.reorderRows(
    first,
    order.map((i) => first + i),
  );
  return header;
}
