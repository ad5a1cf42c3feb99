import { type CellPlace, MOST_COLUMNS } from './address';
import type { Cell } from './book';
import { type Area, covers, type Move, movedArea } from './moves';

/** With more changed cells than this, any cell may be different. */
const MOST = 2000;

const keyOf = (c: number, r: number): number => r * MOST_COLUMNS + c;

const placeOf = (key: number): CellPlace => ({ c: key % MOST_COLUMNS, r: Math.floor(key / MOST_COLUMNS) });

export const isSame = (a: Cell | undefined, b: Cell | undefined): boolean => a?.v === b?.v && a?.f === b?.f && a?.old === b?.old;

/** The cells whose value or formula differs from the file. */
export class Edits {
  /** The former cells; null when there are too many. */
  private former: Map<number, Cell | undefined> | null = new Map();

  note(c: number, r: number, before: Cell | undefined, next: Cell | undefined): void {
    const { former } = this;
    if (!former) return;
    const key = keyOf(c, r);
    if (!former.has(key)) former.set(key, before);
    else if (isSame(former.get(key), next)) former.delete(key);
    if (former.size > MOST) this.former = null;
  }

  /**
   * The same cells after a move of rows or columns. Cells that were cut and pasted count as new: formulas that depend on them are marked by
   * `afterMove`.
   */
  moved(move: Move): Edits {
    const edits = new Edits();
    edits.former = this.former && new Map();
    for (const [key, cell] of this.former ?? []) {
      const place = placeOf(key);
      const area: Area = { from: place, to: place };
      const isNew = 'steps' in move && (covers(move.cut, area) || covers(move.pasted, area));
      const to = isNew ? undefined : movedArea(area, move)?.to;
      if (to) edits.former!.set(keyOf(to.c, to.r), cell);
    }
    return edits;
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
      const { c, r } = placeOf(key);
      return c >= from.c && c <= to.c && r >= from.r && r <= to.r;
    });
  }

  copy(): Edits {
    const copy = new Edits();
    copy.former = this.former && new Map(this.former);
    return copy;
  }
}
