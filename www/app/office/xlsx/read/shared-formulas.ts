import type { CellPlace } from '../../book';
import { carried, withReferences } from '../../formula';
import { tooLarge } from './failures';

/** A formula of thousands of characters, shared by millions of cells, would fill the memory. */
const MOST_LENGTH = 64 * 1024 * 1024;

/** Formulas that the file writes out only for the first cell of a group. */
export class SharedFormulas {
  private readonly first = new Map<string, CellPlace & { formula: string }>();
  private length = 0;

  keep(id: string, formula: string, { c, r }: CellPlace): void {
    this.first.set(id, { formula, c, r });
  }

  /** The formula of another cell in the group. Its references move with the cell. */
  at(id: string, { c, r }: CellPlace): string {
    const first = this.first.get(id);
    if (!first) return '';
    const steps = { c: c - first.c, r: r - first.r };
    const formula = withReferences(first.formula, (reference) => carried(reference, steps));
    this.length += formula.length;
    if (this.length > MOST_LENGTH) throw tooLarge();
    return formula;
  }
}
