export const USUAL_WIDTH = 96;
export const LEAST_WIDTH = 30;

/** The positions of the columns, in pixels from the left edge of the first one. */
export class Columns {
  private readonly edges = [0];

  constructor(
    readonly count: number,
    widths: ReadonlyMap<number, number>,
  ) {
    for (let c = 0; c < count; c++) this.edges.push(this.edges[c] + (widths.get(c) ?? USUAL_WIDTH));
  }

  left(c: number): number {
    return this.edges[c];
  }

  width(c: number): number {
    return this.edges[c + 1] - this.edges[c];
  }

  get total(): number {
    return this.edges[this.count];
  }

  /** The column at a position, or the first or last one beyond them. */
  at(x: number): number {
    let low = 0;
    let high = this.count - 1;
    while (low < high) {
      const middle = (low + high + 1) >> 1;
      if (this.edges[middle] <= x) low = middle;
      else high = middle - 1;
    }
    return low;
  }
}
