import { type CellPlace, colIndex, colName } from '../../book';
import { tooLarge } from './failures';

/** A formula of thousands of characters, shared by millions of cells, would fill the memory. */
const MOST_LENGTH = 64 * 1024 * 1024;

/** Formulas that a file spells out for their first cell alone. */
export class SharedFormulas {
  private readonly first = new Map<string, CellPlace & { formula: string }>();
  private length = 0;

  keep(id: string, formula: string, { c, r }: CellPlace): void {
    this.first.set(id, { formula, c, r });
  }

  /** The formula as another cell of its group has it: its references move with the cell. */
  at(id: string, { c, r }: CellPlace): string {
    const first = this.first.get(id);
    if (!first) return '';
    const formula = moved(first.formula, c - first.c, r - first.r);
    this.length += formula.length;
    if (this.length > MOST_LENGTH) throw tooLarge();
    return formula;
  }
}

/** Quoted texts, names of sheets and columns in quotes or brackets, and words; of these, functions and sheets go up to their "(" or "!". */
const WORDS = /"[^"]*"|'[^']*'|\[[^\]]*\]|[\p{L}\d_.$]+(?:\s*\(|!)?/gu;
const REFERENCE = /^(?:(\$?)([a-z]{1,3}))?(?:(\$?)(\d+))?$/i;

function moved(formula: string, columns: number, rows: number): string {
  return formula.replace(WORDS, (word, offset: number) => {
    const reference = REFERENCE.exec(word);
    if (!reference) return word;
    const [, fixedColumn = '', letters = '', fixedRow = '', digits = ''] = reference;
    // "A" and "1" are references only in "A:C" and "1:3".
    const between = formula[offset - 1] === ':' || formula[offset + word.length] === ':';
    if ((!letters || !digits) && !between) return word;
    const column = letters && !fixedColumn ? colIndex(letters) + columns : 0;
    const row = digits && !fixedRow ? Number(digits) + rows : 1;
    if (column < 0 || row < 1) return '#REF!';
    return fixedColumn + (letters && !fixedColumn ? colName(column) : letters) + fixedRow + (digits && !fixedRow ? row : digits);
  });
}
