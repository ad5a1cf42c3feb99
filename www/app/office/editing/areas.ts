import { type Area, type Cell, type CellPlace, type Cells, covers, overlap } from '../book';

/** Whether pasted cells would cover a merged cell only in part, and be hidden by it. A single cell pasted into its first one fills it. */
export const isTorn = (merged: Area, pasted: Area): boolean =>
  overlap(merged, pasted) &&
  !(covers(merged, pasted) && pasted.from.c === merged.from.c && pasted.from.r === merged.from.r && isSingle(pasted));

const isSingle = ({ from, to }: Area): boolean => from.c === to.c && from.r === to.r;

export function cellsIn(cells: Cells, { from, to }: Area): (CellPlace & { cell: Cell })[] {
  const found: (CellPlace & { cell: Cell })[] = [];
  const rows = cells.rows();
  for (let i = cells.rowFrom(from.r); i < rows.length && rows[i].r <= to.r; i++) {
    const row = rows[i];
    for (let j = row.from(from.c); j < row.cols.length && row.cols[j] <= to.c; j++)
      found.push({ c: row.cols[j], r: row.r, cell: row.cells[j] });
  }
  return found;
}
