import { parseAddr } from './address';
import type { Cell } from './book';
import { Edits, isSame } from './edits';
import { Row } from './row';

/** The cell as it is kept: without an empty text, and not at all when it holds nothing. */
function kept(cell: Cell | undefined): Cell | undefined {
  if (cell?.v === '') return kept({ ...cell, v: undefined });
  return cell && (cell.v !== undefined || cell.f || cell.b || cell.bg) ? cell : undefined;
}

/** More changes than this are read as "everything may have changed". */
const MAX_CHANGES = 2000;

/**
 * The cells of a sheet: only those that hold something, found by column and row (both from 0).
 * Rows are lists of their own, because files, writers and the grid go row by row.
 */
export class Cells {
  /** Counts the cells that hold something. */
  size = 0;
  /** Grows with every change of a value or formula. */
  version = 0;
  /** How they differ from those of the file; a new sheet has none. */
  edits?: Edits;

  private byNumber = new Map<number, Row>();
  private inOrder: Row[] = [];
  private sorted = true;
  /** The cells changed since the version `changesFrom`: column, row, column, row … */
  private changes: number[] = [];
  private changesFrom = 0;
  /** What `extent` has found, for as long as it holds. */
  private used: { cols: number; rows: number } | null = null;

  at(c: number, r: number): Cell | undefined {
    return this.byNumber.get(r)?.at(c);
  }

  /** Stores a cell; one that holds nothing, or undefined, takes its entry away. */
  put(c: number, r: number, cell: Cell | undefined): void {
    const next = kept(cell);
    const row = this.byNumber.get(r) ?? (next && this.addRow(r));
    if (!row) return;
    this.stretch(c, r, !!next);
    const before = row.at(c);
    this.size += row.put(c, next);
    if (isSame(before, next)) return;
    this.note(c, r);
    this.edits?.note(c, r, before, next);
  }

  /** The cell at an address such as "B2" or "$B$2". */
  get(address: string): Cell | undefined {
    const place = parseAddr(address);
    return place ? this.at(place.c, place.r) : undefined;
  }

  /** `put` by address. What isn't the address of a cell is passed over. */
  set(address: string, cell: Cell | undefined): void {
    const place = parseAddr(address);
    if (place && place.r >= 0) this.put(place.c, place.r, cell);
  }

  /** The rows from the top down: each has its number `r` and, side by side, `cols` and `cells`. A row may have become empty. For reading only. */
  rows(): readonly Readonly<Row>[] {
    if (!this.sorted) this.inOrder.sort((a, b) => a.r - b.r);
    this.sorted = true;
    return this.inOrder;
  }

  /** The place in `rows()` of the first row with the number `r` or a higher one. */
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

  /** How many columns and rows the used area has, counted from A1. */
  extent(): { readonly cols: number; readonly rows: number } {
    this.used ??= this.findExtent();
    return this.used;
  }

  private findExtent(): { cols: number; rows: number } {
    let cols = 0;
    let rows = 0;
    for (const row of this.inOrder) {
      if (!row.cols.length) continue;
      cols = Math.max(cols, row.cols[row.cols.length - 1] + 1);
      rows = Math.max(rows, row.r + 1);
    }
    return { cols, rows };
  }

  /** The cells as they are now, for work that takes a while: changes made meanwhile don't reach them. */
  copy(): Cells {
    const copy = new Cells();
    for (const row of this.rows()) {
      const { cols, cells } = copy.addRow(row.r);
      cols.push(...row.cols);
      cells.push(...row.cells);
    }
    copy.size = this.size;
    copy.edits = this.edits?.copy();
    return copy;
  }

  /** To be called once all cells of a file are there. */
  settle(): void {
    this.edits = new Edits();
  }

  insertRow(r: number): void {
    this.renumber((row) => (row.r < r ? row.r : row.r + 1));
  }

  deleteRow(r: number): void {
    this.renumber((row) => (row.r === r ? null : row.r < r ? row.r : row.r - 1));
  }

  insertCol(c: number): void {
    for (const row of this.inOrder) row.shift(c, 1);
    this.noteMove();
  }

  deleteCol(c: number): void {
    for (const row of this.inOrder) {
      this.size += row.put(c, undefined);
      row.shift(c, -1);
    }
    this.noteMove();
  }

  /** Puts the rows into a new order: what was row `order[i]` becomes row `first + i`. `order` names every row from `first` on once. */
  reorderRows(first: number, order: readonly number[]): void {
    const places = new Map(order.map((r, i) => [r, first + i]));
    this.renumber((row) => places.get(row.r) ?? row.r);
  }

  /**
   * The cells whose value or formula has changed since the sheet had that `version`, as column, row, column, row …;
   * null when they are too many to tell.
   */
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

  /** Gives every row the number that `number` tells; null drops the row. */
  private renumber(number: (row: Row) => number | null): void {
    const rows = this.inOrder;
    this.byNumber = new Map();
    this.inOrder = [];
    this.sorted = false;
    for (const row of rows) {
      const r = number(row);
      if (r === null || !row.cols.length) {
        this.size -= row.cols.length;
        continue;
      }
      row.r = r;
      this.byNumber.set(r, row);
      this.inOrder.push(row);
    }
    this.noteMove();
  }

  /** Keeps the extent right when a cell comes or goes. */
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

  private noteMove(): void {
    this.edits?.noteAll();
    this.noteAll();
  }

  private noteAll(): void {
    this.used = null;
    this.changes = [];
    this.changesFrom = ++this.version;
  }
}
