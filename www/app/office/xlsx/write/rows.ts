import { addr, type BookSheet, type Cell, type CellPlace, lackOf } from '../../book';
import { type Engines, errorInFile, isError, isUnknown, type Scalar, type SheetEngine } from '../../formula';
import { xmlEsc } from '../../xml';
import { oldResult } from '../oldresult';
import { fileFormula } from './formula';
import type { Styles } from './styles';

/** What the sheets of a file have in common. */
export interface Shared {
  styles: Styles;
  /** The sheets' names in the file. */
  names: readonly string[];
  engines: Engines;
  /** By how much the file's numbers of days are smaller than usual: some files count from 1904. */
  days: number;
  /** Collects the numbers of the shared texts that are still in use. */
  texts: Set<number>;
  /** Whether the book has a file, with tables and links of its own that formulas may name. */
  inFile: boolean;
}

const TAG = /<(?:[\w.-]+:)?(?:row|c)((?:\s[^>]*?)?)(\/)?>/y;
const CONTENT = /[\s\S]*?(?=<\/(?:[\w.-]+:)?c\s*>)/y;
const FORMULA = /<((?:[\w.-]+:)?)f(?:\s[^>]*?)?(?:\/>|>[\s\S]*?<\/\1f\s*>)/;
/** What is written anew for every row and cell. */
const PLACE = /\s(?:r|s|spans|customFormat)\s*=\s*(?:"[^"]*"|'[^']*')/g;
const TYPE = /\st\s*=\s*["']([^"']*)["']/;

/** The attributes of a row or cell in its file. What follows them begins at `TAG.lastIndex`, unless there is nothing. */
function attributesAt(source: string, at: number | undefined): { attributes: string; isEmpty: boolean } {
  TAG.lastIndex = at ?? source.length;
  const [, attributes = '', empty] = TAG.exec(source) ?? [];
  return { attributes, isEmpty: !!empty };
}

/** What a cell has in its file. */
function pieceAt(source: string, at: number): { attributes: string; content: string } {
  const { attributes, isEmpty } = attributesAt(source, at);
  CONTENT.lastIndex = TAG.lastIndex;
  return { attributes: attributes.replace(PLACE, ''), content: isEmpty ? '' : (CONTENT.exec(source)?.[0] ?? '') };
}

/** The rows of a sheet. `source` is its part of the file: what nobody has touched comes from there. `styleOf` tells the looks of columns. */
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
      // A cell that is new to the file takes the look of its row or column.
      const s = shared.styles.numberOf(cell) || (cell.s === undefined ? rowStyle || styleOf(c) : 0);
      parts.push(`<c r="${addr(c, r)}"${s ? ` s="${s}"` : ''}`, cellAfterLook(cell, { c, r }, source, engine, shared));
    }
    parts.push('</row>');
    yield;
  }
  return parts;
}

/** The rest of a cell after its address and look: as it is in the file, or written anew. */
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
  // What can't be a formula in a file stays a text if somebody has typed it here, else the result that came with it.
  if (formula === null) return constant(cell.fileF === undefined ? `=${cell.f}` : cell.v, lacks);
  const others = piece?.attributes.replace(TYPE, '') ?? '';
  if (engine.isOpen(c, r) || isUnknown(result)) return `${others}>${formulaTag(cell, formula)}${oldResult(result, lacks)}</c>`;
  return others + computed(formulaTag(cell, formula), result, lacks);
}

/** The same for a cell without a formula that is written anew. */
function constant(value: Cell['v'], days: number): string {
  if (value === undefined) return '/>';
  if (typeof value === 'number') return `><v>${value - days}</v></c>`;
  const error = errorInFile(value);
  return error ? ` t="e"><v>${error}</v></c>` : ` t="inlineStr"><is><t xml:space="preserve">${xmlEsc(value)}</t></is></c>`;
}

const formulaTag = ({ fileArray }: Cell, formula: string): string =>
  `<f${fileArray ? ` t="array" ref="${xmlEsc(fileArray)}"` : ''}>${xmlEsc(formula)}</f>`;

/** The same for a cell with a formula, which stands beside its result. */
function computed(formula: string, result: Scalar, days: number): string {
  if (typeof result === 'boolean') return ` t="b">${formula}<v>${Number(result)}</v></c>`;
  // Other programs pass over a text in their totals. An error that they don't know they have to find themselves.
  const error = errorInFile(result);
  if (error || isError(result)) return error ? ` t="e">${formula}<v>${error}</v></c>` : `>${formula}</c>`;
  if (typeof result === 'string') return ` t="str">${formula}<v>${xmlEsc(result)}</v></c>`;
  return Number.isFinite(result) ? `>${formula}<v>${result - days}</v></c>` : ` t="e">${formula}<v>#NUM!</v></c>`;
}
