import type { Cell } from '../../book';
import { isWellFormed, toFileFormula } from '../../formula';

/** The formula of a cell in its file. Null when other programs would call the file damaged because of it; only the value is saved then. */
export function fileFormula({ f = '', fileF }: Cell, sheets: readonly string[], inFile: boolean): string | null {
  if (fileF !== undefined) return isWhole(fileF, sheets, inFile) ? fileF : null;
  return isWellFormed(f, sheets) ? toFileFormula(f) : null;
}

const SHEET = /(?<![#\]\p{L}\d_.])(?:'((?:[^']|'')+)'|([\p{L}\d_.]+(?::[\p{L}\d_.]+)?))!/gu;

/**
 * Whether everything still exists that a formula from a file refers to. Sheets may have been deleted, and outside its own file the formula
 * has no tables or linked files.
 */
function isWhole(formula: string, sheets: readonly string[], inFile: boolean): boolean {
  const references = formula.replace(/"[^"]*"/g, '');
  if (references.includes('[') && !inFile) return false;
  if (!references.includes('!')) return true;
  const known = new Set(sheets.map((name) => name.toLowerCase()));
  return [...references.matchAll(SHEET)].every(([, quoted, plain]) =>
    (quoted?.replaceAll("''", "'") ?? plain).split(':').every((name) => name.includes('[') || known.has(name.toLowerCase())),
  );
}
