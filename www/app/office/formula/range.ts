import type { Cell, CellPlace, Cells } from '../book';
import type { Difference, Formula } from './formula';
import { Totals } from './totals';
import { type Scalar, toNumber, toText } from './values';

/** The parts of the engine that a range needs. */
export interface RangeSource {
  readonly cells: Cells;
  /** The value of a cell. Its formula must have been computed. */
  valueOf(cell: Cell | undefined, c: number, r: number): Scalar;
  /** The range between two corners, if a formula refers to it. */
  knownRange(from: CellPlace, to: CellPlace): Range | undefined;
  /** Computes all formulas in a range. */
  prepare(range: Range): void;
  differenceIn(range: Range): Difference;
}

/**
 * The values of a rectangle of cells, numbered row by row. Only existing cells are visited, and results are kept until a cell changes,
 * since thousands of formulas may use the same range.
 */
export class Range {
  /** The formulas that refer to the range. */
  readonly users: Formula[] = [];
  /** Whether the values were used since the last change. */
  used = false;
  /** All formulas above this row are computed. */
  readyTo = 0;
  /** The result of the engine's `differenceIn` since the last change. */
  differs?: Difference;
  readonly size: number;
  private readonly width: number;
  private known: Totals | null = null;
  /** The totals without the last row. */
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

  /**
   * Called before the first use after a change. In a column of running totals, the range without the last row has nearly the same totals.
   */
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

  /** Calls `visit` for every existing cell from row `first` on, until it returns true. */
  findCell(visit: (cell: Cell, c: number, r: number) => boolean, first = this.from.r): void {
    const rows = this.source.cells.rows();
    for (let i = this.source.cells.rowFrom(first); i < rows.length && rows[i].r <= this.to.r; i++) {
      const { r, cols, cells } = rows[i];
      for (let j = rows[i].from(this.from.c); j < cols.length && cols[j] <= this.to.c; j++) {
        if (visit(cells[j], cols[j], r)) return;
      }
    }
  }

  /** Calls `visit` for every value but the empty text. */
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

  /** The places of values that equal a number, or whose text in lower case is `key`. */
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
