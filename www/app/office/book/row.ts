import type { Cell } from './book';

/** One row's cells in the order of their columns. Columns without a cell take no room. */
export class Row {
  readonly cols: number[] = [];
  readonly cells: Cell[] = [];

  constructor(public r: number) {}

  at(c: number): Cell | undefined {
    // Most rows are filled from column A on without a gap.
    if (this.cols[c] === c) return this.cells[c];
    const i = this.from(c);
    return this.cols[i] === c ? this.cells[i] : undefined;
  }

  /** The place of the first cell at column `c` or to its right. */
  from(c: number): number {
    let low = 0;
    let high = this.cols.length;
    if (!high || this.cols[high - 1] < c) return high;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.cols[middle] < c) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** Returns how many cells the row has gained: 1, 0 or −1. */
  put(c: number, cell: Cell | undefined): number {
    const i = this.from(c);
    const known = this.cols[i] === c;
    if (cell && known) this.cells[i] = cell;
    else if (cell && i === this.cols.length) {
      this.cols.push(c);
      this.cells.push(cell);
    } else if (cell) {
      this.cols.splice(i, 0, c);
      this.cells.splice(i, 0, cell);
    } else if (known) {
      this.cols.splice(i, 1);
      this.cells.splice(i, 1);
    }
    return Number(!!cell) - Number(known);
  }

  /** Moves the cells at column `c` and beyond by `by` columns. */
  shift(c: number, by: number): void {
    for (let i = this.from(c); i < this.cols.length; i++) this.cols[i] += by;
  }
}
