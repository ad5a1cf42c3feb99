import { perFrame } from '#core/async';
import { toast } from '#kit/toast';
import { type Book, type BookSheet, MOST_COLUMNS, MOST_ROWS } from '#office/book';
import { Changes, editText, withText } from '#office/editing';
import { Engines, type Scalar, type SheetEngine } from '#office/formula';
import type { EditorHost } from '../types';
import type { Clip } from './clipboard';
import { Columns } from './columns';
import { drawHeads, lookOf } from './drawing';
import { Grid } from './grid';
import { Selection } from './selection';
import { extentOfDrawn } from './unseen';

/** The grid grows by so many empty rows at a time. Scrolling alone adds rows only up to the second limit. */
const MORE_ROWS = 100;
const ROWS_BY_SCROLLING = 5000;

/** Drawing waits at most so many ms for the results of formulas. */
const MOST_MS = 12;

/** Changes cells through `book.changes`. Returns a text for the user when that isn't possible. */
export type Change = (book: OpenBook) => unknown;

/** An open workbook, shared by the grid, the bars and the tabs. After a change they call `changed`, and each part redraws itself. */
export class OpenBook {
  sheet: BookSheet;
  readonly selection = new Selection();
  readonly grid: Grid;
  readonly changes: Changes;
  clip: Clip | null = null;
  /** The text in an open cell editor, which isn't in the book yet. */
  writing: { sheet: string; c: number; r: number; text: string } | null = null;
  /** Ends a running edit of a cell and keeps its text. */
  endEdit = (): void => {};
  /** Shows the text of the edited cell in the formula bar. */
  onDraft = (_text: string): void => {};
  private deadline = 0;
  private warnedOfOld = false;
  private engines: Engines;
  /** The sheet names for which `engines` was created. */
  private names = '';
  private readonly regions: (() => void)[] = [];

  constructor(
    readonly book: Book,
    private readonly host: EditorHost,
  ) {
    this.sheet = this.visible[0];
    this.changes = new Changes(book.sheets);
    this.engines = new Engines(book.sheets, book.names);
    this.grid = new Grid(
      {
        begin: () => {
          this.deadline = performance.now() + MOST_MS;
        },
        heads: (first, end, columns) => drawHeads(this, first, end, columns),
        cell: (c, r) => lookOf(this, c, r),
        isActiveRow: (r) => r === this.selection.active.r,
      },
      host.signal,
    );
    this.grid.el.addEventListener('scroll', () => this.growByScrolling(), { passive: true, signal: host.signal });
  }

  /** The sheets that the file doesn't hide. */
  get visible(): BookSheet[] {
    return this.book.sheets.filter(({ hidden }) => !hidden);
  }

  /** The engine for the current sheet. */
  get engine(): SheetEngine {
    return this.engines.of(this.sheet);
  }

  /** The value of a cell, or "…" when its formulas take too long. The grid is redrawn when the value is there. */
  valueInTime(c: number, r: number): Scalar {
    const value = this.engine.atBy(this.deadline, c, r);
    if (value === undefined) this.drawSoon();
    return value ?? '…';
  }

  /** Whether a cell's stored result may be outdated, because this editor can't compute its formula. The first such cell causes a toast. */
  isOld(c: number, r: number): boolean {
    const isOld = this.engine.isOpen(c, r);
    if (isOld && !this.warnedOfOld) toast('Подчёркнутое здесь не пересчитать: новый результат покажет другая программа');
    this.warnedOfOld ||= isOld;
    return isOld;
  }

  private readonly drawSoon = perFrame(() => this.host.signal.aborted || this.grid.draw());

  /** Runs `draw` after every change of the selection or the book. */
  onDraw(draw: () => void): void {
    this.regions.push(draw);
  }

  draw(): void {
    this.grid.draw();
    for (const draw of this.regions) draw();
  }

  /** Call this after a change of the book. */
  changed(): void {
    this.host.setDirty(true);
    const names = this.book.sheets.map(({ name }) => name).join('\n');
    if (names !== this.names) this.engines = new Engines(this.book.sheets, this.book.names);
    this.names = names;
    this.measure();
    this.draw();
  }

  keepClip(clip: Clip | null): void {
    this.clip = clip;
    this.draw();
  }

  /** Changes cells as one undo step, or shows a toast when that isn't possible. Returns whether anything has changed. */
  change(act: Change): boolean {
    this.endEdit();
    this.changes.begin(this.sheet, this.selection.active);
    const refusal = this.sheet.part?.isChart ? 'Этот лист — диаграмма, ячеек в нём нет' : act(this);
    if (typeof refusal === 'string') toast(refusal);
    const changed = this.changes.end();
    if (changed) this.changed();
    return changed;
  }

  /** Undoes the last change, or with `again` redoes it, and selects its cells. */
  undo(again = false): void {
    this.endEdit();
    const { sheets } = this.book;
    const step = again ? this.changes.redo(sheets) : this.changes.undo(sheets);
    if (!step) return;
    if (step.sheet !== this.sheet) this.show(step.sheet);
    this.changed();
    this.select(step.place.c, step.place.r);
  }

  /**
   * Registers the edit of the active cell. The returned function ends it and keeps or drops the text. `close` runs in
   * any case, also when something else ends the edit.
   */
  startEdit(text: () => string, close: () => void): (keep: boolean) => void {
    this.endEdit();
    const { c, r } = this.selection.active;
    const end = (keep: boolean) => {
      // Closing the field causes `blur`, which would end the edit a second time.
      if (this.endEdit !== save) return;
      this.endEdit = () => {};
      this.writing = null;
      const typed = text();
      close();
      this.host.setDraft(false);
      // A dropped text has to disappear from the formula bar, too.
      if (!keep || !this.change(() => this.type(c, r, typed))) this.draw();
    };
    const save = () => end(true);
    this.endEdit = save;
    return end;
  }

  /** Call this while the user types into a cell. */
  drafting(text: string): void {
    this.writing = { sheet: this.sheet.name, ...this.selection.active, text };
    this.host.setDraft(true);
    this.onDraft(text);
  }

  show(sheet: BookSheet): void {
    this.endEdit();
    this.sheet = sheet;
    this.measure();
    this.select(0, 0);
  }

  /** Types a text into a cell, as part of a change. An unchanged text is ignored: the cell may have more than its text, as a format. */
  type(c: number, r: number, text: string): void {
    const cell = this.sheet.cells.at(c, r);
    // Text fields only have "
    // " as a line break.
    if (text !== editText(cell).replace(/\r\n?/g, '\n')) this.changes.put(c, r, withText(cell, text, this.sheet.cells));
  }

  select(c: number, r: number, extend = false): void {
    this.selection.select({ c, r }, extend);
    this.grid.reveal(this.selection.active);
    this.draw();
  }

  /** Moves the active cell. The grid grows as needed. */
  move(columns: number, rows: number, extend = false): void {
    const { c, r } = this.selection.active;
    const row = Math.max(0, Math.min(r + rows, MOST_ROWS - 1));
    if (row >= this.grid.rows - 2) this.grow();
    this.select(Math.max(0, Math.min(c + columns, this.grid.columns.count - 1)), row, extend);
  }

  /** Sets the size of the grid: the used cells, and some empty rows and columns to type in. */
  measure(): void {
    const { cells, colW, __extra = 0 } = this.sheet;
    const used = cells.extent();
    const drawn = extentOfDrawn(this.sheet);
    const rows = Math.max(60, used.rows + 29, drawn.rows) + __extra;
    const columns = Math.max(16, used.cols + 5, drawn.cols);
    this.grid.resize(Math.min(rows, MOST_ROWS), new Columns(Math.min(columns, MOST_COLUMNS), colW));
  }

  private grow(): void {
    this.sheet.__extra = (this.sheet.__extra ?? 0) + MORE_ROWS;
    this.measure();
  }

  private growByScrolling(): void {
    if (this.grid.rows >= ROWS_BY_SCROLLING) return;
    const { scrollTop, clientHeight, scrollHeight } = this.grid.el;
    if (scrollTop + clientHeight <= scrollHeight - 200) return;
    this.grow();
    this.grid.draw();
  }
}
