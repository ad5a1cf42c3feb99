import { type CellPlace, MOST_COLUMNS } from './address';
import type { Cell } from './book';

/** More than this are read as "everything may be different". */
const MOST = 2000;

const keyOf = (c: number, r: number): number => r * MOST_COLUMNS + c;

export const isSame = (a: Cell | undefined, b: Cell | undefined): boolean => a?.v === b?.v && a?.f === b?.f;

/** Which cells of a sheet have another value or formula than in its file. */
export class Edits {
  /** What the file had there; null when they are too many to tell, or have moved. */
  private former: Map<number, Cell | undefined> | null = new Map();

  note(c: number, r: number, before: Cell | undefined, next: Cell | undefined): void {
    const { former } = this;
    if (!former) return;
    const key = keyOf(c, r);
    if (!former.has(key)) former.set(key, before);
    else if (isSame(former.get(key), next)) former.delete(key);
    if (former.size > MOST) this.former = null;
  }

  noteAll(): void {
    this.former = null;
  }

  any(): boolean {
    return this.former?.size !== 0;
  }

  at({ c, r }: CellPlace): boolean {
    return this.former?.has(keyOf(c, r)) ?? true;
  }

  within(from: CellPlace, to: CellPlace): boolean {
    if (!this.former) return true;
    return [...this.former.keys()].some((key) => {
      const [c, r] = [key % MOST_COLUMNS, Math.floor(key / MOST_COLUMNS)];
      return c >= from.c && c <= to.c && r >= from.r && r <= to.r;
    });
  }

  copy(): Edits {
    const copy = new Edits();
    copy.former = this.former && new Map(this.former);
    return copy;
  }
}
