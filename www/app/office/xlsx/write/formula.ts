import type { Cell } from '../../book';
import { isWellFormed, toFileFormula } from '../../formula';

/**
 * A cell's formula as it stands in a file. Null when other programs would call the whole file damaged because of it:
 * the cell is then written without.
 */
export function fileFormula({ f = '', fileF }: Cell, sheets: readonly string[]): string | null {
  if (fileF !== undefined) return isWhole(fileF, sheets) ? fileF : null;
  return isWellFormed(f, sheets) ? toFileFormula(f) : null;
}

const SHEET = /(?<!#)(?:'((?:[^']|'')+)'|([\p{L}\d_.]+(?::[\p{L}\d_.]+)?))!/gu;

/** Whether all that a file's own formula refers to is still there: sheets may have gone, tables and other files aren't carried over. */
function isWhole(formula: string, sheets: readonly string[]): boolean {
  const references = formula.replace(/"[^"]*"/g, '');
  if (references.includes('[')) return false;
  if (!references.includes('!')) return true;
  const known = new Set(sheets.map((name) => name.toLowerCase()));
  return [...references.matchAll(SHEET)].every(([, quoted, plain]) =>
    (quoted?.replaceAll("''", "'") ?? plain).split(':').every((name) => known.has(name.toLowerCase())),
  );
}
