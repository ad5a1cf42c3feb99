import { colIndex, colName } from '../book';

interface Place {
  c: number;
  r: number;
}

/** A formula of thousands of characters, shared by millions of cells, would fill the memory. */
const MOST_LENGTH = 64 * 1024 * 1024;

/** Formulas that a file spells out for their first cell alone. */
export class SharedFormulas {
  private readonly first = new Map<string, Place & { formula: string }>();
  private length = 0;

  keep(id: string, formula: string, { c, r }: Place): void {
    this.first.set(id, { formula, c, r });
  }

  /** The formula as another cell of its group has it: its references move with the cell. */
  at(id: string, { c, r }: Place): string {
    const first = this.first.get(id);
    if (!first) return '';
    const formula = moved(first.formula, c - first.c, r - first.r);
    this.length += formula.length;
    if (this.length > MOST_LENGTH) throw new Error('Файл слишком большой');
    return formula;
  }
}

/** Quoted texts, names of sheets and columns in quotes or brackets, and words; of these, functions and sheets go up to their "(" or "!". */
const WORDS = /"[^"]*"|'[^']*'|\[[^\]]*\]|[\w.$\u0400-\u04ff]+(?:\s*\(|!)?/g;
const REFERENCE = /^(\$?)([a-z]{0,3})(\$?)(\d*)$/i;

function moved(formula: string, columns: number, rows: number): string {
  return formula.replace(WORDS, (word, offset: number) => {
    const [, before, letters, between, digits] = REFERENCE.exec(word) ?? [];
    // "A" and "1" are references only in "A:C" and "1:3".
    const whole = !letters || !digits;
    if (before === undefined || (whole && formula[offset - 1] !== ':' && formula[offset + word.length] !== ':')) return word;
    const column = letters && !before ? colIndex(letters) + columns : 0;
    const fixedRow = letters ? between : before || between;
    const row = digits && !fixedRow ? Number(digits) + rows : 1;
    if (column < 0 || row < 1) return '#REF!';
    return before + (letters && !before ? colName(column) : letters) + between + (digits && !fixedRow ? row : digits);
  });
}
