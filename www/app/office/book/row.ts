import type { Cell } from './book';

/** Whether one sees something of a cell. Others only have borders or the like in their file. */
export const shows = (cell: Cell | undefined): boolean => !!cell && (cell.v !== undefined || !!cell.f || !!cell.b || !!cell.bg);

export interface RowInFile {
  /** Where it begins in its part of a workbook. */
  readonly at?: number;
  readonly hidden?: boolean;
  /** How many fields its line has in a text file, empty ones too. */
  readonly fields?: number;
}

/** One row's cells in the order of their columns. Columns without a cell take no room. */
export class Row {
  readonly cols: number[] = [];
  readonly cells: Cell[] = [];
  /** What its file says of it, cells aside. */
  file?: RowInFile;

  constructor(public r: number) {}

  cell(c: number): Cell | undefined {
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

  /** How many cells there are to see. */
  get size(): number {
    return this.cells.reduce((size, cell) => size + Number(shows(cell)), 0);
  }

  /** How many columns there are up to the last cell that one sees. */
  get width(): number {
    const last = this.cells.findLastIndex(shows);
    return last < 0 ? 0 : this.cols[last] + 1;
  }

  /** Returns how many cells to see the row has gained: 1, 0 or −1. */
  put(c: number, cell: Cell | undefined): number {
    const i = this.from(c);
    const known = this.cols[i] === c;
    const gained = Number(shows(cell)) - Number(known && shows(this.cells[i]));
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
    return gained;
  }

  /** Moves the cells at column `c` and beyond by `by` columns. */
  shift(c: number, by: number): void {
    const { file } = this;
    if (file?.fields !== undefined && file.fields > c) this.file = { ...file, fields: file.fields + by };
    for (let i = this.from(c); i < this.cols.length; i++) this.cols[i] += by;
  }
}
