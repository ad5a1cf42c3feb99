/**
 * A record for each of many cells. Plain lists by column and row are several times as fast as a `Map` while the cells lie close together,
 * as formulas filled down a column do, and the browser turns them into sparse ones by itself where they don't.
 */
export class PerCell<T> {
  private columns: T[][] = [];

  get(c: number, r: number): T | undefined {
    return this.columns[c]?.[r];
  }

  set(c: number, r: number, record: T): void {
    (this.columns[c] ??= [])[r] = record;
  }

  /** Calls `visit` for every record. */
  forEach(visit: (record: T) => void): void {
    // Unlike a loop, forEach passes over the gaps.
    this.columns.forEach((column) => {
      column.forEach(visit);
    });
  }
}
