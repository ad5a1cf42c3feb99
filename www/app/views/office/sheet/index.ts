/*
 * Turns a file's bytes into an `OpenBook` and builds the spreadsheet editor around it in the
 * host's elements. The bars, the grid and the event handlers share this one book. Parts that
 * register with `onDraw` have to do so before the first `show`, which measures the grid and draws
 * everything. The returned object lets the host save, draft, export and print the book's current
 * state.
 */
import { h, html } from '#kit/html';
import { toast } from '#kit/toast';
import { type Book, newBook } from '#office/book';
import { decoded } from '#office/decode';
import { readCsv, readXlsx, writeCsv, writeXlsx } from '#office/xlsx';
import { extOf } from '../kinds';
import { printHtml } from '../print';
import type { EditorHost, OfficeEditor } from '../types';
import { onUndoKeys } from '../undokeys';
import { onCellMenu } from './cellmenu';
import { onPaste } from './clipboard';
import { showFigures } from './figures';
import { formulaBar } from './formulabar';
import { onKeys } from './keys';
import { showNotes } from './notes';
import { OpenBook } from './openbook';
import { onPointer } from './pointer';
import { printout } from './printout';
import { sheetTabs } from './sheettabs';
import { toolbar } from './toolbar';
import { showUnseen } from './unseen';
import './sheet.css';

async function read(bytes: Uint8Array<ArrayBuffer> | undefined, isCsv: boolean): Promise<Book> {
  // An empty file opens as a new workbook, with `isCsv` too.
  if (!bytes?.length) return newBook();
  if (!isCsv) return readXlsx(bytes);
  const { text, encoding } = decoded(bytes);
  return readCsv(text, encoding);
}

/** The whole file as it is now, and the text in an open cell editor. */
interface Draft {
  file: Blob;
  writing: OpenBook['writing'];
}

/** Opens a workbook, or with `isCsv` a CSV file. */
export async function sheetEditor(
  host: EditorHost,
  bytes?: Uint8Array<ArrayBuffer>,
  isCsv = extOf(host.name()) === 'csv',
): Promise<OfficeEditor> {
  // A draft takes the place of `bytes`. Its file comes from `write`, so it has to be read with the
  // same `isCsv`.
  const left = host.draft as Draft | undefined;
  const book = new OpenBook(await read(left ? new Uint8Array(await left.file.arrayBuffer()) : bytes, isCsv), host);
  const { grid } = book;
  host.tool.replaceChildren(formulaBar(book), toolbar(book));
  // Buttons of the toolbar don't take the focus from the grid.
  const keepFocus = (event: MouseEvent) => (event.target as Element).closest('button') && event.preventDefault();
  host.tool.addEventListener('mousedown', keepFocus, { signal: host.signal });
  const screen = h(html`<div class="of-book"></div>`);
  screen.append(grid.el, sheetTabs(book));
  host.body.replaceChildren(screen);
  showUnseen(book);
  showNotes(book);
  showFigures(book, host.foot);
  onKeys(book, host.tool, host.signal);
  onUndoKeys(
    host,
    () => book.undo(),
    () => book.undo(true),
  );
  onPointer(book);
  onPaste(book, host.signal);
  onCellMenu(book, host.signal);
  book.show(book.sheet);
  const writing = left?.writing;
  // The draft's text names its sheet. If no visible sheet has that name, the text is dropped.
  const written = book.visible.find(({ name }) => name === writing?.sheet);
  if (writing && written) {
    const { c, r, text } = writing;
    book.show(written);
    // `change` passes the active cell to the undo step, so the cell is selected first.
    book.select(c, r);
    book.change(() => book.type(c, r, text));
  }
  // The user may be typing the file's name already.
  if (!document.activeElement?.matches('input')) grid.el.focus({ preventScroll: true });

  // This doesn't end an open edit, so callers do that first when the typed text belongs in the
  // file.
  const write = () => (isCsv ? writeCsv(book.sheet, book.book.sheets, book.book.csv) : writeXlsx(book.book));
  const csv = () => {
    book.endEdit();
    return writeCsv(book.sheet, book.book.sheets, book.book.csv);
  };
  return {
    ext: () => (isCsv ? 'csv' : book.book.macros ? 'xlsm' : 'xlsx'),
    csv,
    async save() {
      book.endEdit();
      return write();
    },
    // An open edit stays open here, since the user may still be typing. Its text goes along in
    // `writing` instead of the file.
    draft: async (): Promise<Draft> => ({ writing: book.writing, file: await write() }),
    print(title) {
      book.endEdit();
      if (book.sheet.part?.drawn.length) toast('Диаграммы и картинки здесь не печатаются');
      return printHtml(printout(book.sheet, book.engine), title);
    },
  };
}
