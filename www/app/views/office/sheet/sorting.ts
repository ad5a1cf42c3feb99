import type { Area, BookSheet } from '#office/book';
import { type Scalar, withReferences } from '#office/formula';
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

/** How many rows there are without the totals at the end: those that reckon with several rows above them stay in their place. */
function rowsToSort({ cells }: BookSheet, first: number): number {
  const { rows } = cells.extent();
  const isTotal = (r: number): boolean => {
    let sums = false;
    const row = cells.rows()[cells.rowFrom(r)];
    for (const { f } of row.cells) {
      if (f)
        withReferences(f, (reference) => {
          const { from, to } = reference;
          sums ||= from.r !== null && to.r !== null && from.r !== to.r && Math.max(from.r, to.r) < r && !to.holdsR;
          return reference;
        });
    }
    return sums;
  };
  let end = rows;
  while (end > first && isTotal(end - 1)) end--;
  return (end === first ? rows : end) - first;
}

/** Sorts whole rows by a column and answers whether the first one stayed in place as a header: a text above a number. A text says why it can't be done. */
export function sortRows({ changes, engine, sheet }: OpenBook, column: number, descending: boolean): boolean | string {
  const header = typeof engine.at(column, 0) === 'string' && typeof engine.at(column, 1) === 'number';
  const first = header ? 1 : 0;
  const count = rowsToSort(sheet, first);
  const isTorn = ({ from, to }: Area) => from.r !== to.r && to.r >= first && from.r < first + count;
  if (sheet.merges.some(isTorn)) return 'Строки с объединёнными ячейками не сортируются';
  const keys = Array.from({ length: count }, (_, i) => engine.at(column, first + i));
  const order = keys.map((_, i) => i).sort((a, b) => inOrder(keys[a], keys[b], descending));
  changes.reorderRows(
    first,
    order.map((i) => first + i),
  );
  return header;
}
