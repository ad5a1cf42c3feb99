/*
 * Brings the column widths and merged areas of a sheet's XML up to date. The file's column
 * elements, which may each cover a range, are first spread out to one entry per column and shifted
 * by the sheet's moves. They are then compared with the present widths and joined to ranges again.
 * The same spread-out list later tells which style an empty cell takes from its column.
 */
import { type BookSheet, MOST_COLUMNS } from '../../book';
import { append, create } from '../package';
import { elements } from '../read/xml';
import { pixelsOf, widthOf } from '../widths';

/** The file's elements for columns, after all moves. */
function columnsAfter(root: Element, { moves }: BookSheet): (Element | undefined)[] {
  const columns: (Element | undefined)[] = [];
  for (const column of elements(root, 'col')) {
    // A range may reach beyond the columns that a book can have; the limit also bounds the loop.
    const last = Math.min(Number(column.getAttribute('max')), MOST_COLUMNS);
    for (let c = Math.max(Number(column.getAttribute('min')), 1); c <= last; c++) columns[c - 1] = column;
  }
  for (const move of moves) {
    if (!('axis' in move) || move.axis !== 'c' || move.at >= columns.length) continue;
    // An inserted column has no element, so it takes neither width nor style from its neighbours.
    if (move.by > 0) columns.splice(move.at, 0, undefined);
    else columns.splice(move.at, 1);
  }
  return columns.slice(0, MOST_COLUMNS);
}

/** Writes changed widths. Hidden columns stay hidden. Returns the styles that columns give to empty cells. */
export function writeColumns(root: Element, sheet: BookSheet): (c: number) => number {
  const columns = columnsAfter(root, sheet);
  const list: Element[] = [];
  const count = Math.max(columns.length, ...[...sheet.colW.keys()].map((c) => c + 1));
  for (let c = 0; c < count; c++) {
    const column = columns[c];
    const pixels = sheet.colW.get(c);
    // Compared in pixels, so a width that only differs by rounding keeps the file's number: 11.94
    // gives 96 again. Without an element the comparison is with NaN, so any width counts as
    // changed.
    const isChanged = pixels !== undefined && pixels !== pixelsOf(Number(column?.getAttribute('width')));
    if (!column && !isChanged) continue;
    // A copy, since one element can stand for several columns and is still needed for comparison
    // and styles. It keeps other attributes, such as `hidden`.
    const next = (column?.cloneNode() as Element | undefined) ?? create(root, 'col');
    for (const edge of ['min', 'max']) next.setAttribute(edge, String(c + 1));
    if (isChanged) {
      next.setAttribute('width', widthOf(pixels));
      next.setAttribute('customWidth', '1');
    }
    const last = list.at(-1);
    // Neighbours that share an element in the file still share one.
    if (
      !isChanged &&
      column === columns[c - 1] &&
      last?.getAttribute('max') === String(c) &&
      last.getAttribute('width') === next.getAttribute('width')
    ) {
      // If only column 3 of a range 1 to 5 has changed, the result is 1 to 2, 3, and 4 to 5: the
      // different width keeps 4 from joining 3.
      last.setAttribute('max', String(c + 1));
    } else list.push(next);
  }
  const [before] = elements(root, 'cols');
  if (list.length) {
    const cols = before ?? create(root, 'cols');
    cols.replaceChildren(...list);
    if (!before) elements(root, 'sheetData')[0].before(cols);
  } else before?.remove();
  return (c) => Number(columns[c]?.getAttribute('style') ?? 0);
}

/**
 * Replaces the whole list by `areas`, such as "A1:C1". Without any, the element goes too, so that
 * no empty list stays.
 */
export function writeMerges(root: Element, areas: readonly string[]): void {
  let [list] = elements(root, 'mergeCells');
  if (!areas.length) return list?.remove();
  if (!list) elements(root, 'sheetData')[0].after((list = create(root, 'mergeCells')));
  list.replaceChildren();
  for (const ref of areas) append(list, 'mergeCell', { ref });
  list.setAttribute('count', String(areas.length));
}
