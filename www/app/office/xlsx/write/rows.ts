import { addr, type BookSheet, type Cell, isOfDays } from '../../book';
import type { Engines, Scalar } from '../../formula';
import { xmlEsc } from '../../xml';
import { fileFormula } from './formula';
import type { Styles } from './styles';

/** What the sheets of a file have in common. */
export interface Shared {
  styles: Styles;
  /** The sheets' names in the file. */
  names: readonly string[];
  engines: Engines;
  /** What days lack to the usual numbers. */
  days: number;
  /** Collects the numbers of the shared texts that are still in use. */
  texts: Set<number>;
}

const TAG = /<(?:[\w.-]+:)?(?:row|c)((?:\s[^>]*?)?)(\/)?>/y;
const CONTENT = /[\s\S]*?(?=<\/(?:[\w.-]+:)?c\s*>)/y;
const FORMULA = /<((?:[\w.-]+:)?)f(?:\s[^>]*?)?(?:\/>|>[\s\S]*?<\/\1f\s*>)/;
/** What is written anew for every row and cell. */
const PLACE = /\s(?:r|s|spans|customFormat)\s*=\s*(?:"[^"]*"|'[^']*')/g;
const TYPE = /\st\s*=\s*(?:"([^"]*)"|'([^']*)')/;

/** What a row or cell looks like in its file. */
function pieceAt(source: string, at: number): { attributes: string; content: string } {
  TAG.lastIndex = at;
  const [, attributes = '', empty] = TAG.exec(source) ?? [];
  if (empty) return { attributes, content: '' };
  CONTENT.lastIndex = TAG.lastIndex;
  return { attributes, content: CONTENT.exec(source)?.[0] ?? '' };
}

/** The rows of a sheet. `source` is its part of the file: what nobody has touched comes from there. `styleOf` tells the looks of columns. */
export function* writeRows(sheet: BookSheet, source: string, styleOf: (c: number) => number, shared: Shared): Generator<void, string[]> {
  const engine = shared.engines.of(sheet);
  const parts: string[] = [];
  for (const { r, file, cols, cells } of sheet.cells.rows()) {
    const at = file?.at;
    if (!cells.length && at === undefined) continue;
    const own = at === undefined || !source ? '' : rowAttributes(source, at);
    const rowStyle = /\scustomFormat\s*=\s*["'](?:1|true)/.test(own) ? Number(/\ss\s*=\s*["'](\d+)/.exec(own)?.[1] ?? 0) : 0;
    parts.push(`<row r="${r + 1}"${rowStyle ? ` s="${rowStyle}" customFormat="1"` : ''}${own.replace(PLACE, '')}>`);
    for (const [i, cell] of cells.entries()) {
      const c = cols[i];
      const s =
        shared.styles.numberOf(cell.s === undefined ? { ...cell, s: 0 } : cell) || (cell.s === undefined ? rowStyle || styleOf(c) : 0);
      const start = `<c r="${addr(c, r)}"${s ? ` s="${s}"` : ''}`;
      const piece = cell.at === undefined || !source ? null : pieceAt(source, cell.at);
      const rest = piece?.attributes.replace(PLACE, '') ?? '';
      const result = cell.f ? engine.at(c, r) : undefined;
      const isFromFile = !cell.f || engine.isFromFile(c, r);
      if (piece && isFromFile && (!cell.f || FORMULA.test(piece.content))) {
        const formula = cell.f ? fileFormula(cell, shared.names) : '';
        if (formula !== null) {
          if ((TYPE.exec(rest)?.[1] ?? TYPE.exec(rest)?.[2]) === 's') shared.texts.add(Number(piece.content.replace(/<[^>]*>/g, '')));
          parts.push(start, rest, '>', formula ? piece.content.replace(FORMULA, () => formulaTag(cell, formula)) : piece.content, '</c>');
          continue;
        }
      }
      const days = isOfDays(cell.format) ? shared.days : 0;
      parts.push(
        start,
        cell.f ? rest.replace(TYPE, '') : '',
        cell.f ? computed(cell, engine.isOpen(c, r) ? undefined : result, shared.names, days) : constant(cell.v, days),
      );
    }
    parts.push('</row>');
    yield;
  }
  return parts;
}

function rowAttributes(source: string, at: number): string {
  TAG.lastIndex = at;
  return TAG.exec(source)?.[1] ?? '';
}

/** The rest of a cell after its address and look. */
function constant(value: Cell['v'], days: number): string {
  if (value === undefined) return '/>';
  if (typeof value === 'number') return `><v>${value - days}</v></c>`;
  return ` t="inlineStr"><is><t xml:space="preserve">${xmlEsc(value)}</t></is></c>`;
}

const formulaTag = ({ fileArray }: Cell, formula: string): string =>
  `<f${fileArray ? ` t="array" ref="${xmlEsc(fileArray)}"` : ''}>${xmlEsc(formula)}</f>`;

/** The same for a cell with a formula, which stands beside its result if that is known. Some programs believe every result in a file. */
function computed(cell: Cell, result: Scalar | undefined, names: readonly string[], days: number): string {
  const formula = fileFormula(cell, names);
  // What can't be a formula in a file stays a text if somebody has typed it here, else the result that came with it.
  if (formula === null) return constant(cell.fileF === undefined ? `=${cell.f}` : cell.v, days);
  const written = formulaTag(cell, formula);
  if (result === undefined) return `>${written}</c>`;
  if (typeof result === 'boolean') return ` t="b">${written}<v>${Number(result)}</v></c>`;
  if (typeof result === 'string') return ` t="str">${written}<v>${xmlEsc(result)}</v></c>`;
  return Number.isFinite(result) ? `>${written}<v>${result - days}</v></c>` : ` t="e">${written}<v>#NUM!</v></c>`;
}
