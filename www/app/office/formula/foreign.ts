import { colName, MOST_COLUMNS, MOST_ROWS } from '../book';
import { ERRORS } from './errors';

const SHEET = String.raw`(?:'(?:[^']|'')+'|[\p{L}\d_.]+(?::[\p{L}\d_.]+)?)!`;
const NAME = String.raw`[\p{L}\d_.$]+`;
const whole = (part: string) => String.raw`(?<![\p{L}\d_.$])(\$?${part}):(\$?${part})(?![\p{L}\d_.(])`;

/** Quoted texts, which stay as they are; removed cells, perhaps with what is left of their address; unknown constants; whole columns and rows; references to other sheets. */
const FOREIGN = new RegExp(
  `"[^"]*"|((?:${SHEET})?#REF!(?:${NAME}(?::${NAME})?)?)|(\\{[^{}]*\\}|#(?:N/A|[a-z]+(?:/0)?[!?]))|(${SHEET})?(?:${whole('[a-z]{1,3}')}|${whole(String.raw`\d+`)})|(${SHEET})(${NAME}(?::${NAME})?)`,
  'giu',
);
const CELLS = /^\$?[a-z]{1,3}\$?\d+(?::\$?[a-z]{1,3}\$?\d+)?$/i;

/** Whether a reference leads to another file, or to several sheets at once. */
const isFar = (sheet: string): boolean => /[[\]]|:/.test(sheet);

/**
 * Simplifies a formula of another program for the parser. Whole columns and rows become the cells in use, and what can't be read becomes 0.
 * `whole`: nothing was left out. `lacks`: references to other sheets or files were.
 */
export function simplified(formula: string): { text: string; whole: boolean; lacks: boolean } {
  let [whole, lacks] = [true, false];
  if (!/[!:{#]/.test(formula)) return { text: formula, whole, lacks };
  const text = formula.replace(FOREIGN, (found, gone, constant, of = '', column, lastColumn, row, lastRow, sheet, name) => {
    if (gone) return ERRORS.gone;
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
