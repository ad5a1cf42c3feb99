import { parseAddr } from './address';
import type { Cell } from './book';
import { Edits, isSame } from './edits';
import type { LineMove, Move, RowOrder } from './moves';
import { Row, type RowInFile, shows } from './row';

/** The cell as it is stored: without an empty text, or undefined when nothing is left. */
function kept(cell: Cell | undefined): Cell | undefined {
  if (cell?.v === '') return kept({ ...cell, v: undefined });
  return shows(cell) || cell?.s || cell?.format ? cell : undefined;
}

/** After more changes than this, all cells count as changed. */
const MAX_CHANGES = 2000;

/**
 * The cells of a sheet by column and row, both from 0. Empty cells aren't stored. Each row has a list of its own, because files and the
 * grid are read row by row.
 */
export class Cells {
  /** The number of visible cells. */
  size = 0;
  /** Grows with every change of a value or formula. */
  version = 0;
  /** The differences to the cells in the file. New sheets have none. Moves of rows and columns replace the record. */
  edits?: Edits;

  private byNumber = new Map<number, Row>();
  private inOrder: Row[] = [];
  private sorted = true;
  /** The cells changed since the version `changesFrom`: column, row, column, row … */
  private changes: number[] = [];
  private changesFrom = 0;
  /** The result of `extent`, until a cell changes it. */
  private used: { cols: number; rows: number } | null = null;

  at(c: number, r: number): Cell | undefined {
    return this.byNumber.get(r)?.cell(c);
  }

  /** Adds a row of the file, which may have no cells, but a height or empty fields. */
  begin(r: number, file: RowInFile): void {
    (this.byNumber.get(r) ?? this.addRow(r)).file = file;
  }

  isHidden(r: number): boolean {
    return !!this.byNumber.get(r)?.file?.hidden;
  }

  /**
   * Stores a cell; undefined or an empty one removes it. With `follows`, the formula has only changed its references after a move, so cells
   * that depend on it keep their results.
   */
  put(c: number, r: number, cell: Cell | undefined, follows = false): void {
    const next = kept(cell);
    const row = this.byNumber.get(r) ?? (next && this.addRow(r));
    if (!row) return;
    this.stretch(c, r, shows(next));
    const before = row.cell(c);
    this.size += row.put(c, next);
    if (isSame(before, next)) return;
    this.note(c, r);
    if (!follows) this.edits?.note(c, r, before, next);
  }

  /** The cell at an address such as "B2" or "$B$2". */
  get(address: string): Cell | undefined {
    const place = parseAddr(address);
    return place ? this.at(place.c, place.r) : undefined;
  }

  /** Like `put`, with an address. Invalid addresses are ignored. */
  set(address: string, cell: Cell | undefined): void {
    const place = parseAddr(address);
    if (place && place.r >= 0) this.put(place.c, place.r, cell);
  }

  /**
   * The rows from top to bottom: each has its number `r`, and the parallel lists `cols` and `cells`. A row may be empty. Don't change them.
   */
  rows(): readonly Readonly<Row>[] {
    if (!this.sorted) this.inOrder.sort((a, b) => a.r - b.r);
    this.sorted = true;
    return this.inOrder;
  }

  /** The index in `rows()` of the first row with the number `r` or higher. */
  rowFrom(r: number): number {
    const rows = this.rows();
    let low = 0;
    let high = rows.length;
    if (rows[r]?.r === r) return r;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (rows[middle].r < r) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** The size of the used area, counted from A1. */
  extent(): { readonly cols: number; readonly rows: number } {
    this.used ??= this.findExtent();
    return this.used;
  }

  private findExtent(): { cols: number; rows: number } {
    let cols = 0;
    let rows = 0;
    for (const row of this.inOrder) {
      const { width } = row;
      cols = Math.max(cols, width);
      if (width) rows = Math.max(rows, row.r + 1);
    }
    return { cols, rows };
  }

  /** A copy for slow work, which later changes don't affect. */
  copy(): Cells {
    const copy = new Cells();
    for (const row of this.rows()) {
      const own = copy.addRow(row.r);
      own.cols.push(...row.cols);
      own.cells.push(...row.cells);
      own.file = row.file;
    }
    copy.size = this.size;
    copy.edits = this.edits?.copy();
    return copy;
  }

  /** Call this when all cells of a file are there: changes count from here. */
  settle(): void {
    this.edits = new Edits();
  }

  /** Inserts or removes a row or column. */
  moveLine(move: LineMove): void {
    const { axis, at, by } = move;
    if (axis === 'r') this.renumber((r) => (by < 0 && r === at ? null : r < at ? r : r + by));
    else {
      for (const row of this.inOrder) {
        if (by < 0) this.size += row.put(at, undefined);
        row.shift(at, by);
      }
    }
    this.noteMove(move);
  }

  moveRows(move: RowOrder): void {
    this.renumber((r) => move.places.get(r) ?? r);
    this.noteMove(move);
  }

  /** The cells whose value or formula has changed since `version`, as column, row, column, row … Null when there are too many. */
  changedSince(version: number): readonly number[] | null {
    return version < this.changesFrom ? null : this.changes.slice((version - this.changesFrom) * 2);
  }

  private addRow(r: number): Row {
    const row = new Row(r);
    const last = this.inOrder[this.inOrder.length - 1];
    if (last && last.r > r) this.sorted = false;
    this.byNumber.set(r, row);
    this.inOrder.push(row);
    return row;
  }

  /** Gives each row the number that `number` returns. Null drops the row. */
  private renumber(number: (r: number) => number | null): void {
    const rows = this.inOrder;
    this.byNumber = new Map();
    this.inOrder = [];
    this.sorted = false;
    for (const row of rows) {
      const r = number(row.r);
      if (r === null || !(row.cols.length || row.file)) {
        this.size -= row.size;
        continue;
      }
      row.r = r;
      this.byNumber.set(r, row);
      this.inOrder.push(row);
    }
  }

  /** Updates the extent when a cell is added or removed. */
  private stretch(c: number, r: number, comes: boolean): void {
    const { used } = this;
    if (!used) return;
    if (comes) this.used = { cols: Math.max(used.cols, c + 1), rows: Math.max(used.rows, r + 1) };
    else if (c + 1 === used.cols || r + 1 === used.rows) this.used = null;
  }

  private note(c: number, r: number): void {
    if (this.changes.length >= MAX_CHANGES * 2) this.noteAll();
    else {
      this.changes.push(c, r);
      this.version++;
    }
  }

  private noteMove(move: Move): void {
    this.edits = this.edits?.moved(move);
    this.noteAll();
  }

  private noteAll(): void {
    this.used = null;
    this.changes = [];
    this.changesFrom = ++this.version;
  }
}
