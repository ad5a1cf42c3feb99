/** The limits of other spreadsheet programs, which call a file with more rows or columns damaged. */
export const MOST_COLUMNS = 16_384;
export const MOST_ROWS = 1_048_576;

/** A cell by its column and row, both from 0. */
export interface CellPlace {
  c: number;
  r: number;
}

const A = 65;
const DOLLAR = 36;

/** 0 → "A", 26 → "AA" */
export function colName(index: number): string {
  let name = '';
  for (let n = index + 1; n > 0; n = Math.floor((n - 1) / 26)) name = String.fromCharCode(A + ((n - 1) % 26)) + name;
  return name;
}

/** "AA" → 26. Takes letters only, of either case. */
export function colIndex(letters: string): number {
  let n = 0;
  for (let i = 0; i < letters.length; i++) n = n * 26 + letterValue(letters.charCodeAt(i));
  return n - 1;
}

/** Column 0, row 0 → "A1" */
export const addr = (c: number, r: number): string => colName(c) + (r + 1);

/**
 * "$B$3" → column 1, row 2; null if the text isn't the address of one cell. Files have millions of addresses, so this reads character
 * codes, which is faster than a pattern.
 */
export function parseAddr(text: string): CellPlace | null {
  let at = text.charCodeAt(0) === DOLLAR ? 1 : 0;
  let column = 0;
  const letters = at;
  for (let value = letterValue(text.charCodeAt(at)); value; value = letterValue(text.charCodeAt(++at))) column = column * 26 + value;
  if (at === letters) return null;
  if (text.charCodeAt(at) === DOLLAR) at++;
  if (at === text.length) return null;
  let row = 0;
  for (; at < text.length; at++) {
    const digit = text.charCodeAt(at) - 48;
    if (!(digit >= 0 && digit <= 9)) return null;
    row = row * 10 + digit;
  }
  return Number.isSafeInteger(row) && Number.isSafeInteger(column) ? { c: column - 1, r: row - 1 } : null;
}

/** A and a → 1, Z → 26, anything else → 0. */
function letterValue(code: number): number {
  const value = (code & ~32) - A + 1;
  return code >= A && value >= 1 && value <= 26 ? value : 0;
}
