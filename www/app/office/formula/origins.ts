import { type BookSheet, covers, movedArea } from '../book';
import { areaOf, followed, type Reference, stepped, withReferences } from './references';

/** The sheets of a book by their former names in the file, in lower case. Null for deleted ones. */
export type Origins = ReadonlyMap<string, BookSheet | null>;

/**
 * A formula from the file after all moves, with the new names of sheets. `owner` is its sheet. With `inTable`, it refers to a part of a
 * table, which stays in place when cells are cut out of it.
 */
export const formulaAfter = (formula: string, origins: Origins, owner?: BookSheet, inTable = false): string =>
  withReferences(formula, (reference) => {
    const sheet = reference.sheet === null ? owner : origins.get(reference.sheet.toLowerCase());
    // An unknown sheet belongs to another file, so the reference stays as it is.
    if (!sheet) return sheet === null ? null : reference;
    const found = placeNow(reference, sheet, inTable);
    if (!found) return null;
    const { now } = found;
    const isNamed = reference.sheet !== null && sheet.name !== sheet.part?.name;
    return isNamed || found.sheet !== sheet ? { ...now, sheet: found.sheet.name } : now;
  });

/** The present place of the cells that a reference in the file meant. Null when they were removed. */
function placeNow(reference: Reference, sheet: BookSheet, inTable: boolean): { now: Reference; sheet: BookSheet } | null {
  let now: Reference | null = reference;
  let table = inTable ? sheet.part?.tables.find((area) => covers(area, areaOf(reference))) : undefined;
  for (let i = 0; now && i < sheet.moves.length; i++) {
    const move = sheet.moves[i];
    if ('axis' in move) now = followed(now, move);
    const isMoved: boolean = !!now && 'steps' in move && covers(move.cut, table ?? areaOf(now));
    table = (table && movedArea(table, move)) ?? table;
    if (!now || !('steps' in move) || !isMoved) continue;
    now = stepped(now, move.steps);
    if (!move.into) continue;
    // From here on, the cells follow the moves of the other sheet.
    if (!move.into.sheet) return null;
    ({ sheet } = move.into as { sheet: BookSheet });
    i = move.into.since - 1;
  }
  return now && { now, sheet };
}

/** A named area, or a table with a column in brackets, perhaps only of the formula's own row. */
const NAMES = /"[^"]*"|(?<![\p{L}\d_.$!'])([\p{L}_][\p{L}\d_.]*)(\[(?:[^[\]]|\[[^\]]*\])*\])?(?![\p{L}\d_.(!])/gu;

/** Replaces named areas in a formula by their cells. `row` is the formula's own row, from 0. */
export const withoutNames = (formula: string, row: number, names: ReadonlyMap<string, string>, origins: Origins): string =>
  formula.replace(NAMES, (piece, name?: string, column = '') => {
    const key = `${name}${column.replace(/^\[\[#This Row\],(\[[^\]]*\])\]$/i, '$1@')}`.toLowerCase();
    const cells = name && names.get(key);
    if (!cells) return piece;
    const now = formulaAfter(cells, origins, undefined, !!column);
    // `[#This Row]` means the cell of the column in the formula's own row.
    return key.endsWith('@') ? now.replace(/\d+:.*$/, String(row + 1)) : now;
  });
