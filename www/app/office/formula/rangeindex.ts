import type { Range } from './range';

/** A grid of squares, each with the ranges that touch it. */
interface Grid {
  across: number;
  down: number;
  squares: Map<number, Range[]>;
}

/** A unique number for each cell or square. */
export const placeKey = (c: number, r: number): number => c * 2 ** 31 + r;

/**
 * Finds the ranges that contain a cell. Each range is in a grid with squares of about its own size, so it touches four at most. A lookup
 * needs one square in each grid.
 */
export class RangeIndex {
  private grids = new Map<number, Grid>();

  add(range: Range): void {
    const { from, to } = range;
    const grid = this.gridFor(to.c - from.c + 1, to.r - from.r + 1);
    for (let x = Math.floor(from.c / grid.across); x <= Math.floor(to.c / grid.across); x++) {
      for (let y = Math.floor(from.r / grid.down); y <= Math.floor(to.r / grid.down); y++) {
        const square = grid.squares.get(placeKey(x, y));
        if (square) square.push(range);
        else grid.squares.set(placeKey(x, y), [range]);
      }
    }
  }

  covering(c: number, r: number): Range[] {
    const found: Range[] = [];
    for (const { across, down, squares } of this.grids.values()) {
      const square = squares.get(placeKey(Math.floor(c / across), Math.floor(r / down))) ?? [];
      for (const range of square) {
        if (range.from.c <= c && c <= range.to.c && range.from.r <= r && r <= range.to.r) found.push(range);
      }
    }
    return found;
  }

  private gridFor(width: number, height: number): Grid {
    const across = 2 ** Math.ceil(Math.log2(width));
    const down = 2 ** Math.ceil(Math.log2(height));
    let grid = this.grids.get(placeKey(across, down));
    if (!grid) this.grids.set(placeKey(across, down), (grid = { across, down, squares: new Map() }));
    return grid;
  }
}
