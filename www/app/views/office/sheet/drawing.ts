/*
 * Prepares what the grid shows: the heading row for a range of columns, and the text, class names,
 * fill and note of one cell. Both functions read the selection as it is at the call, so their
 * results are outdated once it changes.
 */
import { colour, type Html, html } from '#kit/html';
import { colName, shown } from '#office/book';
import { type Columns, USUAL_WIDTH } from './columns';
import type { Look } from './gridrow';
import { noteAt } from './notes';
import type { OpenBook } from './openbook';

/** Longer texts are cut: no column shows more, and the layout of a long text takes time. */
const MOST_SIGNS = 300;

/** The column headings. */
export const drawHeads = ({ selection }: OpenBook, first: number, end: number, columns: Columns): Html => html`
  <tr role="row"><th class="cn"><span class="unseen">Номера строк</span></th>${Array.from({ length: end - first }, (_, i) => {
    const c = first + i;
    const width = columns.width(c);
    return html`<th role="columnheader" aria-colindex="${c + 1}" class="${c === selection.active.c && 'hl'}"
      ${width !== USUAL_WIDTH && html`style="width:${width}px"`}>${colName(c)}<i class="rz"></i></th>`;
  })}</tr>`;

export function lookOf(book: OpenBook, c: number, r: number): Look {
  const { sheet, selection } = book;
  const { active, area } = selection;
  const cell = sheet.cells.at(c, r);
  const value = cell ? book.valueInTime(c, r) : '';
  // Each mark brings its own leading space, and the first one is cut off at the end: ' in sel'
  // becomes 'in sel'.
  let marks = '';
  if (r >= area.top && r <= area.bottom && c >= area.left && c <= area.right) marks += ' in';
  if (r === active.r && c === active.c) marks += ' sel';
  if (typeof value === 'number') marks += ' num';
  // Only a formula's result counts as an error, so a typed text such as '#1' isn't marked.
  if (cell?.f && typeof value === 'string' && value.startsWith('#')) marks += ' err';
  if (cell?.f && book.isOld(c, r)) marks += ' old';
  if (cell?.b) marks += ' b';
  if (sheet.hiddenColumns.has(c) || sheet.cells.isHidden(r)) marks += ' off';
  const note = noteAt(sheet, c, r);
  if (note) marks += ' noted';
  // The cut affects only the drawn text; the cell keeps its full content.
  return { text: shown(value, cell).slice(0, MOST_SIGNS), marks: marks.slice(1), fill: colour(cell?.bg), note };
}
