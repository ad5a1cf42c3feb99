import type { BookSheet } from '../book';
import { followed, type Reference, withReferences } from './references';

/** The sheets of a book by the names that they had in its file, in small letters; null for those that are gone. */
export type Origins = ReadonlyMap<string, BookSheet | null>;

/** A formula of the file, after all moves and with the new names of sheets. `owner` is the sheet that it belongs to. */
export const formulaAfter = (formula: string, origins: Origins, owner?: BookSheet): string =>
  withReferences(formula, (reference) => {
    const sheet = reference.sheet === null ? owner : origins.get(reference.sheet.toLowerCase());
    // A sheet that isn't in this book belongs to another file, and its reference stays as it is.
    if (!sheet) return sheet === null ? null : reference;
    let now: Reference | null = reference;
    for (const move of sheet.moves) if (now && 'axis' in move) now = followed(now, move);
    return now?.sheet && sheet.name !== sheet.part?.name ? { ...now, sheet: sheet.name } : now;
  });

/** A name of the file, or one of a table with a column in brackets, perhaps only of the formula's own row. */
const NAMES = /"[^"]*"|(?<![\p{L}\d_.$!'])([\p{L}_][\p{L}\d_.]*)(\[(?:[^[\]]|\[[^\]]*\])*\])?(?![\p{L}\d_.(!])/gu;

/** A formula with cells in place of the names that a file gives them. `row` is its own, from 0. */
export const withoutNames = (formula: string, row: number, names: ReadonlyMap<string, string>, origins: Origins): string =>
  formula.replace(NAMES, (piece, name?: string, column = '') => {
    const key = `${name}${column.replace(/^\[\[#This Row\],(\[[^\]]*\])\]$/i, '$1@')}`.toLowerCase();
    const cells = name && names.get(key);
    if (!cells) return piece;
    const now = formulaAfter(cells, origins);
    // Of a column, a formula beside it means the cell in its own row.
    return key.endsWith('@') ? now.replace(/\d+:.*$/, String(row + 1)) : now;
  });
