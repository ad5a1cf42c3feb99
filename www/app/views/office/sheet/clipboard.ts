import { after } from '#core/async';
import { copyText } from '#kit/clipboard';
import { h, html } from '#kit/html';
import { letterOf } from '#kit/keys';
import { toast } from '#kit/toast';
import { type Area, type BookSheet, MOST_COLUMNS, MOST_ROWS, type Move, overlap, shown } from '#office/book';
import type { OpenBook } from './openbook';
import { copiedText, readTable, tableText } from './tabletext';

/** What was copied or cut in this book last. */
export interface Clip {
  text: string;
  /** Whether the system has the text already. Until then, pasting would bring what was copied before. */
  arrived: boolean;
  /** The cells that move when they are pasted. Until then they stay. */
  cut?: { sheet: BookSheet; area: Area; last: Move | undefined };
}

/** With their neighbours, to which merged cells reach. */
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

/** Copies what the selected cells show. */
export const copyCells = (book: OpenBook): Promise<void> => keep(book, selected(book), 'Скопировано');

/** Has the selected cells move to where they are pasted, as they are. Elsewhere, what they show is pasted. */
export function cutCells(book: OpenBook): Promise<void> {
  const { sheet } = book;
  const area = withMerged(selected(book), sheet.merges);
  return keep(book, area, 'Вырезано: вставьте там, куда перенести', { sheet, area, last: sheet.moves.at(-1) });
}

/** The cells that wait to be moved, unless rows or columns have come between. */
function cutOf({ clip, book }: OpenBook): Clip['cut'] {
  const cut = clip?.cut;
  return cut && book.sheets.includes(cut.sheet) && cut.sheet.moves.at(-1) === cut.last ? cut : undefined;
}

/** Draws a line around the cells that wait to be moved. */
function markCut(book: OpenBook): void {
  const mark = h(html`<div class="of-cut"></div>`);
  book.onDraw(() => {
    const cut = cutOf(book);
    mark.hidden = cut?.sheet !== book.sheet;
    if (cut && !mark.hidden) book.grid.coverBetween({ ...cut.area.from, x: 0, y: 0 }, { ...cut.area.to, x: 1, y: 1 }, mark);
  });
}

/** Moves the cells that were cut here, or types what was copied elsewhere, from the first selected cell on. */
function paste(book: OpenBook, copied: string): void {
  const { left, top } = book.selection.area;
  const { clip } = book;
  const isOurs = !!clip && (!clip.arrived || clip.text === copied);
  const cut = isOurs ? cutOf(book) : undefined;
  const text = isOurs ? clip.text : copied;
  if (cut) {
    let refusal: string | undefined;
    book.change(({ changes }) => (refusal = changes.moveCells(cut.sheet, cut.area, { c: left, r: top })));
    if (!refusal) book.keepClip({ ...clip!, cut: undefined });
    return;
  }
  if (!isOurs) book.keepClip(null);
  // An empty text would empty the cell.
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

/** How long a browser may take from the key to its paste event. */
const WAIT_MS = 200;

/** Answers the key and the menu that paste. Some browsers tell only fields of it: there we ask for the clipboard, which the user may refuse. */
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
    const ask = async () => {
      try {
        paste(book, (await navigator.clipboard.readText()).replaceAll('\r', ''));
      } catch {
        toast('Вставка недоступна — разрешите доступ к буферу обмена');
      }
    };
    stopAsking = after(WAIT_MS, () => void ask(), signal);
  });
}
