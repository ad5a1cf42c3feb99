import type { BookSheet, Cell } from '#office/book';
import type { Area } from './selection';

/** Gives every cell of an area another look, also those that hold nothing yet. */
export function restyle({ cells }: BookSheet, { left, top, right, bottom }: Area, look: Pick<Cell, 'b'> | Pick<Cell, 'bg'>): void {
  for (let r = top; r <= bottom; r++) {
    for (let c = left; c <= right; c++) cells.put(c, r, { ...cells.at(c, r), ...look });
  }
}

/** Makes an area bold, or plain if its first cell is bold. */
export function toggleBold(sheet: BookSheet, area: Area): void {
  restyle(sheet, area, { b: sheet.cells.at(area.left, area.top)?.b ? undefined : 1 });
}

/** Takes the values and formulas out of an area; its look stays. */
export function empty({ cells }: BookSheet, { left, top, right, bottom }: Area): void {
  const rows = cells.rows();
  for (let i = cells.rowFrom(top); i < rows.length && rows[i].r <= bottom; i++) {
    const { r, cols } = rows[i];
    for (const c of cols.filter((c) => c >= left && c <= right)) {
      const { b, bg } = cells.at(c, r)!;
      cells.put(c, r, { b, bg });
    }
  }
}
