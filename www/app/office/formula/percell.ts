/**
 * Stores a record for each of many cells. As long as the cells lie close together, plain arrays by column and row are several times as fast
 * as a `Map`. Otherwise the browser turns them into sparse arrays by itself.
 */
export class PerCell<T> {
  private columns: T[][] = [];

  get(c: number, r: number): T | undefined {
    return this.columns[c]?.[r];
  }

  set(c: number, r: number, record: T): void {
    (this.columns[c] ??= [])[r] = record;
  }

  forEach(visit: (record: T) => void): void {
    // Unlike a loop, `forEach` skips gaps.
    this.columns.forEach((column) => {
      column.forEach(visit);
    });
  }
}
