import { addr, type BookSheet, type Cell } from '../../book';
import { isUnknown, makeEngine, type Scalar, type SheetEngine } from '../../formula';
import { xmlEsc } from '../../xml';
import { fileFormula } from './formula';
import type { StyleTable } from './styles';

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';

/** What the sheets of a file have in common. */
interface Shared {
  styles: StyleTable;
  /** The sheets' names in the file. */
  names: readonly string[];
  sheets: readonly BookSheet[];
}

/** The part of the file that holds a sheet. */
export function* writeSheet(sheet: BookSheet, { styles, names, sheets }: Shared): Generator<void, string> {
  const engine = makeEngine(sheet, sheets);
  const isOpen = yield* hangsOnOthers(sheet, engine);
  const { cols, rows } = sheet.cells.extent();
  const parts = [
    `<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONS}"><dimension ref="A1:${addr(Math.max(cols, 1) - 1, Math.max(rows, 1) - 1)}"/>`,
    '<sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/>',
    columns(sheet.colW),
    '<sheetData>',
  ];
  for (const { r, cols, cells } of sheet.cells.rows()) {
    if (!cells.length) continue;
    parts.push(`<row r="${r + 1}">`);
    for (const [i, cell] of cells.entries()) {
      const style = styles.numberOf(cell);
      const result = engine.at(cols[i], r);
      const isKnown = !isOpen || engine.isFromFile(cols[i], r);
      const content = cell.f ? computed(cell, isKnown ? result : undefined, names) : constant(cell.v);
      parts.push(`<c r="${addr(cols[i], r)}"${style ? ` s="${style}"` : ''}${content}`);
    }
    parts.push('</row>');
    yield;
  }
  parts.push('</sheetData>', merges(sheet.merges), '</worksheet>');
  return parts.join('');
}

/**
 * Whether there is something that only other programs can compute, and that they have to compute anew. Some believe every result
 * that stands in a file, so then it has none but theirs: all others may hang on what is missing.
 */
function* hangsOnOthers(sheet: BookSheet, engine: SheetEngine): Generator<void, boolean> {
  for (const { r, cols, cells } of sheet.cells.rows()) {
    for (const [i, { fileF }] of cells.entries()) if (fileF !== undefined && isUnknown(engine.at(cols[i], r))) return true;
    yield;
  }
  return false;
}

function columns(widths: Map<number, number>): string {
  if (!widths.size) return '';
  const list = [...widths].sort(([a], [b]) => a - b);
  const items = list.map(([index, pixels]) => {
    const width = Math.max(2, (pixels - 10) / 7.2).toFixed(2);
    return `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`;
  });
  return `<cols>${items.join('')}</cols>`;
}

function merges(ranges: string[]): string {
  if (!ranges.length) return '';
  return `<mergeCells count="${ranges.length}">${ranges.map((range) => `<mergeCell ref="${xmlEsc(range)}"/>`).join('')}</mergeCells>`;
}

/** The rest of a cell after its address and style. */
function constant(value: Cell['v']): string {
  if (value === undefined) return '/>';
  if (typeof value === 'number') return `><v>${value}</v></c>`;
  return ` t="inlineStr"><is><t xml:space="preserve">${xmlEsc(value)}</t></is></c>`;
}

/** The same for a cell with a formula, which stands beside its result if that is known. */
function computed(cell: Cell, result: Scalar | undefined, names: readonly string[]): string {
  const formula = fileFormula(cell, names);
  // What can't be a formula in a file stays a text if somebody has typed it here, else the result that came with it.
  if (formula === null) return constant(cell.fileF === undefined ? `=${cell.f}` : cell.v);
  const array = cell.fileArray ? ` t="array" ref="${xmlEsc(cell.fileArray)}"` : '';
  const written = `<f${array}>${xmlEsc(formula)}</f>`;
  if (result === undefined) return `>${written}</c>`;
  if (typeof result === 'boolean') return ` t="b">${written}<v>${Number(result)}</v></c>`;
  if (typeof result === 'string') return ` t="str">${written}<v>${xmlEsc(result)}</v></c>`;
  return Number.isFinite(result) ? `>${written}<v>${result}</v></c>` : ` t="e">${written}<v>#NUM!</v></c>`;
}
