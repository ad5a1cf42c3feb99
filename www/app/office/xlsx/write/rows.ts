import { addr, type BookSheet, type Cell, type CellPlace, lackOf } from '../../book';
import { type Engines, errorInFile, isError, isUnknown, type Scalar, type SheetEngine } from '../../formula';
import { xmlEsc } from '../../xml';
import { oldResult } from '../oldresult';
import { fileFormula } from './formula';
import type { Styles } from './styles';

/** What all sheets of a file share. */
export interface Shared {
  styles: Styles;
  /** The names of sheets in the file. */
  names: readonly string[];
  engines: Engines;
  /** The days to subtract from dates, for files that count from 1904. */
  days: number;
  /** Collects the numbers of the shared texts in use. */
  texts: Set<number>;
  /** Whether the book was read from a file, whose tables and links formulas may use. */
  inFile: boolean;
}

const TAG = /<(?:[\w.-]+:)?(?:row|c)((?:\s[^>]*?)?)(\/)?>/y;
const CONTENT = /[\s\S]*?(?=<\/(?:[\w.-]+:)?c\s*>)/y;
const FORMULA = /<((?:[\w.-]+:)?)f(?:\s[^>]*?)?(?:\/>|>[\s\S]*?<\/\1f\s*>)/;
/** The attributes of rows and cells that are always written anew. */
const PLACE = /\s(?:r|s|spans|customFormat)\s*=\s*(?:"[^"]*"|'[^']*')/g;
const TYPE = /\st\s*=\s*["']([^"']*)["']/;

/** The attributes of a row or cell in the file. Its content begins at `TAG.lastIndex`. */
function attributesAt(source: string, at: number | undefined): { attributes: string; isEmpty: boolean } {
  TAG.lastIndex = at ?? source.length;
  const [, attributes = '', empty] = TAG.exec(source) ?? [];
  return { attributes, isEmpty: !!empty };
}

/** The attributes and content of a cell in the file. */
function pieceAt(source: string, at: number): { attributes: string; content: string } {
  const { attributes, isEmpty } = attributesAt(source, at);
  CONTENT.lastIndex = TAG.lastIndex;
  return { attributes: attributes.replace(PLACE, ''), content: isEmpty ? '' : (CONTENT.exec(source)?.[0] ?? '') };
}

/**
 * Writes the rows of a sheet. `source` is its part of the file, from which unchanged cells are copied. `styleOf` returns the styles of
 * columns.
 */
export function* writeRows(sheet: BookSheet, source: string, styleOf: (c: number) => number, shared: Shared): Generator<void, string[]> {
  const engine = shared.engines.of(sheet);
  const parts: string[] = [];
  for (const { r, file, cols, cells } of sheet.cells.rows()) {
    if (!cells.length && file?.at === undefined) continue;
    const { attributes } = attributesAt(source, file?.at);
    const rowStyle = /\scustomFormat\s*=\s*["'](?:1|true)/.test(attributes) ? Number(/\ss\s*=\s*["'](\d+)/.exec(attributes)?.[1] ?? 0) : 0;
    parts.push(`<row r="${r + 1}"${rowStyle ? ` s="${rowStyle}" customFormat="1"` : ''}${attributes.replace(PLACE, '')}>`);
    for (const [i, cell] of cells.entries()) {
      const c = cols[i];
      // A new cell gets the style of its row or column.
      const s = shared.styles.numberOf(cell) || (cell.s === undefined ? rowStyle || styleOf(c) : 0);
      parts.push(`<c r="${addr(c, r)}"${s ? ` s="${s}"` : ''}`, cellAfterLook(cell, { c, r }, source, engine, shared));
    }
    parts.push('</row>');
    yield;
  }
  return parts;
}

/** The rest of a cell after its address and style: unchanged from the file, or new. */
function cellAfterLook(
  cell: Cell,
  { c, r }: CellPlace,
  source: string,
  engine: SheetEngine,
  { names, days, texts, inFile }: Shared,
): string {
  const piece = cell.at === undefined || !source ? null : pieceAt(source, cell.at);
  const lacks = lackOf(cell.format, days);
  if (!cell.f) {
    if (!piece) return constant(cell.v, lacks);
    if (TYPE.exec(piece.attributes)?.[1] === 's') texts.add(Number(piece.content.replace(/<[^>]*>/g, '')));
    return `${piece.attributes}>${piece.content}</c>`;
  }
  const result = engine.at(c, r);
  const formula = fileFormula(cell, names, inFile);
  if (piece && formula !== null && engine.isFromFile(c, r) && FORMULA.test(piece.content)) {
    return `${piece.attributes}>${piece.content.replace(FORMULA, () => formulaTag(cell, formula))}</c>`;
  }
  // If it can't be saved as a formula, a typed one becomes a text, and one from a file leaves its result.
  if (formula === null) return constant(cell.fileF === undefined ? `=${cell.f}` : cell.v, lacks);
  const others = piece?.attributes.replace(TYPE, '') ?? '';
  if (engine.isOpen(c, r) || isUnknown(result)) return `${others}>${formulaTag(cell, formula)}${oldResult(result, lacks)}</c>`;
  return others + computed(formulaTag(cell, formula), result, lacks);
}

/** Like `cellAfterLook`, for a cell without a formula. */
function constant(value: Cell['v'], days: number): string {
  if (value === undefined) return '/>';
  if (typeof value === 'number') return `><v>${value - days}</v></c>`;
  const error = errorInFile(value);
  return error ? ` t="e"><v>${error}</v></c>` : ` t="inlineStr"><is><t xml:space="preserve">${xmlEsc(value)}</t></is></c>`;
}

const formulaTag = ({ fileArray }: Cell, formula: string): string =>
  `<f${fileArray ? ` t="array" ref="${xmlEsc(fileArray)}"` : ''}>${xmlEsc(formula)}</f>`;

/** Like `cellAfterLook`, for a formula with its result. */
function computed(formula: string, result: Scalar, days: number): string {
  if (typeof result === 'boolean') return ` t="b">${formula}<v>${Number(result)}</v></c>`;
  // Other programs would skip the text of an error in their totals. If they don't know the error, they must find it themselves.
  const error = errorInFile(result);
  if (error || isError(result)) return error ? ` t="e">${formula}<v>${error}</v></c>` : `>${formula}</c>`;
  if (typeof result === 'string') return ` t="str">${formula}<v>${xmlEsc(result)}</v></c>`;
  return Number.isFinite(result) ? `>${formula}<v>${result - days}</v></c>` : ` t="e">${formula}<v>#NUM!</v></c>`;
}
