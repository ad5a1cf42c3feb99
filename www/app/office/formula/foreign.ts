import { colName, MOST_COLUMNS, MOST_ROWS } from '../book';

const SHEET = String.raw`(?:'(?:[^']|'')+'|[\p{L}\d_.]+(?::[\p{L}\d_.]+)?)!`;
const NAME = String.raw`[\p{L}\d_.$]+`;
const whole = (part: string) => String.raw`(?<![\p{L}\d_.$])(\$?${part}):(\$?${part})(?![\p{L}\d_.(])`;

/** Quoted texts, which stay as they are, constants that we don't know, whole columns and whole rows, and what belongs to other sheets. */
const FOREIGN = new RegExp(
  `"[^"]*"|(\\{[^{}]*\\}|#(?:N/A|[a-z]+(?:/0)?[!?]))|(${SHEET})?(?:${whole('[a-z]{1,3}')}|${whole(String.raw`\d+`)})|(${SHEET})(${NAME}(?::${NAME})?)`,
  'giu',
);
const CELLS = /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i;

/** Other files, and several sheets at once. */
const isFar = (sheet: string): boolean => /[[\]]|:/.test(sheet);

/**
 * A formula of another program, as we can read it: whole columns and rows as the cells that they have. 0 stands for
 * what we can't read, and the rest tells which cells the formula uses. `whole`: nothing is left out. `lacks`: cells of other sheets
 * or files are.
 */
export function simplified(formula: string): { text: string; whole: boolean; lacks: boolean } {
  let [whole, lacks] = [true, false];
  if (!/[!:{#]/.test(formula)) return { text: formula, whole, lacks };
  const text = formula.replace(FOREIGN, (found, constant, of = '', column, lastColumn, row, lastRow, sheet, name) => {
    const isAway = (sheet && !CELLS.test(name)) || isFar(sheet ?? of);
    if (constant || isAway) {
      whole = false;
      lacks ||= isAway;
      return '0';
    }
    if (column) return `${of}${column}1:${lastColumn}${MOST_ROWS}`;
    return row ? `${of}A${row}:${colName(MOST_COLUMNS - 1)}${lastRow}` : found;
  });
  return { text, whole, lacks };
}
