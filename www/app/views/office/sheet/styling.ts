import { type Cell, lookOf } from '#office/book';
import type { OpenBook } from './openbook';

/** Formatting more cells would freeze the page. */
const MOST_CELLS = 2_000_000;

/** Formats all selected cells, including empty ones. */
export function restyle({ changes, selection, sheet }: OpenBook, look: Pick<Cell, 'b'> | Pick<Cell, 'bg'>): string | undefined {
  const { cells } = sheet;
  const { left, top, right, bottom } = selection.area;
  if ((right - left + 1) * (bottom - top + 1) > MOST_CELLS) return 'Выделено слишком много ячеек';
  for (let r = top; r <= bottom; r++) {
    for (let c = left; c <= right; c++) changes.put(c, r, { ...cells.at(c, r), ...look });
  }
}

/** Makes the selected cells bold, or normal if the first one is bold. */
export function toggleBold(book: OpenBook): string | undefined {
  const { left, top } = book.selection.area;
  return restyle(book, { b: book.sheet.cells.at(left, top)?.b ? undefined : 1 });
}

/** Deletes values and formulas in the selected cells. Their format stays. */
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
