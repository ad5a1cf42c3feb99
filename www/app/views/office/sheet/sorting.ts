import type { Area, BookSheet } from '#office/book';
import { type Scalar, withReferences } from '#office/formula';
import type { OpenBook } from './openbook';

const collator = new Intl.Collator('ru');

/** Numbers come before texts. */
function compare(a: Scalar, b: Scalar): number {
  if (typeof a === 'number' && typeof b === 'number') return a - b || 0;
  return Number(typeof b === 'number') - Number(typeof a === 'number') || collator.compare(String(a), String(b));
}

/** Empty cells come last in both directions. */
const inOrder = (a: Scalar, b: Scalar, descending: boolean): number =>
  Number(a === '') - Number(b === '') || (descending ? compare(b, a) : compare(a, b));

/** Whether a row contains totals, which are formulas over several rows above. */
function isTotal({ cells }: BookSheet, r: number): boolean {
  let sums = false;
  const row = cells.rows()[cells.rowFrom(r)];
  if (row?.r !== r) return false;
  for (const { f } of row.cells) {
    if (f)
      withReferences(f, (reference) => {
        const { from, to } = reference;
        sums ||= from.r !== null && to.r !== null && from.r !== to.r && Math.max(from.r, to.r) < r && !to.holdsR;
        return reference;
      });
  }
  return sums;
}

/** The rows to sort (`end` is exclusive). Totals stay in their place, and so do the rows beyond them. */
function rowsAround(sheet: BookSheet, active: number, first: number): [from: number, end: number] {
  const { rows } = sheet.cells.extent();
  let found: [number, number] = [first, rows];
  let from = first;
  for (let r = first; r < rows; r++) {
    if (!isTotal(sheet, r)) continue;
    if (r > from) found = [from, r];
    if (r >= active) return found;
    from = r + 1;
  }
  return from < rows ? [from, rows] : found;
}

/** The first row below the headings. A heading has more texts directly above numbers than numbers, or one in the sorted column. */
function firstRow({ engine, sheet: { cells } }: OpenBook, column: number): number {
  const isNumber = (c: number, r: number) => typeof engine.at(c, r) === 'number';
  const numbersIn = (r: number): number[] => {
    const row = cells.rows()[cells.rowFrom(r)];
    return row?.r === r ? row.cols.filter((c) => isNumber(c, r)) : [];
  };
  const isHeader = (r: number): boolean =>
    numbersIn(r + 1).filter((c) => !isNumber(c, r) && engine.at(c, r) !== '').length > numbersIn(r).length;
  if (!isNumber(column, 0) && isNumber(column, 1)) return 1;
  const first = cells.rows().find(({ r }) => numbersIn(r).length)?.r ?? 0;
  if (isHeader(first)) return first + 1;
  return first && isHeader(first - 1) ? first : 0;
}

/** Sorts whole rows by a column. Returns whether there was a heading, or a text for the user when sorting isn't possible. */
export function sortRows(book: OpenBook, column: number, descending: boolean): boolean | string {
  const { changes, engine, sheet } = book;
  const below = firstRow(book, column);
  const [first, end] = rowsAround(sheet, book.selection.active.r, below);
  const isTorn = ({ from, to }: Area) => from.r !== to.r && to.r >= first && from.r < end;
  if (sheet.merges.some(isTorn)) return 'Строки с объединёнными ячейками не сортируются';
  const keys = Array.from({ length: end - first }, (_, i) => engine.at(column, first + i));
  const order = keys.map((_, i) => i).sort((a, b) => inOrder(keys[a], keys[b], descending));
  changes.reorderRows(
    first,
    order.map((i) => first + i),
  );
  return below > 0;
}
