import { h, html } from '#kit/html';
import { type BookSheet, type Corner, type Drawn, spanAfter } from '#office/book';
import { ROW } from './gridrow';
import type { OpenBook } from './openbook';

/** The present corners of an object over the cells, after rows or columns were inserted or deleted. */
function cornersNow({ from, to }: Drawn, { moves }: BookSheet): [Corner, Corner] {
  const [left, right] = spanAfter([from.c, to.c], 'c', moves);
  const [top, bottom] = spanAfter([from.r, to.r], 'r', moves);
  return [
    { ...from, c: left, r: top },
    { ...to, c: right, r: bottom },
  ];
}

/** The size that a sheet needs for the objects over its cells. */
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

/** Draws grey areas in place of charts and pictures, which this editor keeps in the file but can't show. */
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
    // The columns are measured again after every change of the book.
    ({ columns } = grid);
    for (const [i, place] of places.entries()) {
      const [from, to] = cornersNow(drawn[i], sheet);
      grid.coverBetween(from, to, place);
      writeOnEmpty(place, sheet, from, to);
    }
  });
}

/** Puts the label into the first empty row of the area, so that it doesn't cover the cells' content. */
function writeOnEmpty(place: HTMLElement, { cells }: BookSheet, from: Corner, to: Corner): void {
  const rows = cells.rows();
  // At the very beginning of a cell, the area doesn't cover it.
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
