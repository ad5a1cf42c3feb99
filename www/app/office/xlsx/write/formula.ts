import type { Cell } from '../../book';
import { isWellFormed, toFileFormula } from '../../formula';

/**
 * A cell's formula as it stands in a file. Null when other programs would call the whole file damaged because of it:
 * the cell is then written without.
 */
export function fileFormula({ f = '', fileF }: Cell, sheets: readonly string[], inFile: boolean): string | null {
  if (fileF !== undefined) return isWhole(fileF, sheets, inFile) ? fileF : null;
  return isWellFormed(f, sheets) ? toFileFormula(f) : null;
}

const SHEET = /(?<![#\]\p{L}\d_.])(?:'((?:[^']|'')+)'|([\p{L}\d_.]+(?::[\p{L}\d_.]+)?))!/gu;

/** Whether all that a file's own formula refers to is still there: sheets may have gone, and only within its file it has tables and other files. */
function isWhole(formula: string, sheets: readonly string[], inFile: boolean): boolean {
  const references = formula.replace(/"[^"]*"/g, '');
  if (references.includes('[') && !inFile) return false;
  if (!references.includes('!')) return true;
  const known = new Set(sheets.map((name) => name.toLowerCase()));
  return [...references.matchAll(SHEET)].every(([, quoted, plain]) =>
    (quoted?.replaceAll("''", "'") ?? plain).split(':').every((name) => name.includes('[') || known.has(name.toLowerCase())),
  );
}
