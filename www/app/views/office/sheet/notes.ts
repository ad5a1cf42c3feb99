import { h, html } from '#kit/html';
import { addr, areaAfter, type BookSheet, type Move } from '#office/book';
import type { OpenBook } from './openbook';

interface Placed {
  /** The moves for which these places are right. */
  count: number;
  last?: Move;
  notes: ReadonlyMap<string, string>;
}

const placed = new WeakMap<BookSheet, Placed>();

/** The note on a cell. Notes follow their cells. */
export function noteAt(sheet: BookSheet, c: number, r: number): string {
  const { part, moves } = sheet;
  if (!part?.notes.length) return '';
  let now = placed.get(sheet);
  if (!now || now.count !== moves.length || now.last !== moves.at(-1)) {
    const notes = new Map<string, string>();
    for (const { area, text } of part.notes) {
      const place = areaAfter(area, moves);
      if (place) notes.set(addr(place.from.c, place.from.r), text);
    }
    now = { count: moves.length, last: moves.at(-1), notes };
    placed.set(sheet, now);
  }
  return now.notes.get(addr(c, r)) ?? '';
}

/** The distance to the edge of the grid, in px. */
const EDGE = 8;

/** Shows the note on the active cell below it. */
export function showNotes(book: OpenBook): void {
  const { grid, selection } = book;
  const card = h(html`<div class="of-note" aria-hidden="true"></div>`);
  book.onDraw(() => {
    const { c, r } = selection.active;
    card.textContent = noteAt(book.sheet, c, r);
    card.hidden = !card.textContent;
    if (card.hidden) return;
    grid.cover({ c, r: r + 1 }, card);
    card.style.translate = `${Math.min(0, grid.roomFrom(c) - card.offsetWidth - EDGE)}px`;
  });
}
