import { after } from '#core/async';
import { copyText } from '#kit/clipboard';
import { letterOf } from '#kit/keys';
import { toast } from '#kit/toast';
import { MOST_COLUMNS, MOST_ROWS, shown } from '#office/book';
import type { OpenBook } from './openbook';

/** Programs put a cell into quotes that holds a tab or a line break, and double the quotes inside. */
const quoted = (text: string): string => (/[\t\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
const PIECE = /"((?:[^"]|"")*)"(?![^\t\n])|[^\t\n]*/y;

function unquoted(piece: string, inside: string | undefined): string {
  return inside !== undefined && /[\t\n]/.test(inside) ? inside.replaceAll('""', '"') : piece;
}

/** The lines of a copied table, each with its cells. */
function readTable(copied: string): string[][] {
  const text = copied.replaceAll('\r', '');
  const lines: string[][] = [[]];
  for (let at = 0; at <= text.length; at = PIECE.lastIndex + 1) {
    PIECE.lastIndex = at;
    const [piece, inside] = PIECE.exec(text)!;
    lines.at(-1)!.push(unquoted(piece, inside));
    if (text[PIECE.lastIndex] === '\n') lines.push([]);
  }
  // A line break at the end begins no further line.
  if (lines.length > 1 && lines.at(-1)!.join('') === '' && lines.at(-1)!.length === 1) lines.pop();
  return lines;
}

/** Copies what the selected cells show. */
export function copyCells({ selection, engine, sheet }: OpenBook): Promise<boolean> {
  const { left, top, right, bottom } = selection.area;
  const lines: string[] = [];
  for (let r = top; r <= bottom; r++) {
    const cells: string[] = [];
    for (let c = left; c <= right; c++) cells.push(quoted(shown(engine.at(c, r), sheet.cells.at(c, r))));
    lines.push(cells.join('\t'));
  }
  return copyText(lines.join('\n'));
}

/** Types a copied table into the cells from the active one on. */
function pasteCells(book: OpenBook, text: string): void {
  const { c, r } = book.selection.active;
  book.change(() => {
    for (const [down, line] of readTable(text).entries()) {
      for (const [along, piece] of line.entries()) {
        if (r + down < MOST_ROWS && c + along < MOST_COLUMNS) book.type(c + along, r + down, piece);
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
  el.addEventListener('paste', (event) => {
    stopAsking();
    event.preventDefault();
    pasteCells(book, event.clipboardData?.getData('text/plain') ?? '');
  });
  el.addEventListener('keydown', (event) => {
    if (letterOf(event) !== 'v' || !(event.ctrlKey || event.metaKey)) return;
    const ask = async () => {
      try {
        pasteCells(book, await navigator.clipboard.readText());
      } catch {
        toast('Вставка недоступна — разрешите доступ к буферу обмена');
      }
    };
    stopAsking = after(WAIT_MS, () => void ask(), signal);
  });
}
