import { type Area, type CellPlace, colIndex, colName, type LineMove, MOST_COLUMNS, MOST_ROWS, movedSpan } from '../book';

/** A corner of a reference, from 0. Whole columns have no row, whole rows no column. */
interface Corner {
  c: number | null;
  r: number | null;
  /** Whether "$" fixes the column, and the row. */
  holdsC: boolean;
  holdsR: boolean;
}

export interface Reference {
  sheet: string | null;
  from: Corner;
  /** Equal to `from` for a single cell. */
  to: Corner;
}

const SHEET = String.raw`(?:('(?:[^']|'')+'|(?:\[[^\]]*\])?[\p{L}\d_.]+(?::[\p{L}\d_.]+)?)!)?`;
const CELL = String.raw`\$?[a-z]{1,3}\$?\d+`;
const CELLS = String.raw`(${CELL}(?::${CELL})?|\$?[a-z]{1,3}:\$?[a-z]{1,3}|\$?\d+:\$?\d+)`;

/** References, and also quoted texts and names in brackets, which may look like references. */
const PIECES = new RegExp(String.raw`"[^"]*"|(?<![\p{L}\d_.$#!])${SHEET}${CELLS}(?![\p{L}\d_.!]|\s*\()|'[^']*'|\[[^\]]*\]`, 'giu');
const CORNER = /^(?:(\$?)([a-z]+))?(?:(\$?)(\d+))?$/i;

function readCorner(text: string): Corner {
  const [, holdsC, letters, holdsR, digits] = CORNER.exec(text)!;
  return { c: letters ? colIndex(letters) : null, r: digits ? Number(digits) - 1 : null, holdsC: !!holdsC, holdsR: !!holdsR };
}

const spelled = ({ c, r, holdsC, holdsR }: Corner): string =>
  (c === null ? '' : (holdsC ? '$' : '') + colName(c)) + (r === null ? '' : (holdsR ? '$' : '') + (r + 1));

const isPlain = (name: string): boolean => /^[\p{L}_][\p{L}\d_]*$/u.test(name) && !/^(?:[a-z]{1,3}\d+|r\d*c?\d*|c\d*)$/i.test(name);

/** The name of a sheet as it stands before a reference. */
const prefixOf = (sheet: string): string => `${isPlain(sheet) ? sheet : `'${sheet.replaceAll("'", "''")}'`}!`;

/** Replaces the references in a formula. `change` returns the new reference, or null when its cells were removed. */
export function withReferences(formula: string, change: (reference: Reference) => Reference | null): string {
  return formula.replace(PIECES, (piece, quoted?: string, cells?: string) => {
    if (!cells) return piece;
    const [first, last] = cells.split(':');
    const from = readCorner(first);
    const sheet = quoted?.replace(/^'|'$/g, '').replaceAll("''", "'") ?? null;
    const before: Reference = { sheet, from, to: last ? readCorner(last) : from };
    const after = change(before);
    if (after === before) return piece;
    const prefix = after?.sheet === sheet ? piece.slice(0, piece.length - cells.length) : after?.sheet ? prefixOf(after.sheet) : '';
    return prefix + (after ? spelled(after.from) + (last ? `:${spelled(after.to)}` : '') : '#REF!');
  });
}

/** A word that is neither a function nor a boolean. */
const NAME = /(?<![\p{L}\d_.])(?!(?:true|false|истина|ложь)(?![\p{L}\d_.]))[\p{L}_][\p{L}\d_.]*(?![\p{L}\d_.]|\s*\()/iu;

/** Whether a formula refers to named areas. */
export const hasNames = (formula: string): boolean => NAME.test(formula.replace(PIECES, '').replace(/#[\w/]+/g, ''));

export function areaOf({ from, to }: Reference): Area {
  const span = (a: number | null, b: number | null, most: number) =>
    a === null || b === null ? [0, most - 1] : [Math.min(a, b), Math.max(a, b)];
  const [left, right] = span(from.c, to.c, MOST_COLUMNS);
  const [top, bottom] = span(from.r, to.r, MOST_ROWS);
  return { from: { c: left, r: top }, to: { c: right, r: bottom } };
}

/** Moves a reference by some columns and rows. */
export function stepped(reference: Reference, { c, r }: CellPlace): Reference {
  const step = (corner: Corner): Corner => ({
    ...corner,
    c: corner.c === null ? null : corner.c + c,
    r: corner.r === null ? null : corner.r + r,
  });
  return { ...reference, from: step(reference.from), to: step(reference.to) };
}

/** The reference after a row or column was inserted or removed on its sheet. */
export function followed(reference: Reference, move: LineMove): Reference | null {
  const { from, to } = reference;
  const { axis } = move;
  const [a, b] = [from[axis], to[axis]];
  if (a === null || b === null) return reference;
  const span = movedSpan([Math.min(a, b), Math.max(a, b)], move);
  if (!span) return null;
  const [first, last] = a <= b ? span : [span[1], span[0]];
  return first === a && last === b ? reference : { ...reference, from: { ...from, [axis]: first }, to: { ...to, [axis]: last } };
}

/** The reference after its formula was copied to another cell. Parts with "$" stay. */
export function carried(reference: Reference, { c: columns, r: rows }: CellPlace): Reference | null {
  const carry = (corner: Corner): Corner => ({
    ...corner,
    c: corner.c === null || corner.holdsC ? corner.c : corner.c + columns,
    r: corner.r === null || corner.holdsR ? corner.r : corner.r + rows,
  });
  const [from, to] = [carry(reference.from), carry(reference.to)];
  const exists = ({ c, r }: Corner) => (c === null || (c >= 0 && c < MOST_COLUMNS)) && (r === null || (r >= 0 && r < MOST_ROWS));
  return exists(from) && exists(to) ? { ...reference, from, to } : null;
}
