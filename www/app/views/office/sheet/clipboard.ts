import { after } from '#core/async';
import { copyText } from '#kit/clipboard';
import { h, html } from '#kit/html';
import { letterOf } from '#kit/keys';
import { toast } from '#kit/toast';
import { type Area, areaAfter, type BookSheet, covers, MOST_COLUMNS, MOST_ROWS, type Move, overlap, shown } from '#office/book';
import type { OpenBook } from './openbook';
import { copiedText, readTable, tableText } from './tabletext';

/** The last cells that were copied or cut in this book. */
export interface Clip {
  text: string;
  /** Whether the text has reached the system's clipboard. Until then, a paste event would bring the previous content. */
  arrived: boolean;
  /** The cells to be moved by the next paste. */
  cut?: { sheet: BookSheet; area: Area; last: Move | undefined };
}

/** Extends the area to all merged cells that it touches. */
function withMerged(area: Area, merges: readonly Area[]): Area {
  let { from, to } = area;
  for (const merged of merges) {
    if (!overlap(merged, { from, to })) continue;
    from = { c: Math.min(from.c, merged.from.c), r: Math.min(from.r, merged.from.r) };
    to = { c: Math.max(to.c, merged.to.c), r: Math.max(to.r, merged.to.r) };
  }
  const isSame = from.c === area.from.c && from.r === area.from.r && to.c === area.to.c && to.r === area.to.r;
  return isSame ? area : withMerged({ from, to }, merges);
}

async function keep(book: OpenBook, area: Area, said: string, cut?: Clip['cut']): Promise<void> {
  const { engine, sheet } = book;
  const lines: string[][] = [];
  for (let r = area.from.r; r <= area.to.r; r++) {
    const cells: string[] = [];
    for (let c = area.from.c; c <= area.to.c; c++) cells.push(shown(engine.at(c, r), sheet.cells.at(c, r)).replaceAll('\r', ''));
    lines.push(cells);
  }
  const clip: Clip = { text: tableText(lines), arrived: false, cut };
  book.keepClip(clip);
  clip.arrived = await copyText(clip.text, said);
  if (!clip.arrived && book.clip === clip) book.keepClip(null);
}

const selected = ({ selection }: OpenBook): Area => {
  const { left, top, right, bottom } = selection.area;
  return { from: { c: left, r: top }, to: { c: right, r: bottom } };
};

/** Copies the displayed values of the selected cells. */
export const copyCells = (book: OpenBook): Promise<void> => keep(book, selected(book), 'Скопировано');

/** Marks the selected cells to be moved by the next paste. Other programs get their displayed values. */
export function cutCells(book: OpenBook): Promise<void> {
  const { sheet } = book;
  const area = withMerged(selected(book), sheet.merges);
  return keep(book, area, 'Вырезано: вставьте там, куда перенести', { sheet, area, last: sheet.moves.at(-1) });
}

/** The cut cells, unless rows or columns were inserted or deleted since. */
function cutOf({ clip, book }: OpenBook): Clip['cut'] {
  const cut = clip?.cut;
  return cut && book.sheets.includes(cut.sheet) && cut.sheet.moves.at(-1) === cut.last ? cut : undefined;
}

/** Draws a dashed line around the cut cells. */
function markCut(book: OpenBook): void {
  const mark = h(html`<div class="of-cut"></div>`);
  book.onDraw(() => {
    const cut = cutOf(book);
    mark.hidden = cut?.sheet !== book.sheet;
    if (cut && !mark.hidden) book.grid.coverBetween({ ...cut.area.from, x: 0, y: 0 }, { ...cut.area.to, x: 1, y: 1 }, mark);
  });
}

/** Whether the cells have notes or links, which can't go to another sheet. */
const hasMore = ({ part, moves }: BookSheet, cells: Area): boolean =>
  [...(part?.links ?? []), ...(part?.notes ?? []).map(({ area }) => area)].some((area) => {
    const now = areaAfter(area, moves);
    return !!now && covers(cells, now);
  });

/** Moves the cut cells to the selection, or inserts the copied text there. */
function paste(book: OpenBook, copied: string): void {
  const { left, top } = book.selection.area;
  const { clip } = book;
  const isOurs = !!clip && (!clip.arrived || clip.text === copied);
  const cut = isOurs ? cutOf(book) : undefined;
  const text = isOurs ? clip.text : copied;
  if (cut) {
    let refusal: string | undefined;
    book.change(({ changes }) => (refusal = changes.moveCells(cut.sheet, cut.area, { c: left, r: top })));
    if (refusal) return;
    book.keepClip({ ...clip!, cut: undefined });
    if (cut.sheet !== book.sheet && hasMore(cut.sheet, cut.area)) toast('Примечания и ссылки остались на прежнем листе', 5000);
    return;
  }
  if (!isOurs) book.keepClip(null);
  // An empty text would clear the cell.
  if (!text) {
    toast('В буфере обмена нет текста');
    return;
  }
  book.change(() => {
    for (const [down, line] of readTable(text).entries()) {
      for (const [along, piece] of line.entries()) {
        if (top + down < MOST_ROWS && left + along < MOST_COLUMNS) book.type(left + along, top + down, piece);
      }
    }
  });
}

/** Pastes what the clipboard has, if the user lets the page read it. */
export async function pasteCells(book: OpenBook): Promise<void> {
  const { clip } = book;
  try {
    paste(book, (await navigator.clipboard.readText()).replaceAll('\r', ''));
  } catch {
    // The cells to move are marked on the screen, whatever the clipboard has.
    if (clip && cutOf(book)) paste(book, clip.text);
    else toast('Вставка недоступна — разрешите доступ к буферу обмена');
  }
}

/** The longest time between the key press and the browser's paste event. */
const WAIT_MS = 200;

/**
 * Handles pasting by key and menu. Some browsers fire `paste` only in text fields: there, the clipboard is read
 * directly, which needs the user's permission.
 */
export function onPaste(book: OpenBook, signal: AbortSignal): void {
  const { el } = book.grid;
  let stopAsking = () => {};
  markCut(book);
  el.addEventListener('paste', (event) => {
    stopAsking();
    event.preventDefault();
    paste(book, copiedText(event.clipboardData));
  });
  el.addEventListener('keydown', (event) => {
    if (letterOf(event) !== 'v' || !(event.ctrlKey || event.metaKey)) return;
    stopAsking = after(WAIT_MS, () => void pasteCells(book), signal);
  });
}
