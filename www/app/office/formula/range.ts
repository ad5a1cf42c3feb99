import type { Cell, CellPlace, Cells } from '../book';
import type { Difference, Formula } from './formula';
import { Totals } from './totals';
import { type Scalar, toNumber, toText } from './values';

/** What a range needs to know of its engine. */
export interface RangeSource {
  readonly cells: Cells;
  /** The value of a cell whose formula, if it has one, has been computed. */
  valueOf(cell: Cell | undefined, c: number, r: number): Scalar;
  /** The range between two corners, if some formula has named it. */
  knownRange(from: CellPlace, to: CellPlace): Range | undefined;
  /** Has the formulas of a range computed. */
  prepare(range: Range): void;
  differenceIn(range: Range): Difference;
}

/**
 * The values of a rectangle of cells, numbered row by row from its upper left corner. It walks only the cells that exist,
 * and what it has found out it keeps until one of them changes: thousands of formulas may ask for the same range.
 */
export class Range {
  /** The formulas that name the range. */
  readonly users: Formula[] = [];
  /** Whether somebody has used the values since the last change. */
  used = false;
  /** The rows before this one wait for no formula. */
  readyTo = 0;
  /** What the engine has found out about the cells since their last change. */
  differs?: Difference;
  readonly size: number;
  private readonly width: number;
  private known: Totals | null = null;
  /** The totals of all rows but the last one. */
  private head: Totals | null = null;
  private places: Map<number | string, number[]> | null = null;

  constructor(
    readonly from: CellPlace,
    readonly to: CellPlace,
    readonly source: RangeSource,
  ) {
    this.width = to.c - from.c + 1;
    this.size = this.width * (to.r - from.r + 1);
  }

  hasShapeOf({ width, size }: Range): boolean {
    return width === this.width && size === this.size;
  }

  /** Begins to use the values after a change. In a column of running totals, the range one row shorter has done nearly all the work. */
  use(): void {
    const { from, to } = this;
    this.used = true;
    this.head = to.r > from.r ? (this.source.knownRange(from, { c: to.c, r: to.r - 1 })?.known ?? null) : null;
    this.readyTo = this.head ? to.r : from.r;
  }

  forget(): void {
    this.used = false;
    this.differs = undefined;
    this.known = null;
    this.head = null;
    this.places = null;
  }

  /** Calls `visit` for every cell that exists, from row `first` on, until it answers true. */
  findCell(visit: (cell: Cell, c: number, r: number) => boolean, first = this.from.r): void {
    const rows = this.source.cells.rows();
    for (let i = this.source.cells.rowFrom(first); i < rows.length && rows[i].r <= this.to.r; i++) {
      const { r, cols, cells } = rows[i];
      for (let j = rows[i].from(this.from.c); j < cols.length && cols[j] <= this.to.c; j++) {
        if (visit(cells[j], cols[j], r)) return;
      }
    }
  }

  /** Calls `visit` for every value that isn't the empty text. */
  each(visit: (value: Scalar, place: number) => void, first = this.from.r): void {
    this.findCell((cell, c, r) => {
      const value = this.source.valueOf(cell, c, r);
      if (value !== '') visit(value, (r - this.from.r) * this.width + c - this.from.c);
      return false;
    }, first);
  }

  at(place: number): Scalar {
    const c = this.from.c + (place % this.width);
    const r = this.from.r + Math.floor(place / this.width);
    return place < this.size ? this.source.valueOf(this.source.cells.at(c, r), c, r) : '';
  }

  totals(): Totals {
    if (this.known) return this.known;
    const totals = new Totals();
    if (this.head) totals.addAll(this.head);
    this.each((value) => totals.add(value), this.head ? this.to.r : this.from.r);
    this.known = totals;
    return totals;
  }

  /** The places of the values that equal a number, or whose text in lower case is `key`. */
  placesOf(key: number | string): readonly number[] {
    this.places ??= this.sortPlaces();
    return this.places.get(key) ?? [];
  }

  private sortPlaces(): Map<number | string, number[]> {
    const places = new Map<number | string, number[]>();
    const add = (key: number | string, place: number) => {
      const list = places.get(key);
      if (list) list.push(place);
      else places.set(key, [place]);
    };
    this.each((value, place) => {
      const number = typeof value === 'boolean' ? null : toNumber(value);
      add(number ?? toText(value).toLowerCase(), place);
    });
    return places;
  }
}
