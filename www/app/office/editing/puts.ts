import type { Cell, Cells } from '../book';

export interface Action {
  redo(): void;
  undo(): void;
  /** The number of stored cells. */
  readonly size?: number;
}

/** Changed cells, one after another. There may be a million, and two lists take far less memory than a function for each. */
export class Puts implements Action {
  private readonly places: number[] = [];
  private readonly contents: (Cell | undefined)[] = [];

  constructor(
    readonly cells: Cells,
    readonly follows: boolean,
  ) {}

  get size(): number {
    return this.contents.length / 2;
  }

  put(c: number, r: number, cell: Cell | undefined): void {
    this.places.push(c, r);
    this.contents.push(this.cells.at(c, r), cell);
    this.cells.put(c, r, cell, this.follows);
  }

  redo(): void {
    for (let i = 0; i < this.places.length; i += 2) this.cells.put(this.places[i], this.places[i + 1], this.contents[i + 1], this.follows);
  }

  undo(): void {
    for (let i = this.places.length - 2; i >= 0; i -= 2) this.cells.put(this.places[i], this.places[i + 1], this.contents[i], this.follows);
  }
}
