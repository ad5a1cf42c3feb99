import { colour, type Html, html } from '#kit/html';
import { colName, disp } from '#office/book';
import { type Columns, USUAL_WIDTH } from './columns';
import type { OpenBook } from './openbook';

/** No column shows more of a text, and laying out a long one takes time. */
const MOST_SIGNS = 300;

/** A width that isn't the usual one. */
const width = (columns: Columns, c: number): string | false => columns.width(c) !== USUAL_WIDTH && `width:${columns.width(c)}px;`;

const through = (first: number, end: number): number[] => Array.from({ length: end - first }, (_, i) => first + i);

/** The letters above the columns. */
export const drawHeads = ({ selection }: OpenBook, first: number, end: number, columns: Columns): Html => html`
  <tr role="row"><th class="cn"></th>${through(first, end).map(
    (c) =>
      html`<th role="columnheader" aria-colindex="${c + 1}" class="${c === selection.active.c && 'hl'}" style="${width(columns, c)}">${colName(c)}<i class="rz"></i></th>`,
  )}</tr>`;

/** A row's number and its cells. */
export function drawRow(book: OpenBook, r: number, first: number, end: number, columns: Columns): Html {
  const { active, area } = book.selection;
  const chosen = r >= area.top && r <= area.bottom;
  const cells = through(first, end).map((c) => {
    const marks = [chosen && c >= area.left && c <= area.right && 'in', r === active.r && c === active.c && 'sel'];
    return drawCell(book, { c, r }, marks, width(columns, c));
  });
  return html`<th role="rowheader" class="${r === active.r && 'hl'}">${r + 1}</th>${cells}`;
}

function drawCell({ sheet, engine }: OpenBook, { c, r }: { c: number; r: number }, marks: (string | false)[], width: string | false): Html {
  const cell = sheet.cells.at(c, r);
  const value = cell ? engine.at(c, r) : '';
  if (typeof value === 'number') marks.push('num');
  if (cell?.f && typeof value === 'string' && value.startsWith('#')) marks.push('err');
  if (cell?.b) marks.push('b');
  const fill = colour(cell?.bg);
  const classes = marks.filter(Boolean).join(' ');
  return html`<td role="gridcell" aria-colindex="${c + 1}" ${marks[1] && html`id="of-active"`} ${classes && html`class="${classes}"`}
    ${(width || fill) && html`style="${width}${fill && `--fill:${fill}`}"`}>${disp(value).slice(0, MOST_SIGNS)}</td>`;
}
