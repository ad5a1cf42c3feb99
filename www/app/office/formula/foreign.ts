import { colName, MOST_COLUMNS, MOST_ROWS } from '../book';

const SHEET = String.raw`(?:'(?:[^']|'')+'|[\p{L}\d_.]+(?::[\p{L}\d_.]+)?)!`;
const NAME = String.raw`[\p{L}\d_.$]+`;
const whole = (part: string) => String.raw`(?<![\p{L}\d_.$])(\$?${part}):(\$?${part})(?![\p{L}\d_.(])`;

/** Quoted texts, which stay as they are, cells of other sheets, whole columns and whole rows. */
const FOREIGN = new RegExp(`"[^"]*"|(${SHEET}${NAME}(?::${NAME})?)|${whole('[a-z]{1,3}')}|${whole(String.raw`\d+`)}`, 'giu');

/**
 * A formula of another program, without what we can't read in it but with all that it names in its own sheet: its result may
 * have come with the file, and holds until something of that changes.
 */
export function simplified(formula: string): string {
  if (!/[!:]/.test(formula)) return formula;
  return formula.replace(FOREIGN, (found, elsewhere, column, lastColumn, row, lastRow) => {
    if (elsewhere) return '0';
    if (column) return `${column}1:${lastColumn}${MOST_ROWS}`;
    return row ? `A${row}:${colName(MOST_COLUMNS - 1)}${lastRow}` : found;
  });
}

export const namesOthers = (formula: string): boolean =>
  formula.includes('!') && [...formula.matchAll(FOREIGN)].some(([, elsewhere]) => elsewhere);
