import type { Cell } from './book';

/** Whether the cell is visible. Others only have borders or the like in their file. */
export const shows = (cell: Cell | undefined): boolean => !!cell && (cell.v !== undefined || !!cell.f || !!cell.b || !!cell.bg);

export interface RowInFile {
  /** Where the row begins in its part of the workbook. */
  readonly at?: number;
  readonly hidden?: boolean;
  /** The number of fields in a line of a CSV file, with empty ones. */
  readonly fields?: number;
}

/** The cells of a row, sorted by column. Empty ones aren't stored. */
export class Row {
  readonly cols: number[] = [];
  readonly cells: Cell[] = [];
  /** What the file has for the row besides its cells. */
  file?: RowInFile;

  constructor(public r: number) {}

  cell(c: number): Cell | undefined {
    // Most rows are filled from column A on without a gap.
    if (this.cols[c] === c) return this.cells[c];
    const i = this.from(c);
    return this.cols[i] === c ? this.cells[i] : undefined;
  }

  /** The index of the first cell in column `c` or to its right. */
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

  /** The number of visible cells. */
  get size(): number {
    return this.cells.reduce((size, cell) => size + Number(shows(cell)), 0);
  }

  /** The number of columns up to the last visible cell. */
  get width(): number {
    const last = this.cells.findLastIndex(shows);
    return last < 0 ? 0 : this.cols[last] + 1;
  }

  /** Returns by how much the number of visible cells has changed: 1, 0 or −1. */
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

  /** Moves the cells from column `c` on by `by` columns. */
  shift(c: number, by: number): void {
    const { file } = this;
    if (file?.fields !== undefined && file.fields > c) this.file = { ...file, fields: file.fields + by };
    for (let i = this.from(c); i < this.cols.length; i++) this.cols[i] += by;
  }
}
