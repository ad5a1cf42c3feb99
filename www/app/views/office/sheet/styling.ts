import { type Cell, lookOf } from '#office/book';
import type { OpenBook } from './openbook';

/** So many cells keep the page busy for a moment, more would be too long. */
const MOST_CELLS = 2_000_000;

/** Gives every selected cell another look, also those that hold nothing yet. */
export function restyle({ changes, selection, sheet }: OpenBook, look: Pick<Cell, 'b'> | Pick<Cell, 'bg'>): string | undefined {
  const { cells } = sheet;
  const { left, top, right, bottom } = selection.area;
  if ((right - left + 1) * (bottom - top + 1) > MOST_CELLS) return 'Выделено слишком много ячеек';
  for (let r = top; r <= bottom; r++) {
    for (let c = left; c <= right; c++) changes.put(c, r, { ...cells.at(c, r), ...look });
  }
}

/** Makes the selected cells bold, or plain if the first of them is bold. */
export function toggleBold(book: OpenBook): string | undefined {
  const { left, top } = book.selection.area;
  return restyle(book, { b: book.sheet.cells.at(left, top)?.b ? undefined : 1 });
}

/** Takes the values and formulas out of the selected cells; their look stays. */
export function clear({ changes, selection, sheet }: OpenBook): void {
  const { cells } = sheet;
  const { left, top, right, bottom } = selection.area;
  const rows = cells.rows();
  for (let i = cells.rowFrom(top); i < rows.length && rows[i].r <= bottom; i++) {
    const { r, cols } = rows[i];
    for (const c of cols.filter((c) => c >= left && c <= right)) {
      changes.put(c, r, lookOf(cells.at(c, r)));
    }
  }
}
