import { h, html } from '#kit/html';
import { type BookSheet, type Corner, type Drawn, spanAfter } from '#office/book';
import { ROW } from './gridrow';
import type { OpenBook } from './openbook';

/** Where something that lies over the cells is after all changes of the sheet. */
function cornersNow({ from, to }: Drawn, { moves }: BookSheet): [Corner, Corner] {
  const [left, right] = spanAfter([from.c, to.c], 'c', moves);
  const [top, bottom] = spanAfter([from.r, to.r], 'r', moves);
  return [
    { ...from, c: left, r: top },
    { ...to, c: right, r: bottom },
  ];
}

/** How many columns and rows a sheet needs for all that lies over its cells. */
export function extentOfDrawn(sheet: BookSheet): { cols: number; rows: number } {
  let [cols, rows] = [0, 0];
  for (const drawn of sheet.part?.drawn ?? []) {
    const [, { c, r }] = cornersNow(drawn, sheet);
    cols = Math.max(cols, c + 1);
    rows = Math.max(rows, r + 1);
  }
  return { cols, rows };
}

const placeOf = ({ what, words }: Drawn): HTMLElement =>
  h(html`
    <div class="of-unseen" title="${what} здесь не показывается, но остаётся в файле">
      <span><b>${what}</b> ${words ? `«${words}»` : 'здесь не показывается'}</span>
    </div>`);

/** Charts, pictures and the like leave a grey place: they are in the file, and only other programs show them. */
export function showUnseen(book: OpenBook): void {
  const { grid } = book;
  let places: HTMLElement[] = [];
  let sheet: BookSheet | undefined;
  let columns: unknown;
  book.onDraw(() => {
    if (sheet === book.sheet && columns === grid.columns) return;
    const drawn = book.sheet.part?.drawn ?? [];
    if (sheet !== book.sheet) {
      for (const place of places) place.remove();
      places = drawn.map(placeOf);
    }
    ({ sheet } = book);
    // Every change of the book measures the columns anew.
    ({ columns } = grid);
    for (const [i, place] of places.entries()) {
      const [from, to] = cornersNow(drawn[i], sheet);
      grid.coverBetween(from, to, place);
      writeOnEmpty(place, sheet, from, to);
    }
  });
}

/** Has the words of a place stand in its first empty row: what is in the cells matters more. */
function writeOnEmpty(place: HTMLElement, { cells }: BookSheet, from: Corner, to: Corner): void {
  const rows = cells.rows();
  // At the very beginning of a cell, the place ends before it.
  const [right, below] = [to.x ? to.c + 1 : to.c, to.y ? to.r + 1 : to.r];
  let r = from.r;
  let isAlone = true;
  for (let i = cells.rowFrom(r); i < rows.length && rows[i].r < below; i++) {
    const row = rows[i];
    const [first, end] = [row.from(from.c), row.from(right)];
    if (!row.cells.slice(first, end).some(({ v, f }) => v !== undefined || f)) continue;
    isAlone = false;
    if (row.r === r) r++;
  }
  const words = place.firstElementChild as HTMLElement;
  words.hidden = r >= below;
  words.classList.toggle('line', !isAlone);
  words.style.marginTop = r > from.r ? `${(r - from.r - from.y) * ROW}px` : '';
}
