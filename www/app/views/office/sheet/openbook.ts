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

/** The empty grid goes on by so many rows at a time, and by scrolling alone no further than this. */
const MORE_ROWS = 100;
const ROWS_BY_SCROLLING = 5000;

/** Drawing waits no longer than this for what formulas give. */
const MOST_MS = 12;

/** Changes cells by `book.changes`. Where that can't be done, it answers a text that says why. */
export type Change = (book: OpenBook) => unknown;

/** A book on the screen: what its regions share. They change it and say so, then each draws what it shows. */
export class OpenBook {
  sheet: BookSheet;
  readonly selection = new Selection();
  readonly grid: Grid;
  readonly changes: Changes;
  clip: Clip | null = null;
  /** Ends what is being written into a cell, if anything is, and keeps it. */
  endEdit = (): void => {};
  /** The formula bar follows what is written into the cell. */
  onDraft = (_text: string): void => {};
  private deadline = 0;
  private toldOfOld = false;
  private engines: Engines;
  /** The names of the sheets that these know. */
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

  /** The sheets that their file doesn't hide. */
  get visible(): BookSheet[] {
    return this.book.sheets.filter(({ hidden }) => !hidden);
  }

  /** Computes the sheet that is shown. */
  get engine(): SheetEngine {
    return this.engines.of(this.sheet);
  }

  /** What a cell shows. What takes longer to compute, a whole column of formulas for instance, is there some frames later. */
  valueInTime(c: number, r: number): Scalar {
    const value = this.engine.atBy(this.deadline, c, r);
    if (value === undefined) this.drawSoon();
    return value ?? '…';
  }

  /** Whether only other programs can compute what a cell shows, and have to do so anew. Says it once. */
  isOld(c: number, r: number): boolean {
    const isOld = this.engine.isOpen(c, r);
    if (isOld && !this.toldOfOld) toast('Подчёркнутое здесь не пересчитать: новый результат покажет другая программа');
    this.toldOfOld ||= isOld;
    return isOld;
  }

  private readonly drawSoon = perFrame(() => this.host.signal.aborted || this.grid.draw());

  /** A region draws itself whenever the selection or the book has changed. */
  onDraw(draw: () => void): void {
    this.regions.push(draw);
  }

  draw(): void {
    this.grid.draw();
    for (const draw of this.regions) draw();
  }

  /** To be called after a change of the book. */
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

  /** Does something to the cells of the sheet, or tells the user why it can't be done. Answers whether anything has changed. */
  change(act: Change): boolean {
    this.endEdit();
    this.changes.begin(this.sheet, this.selection.active);
    const refusal = this.sheet.part?.isChart ? 'Этот лист — диаграмма, ячеек в нём нет' : act(this);
    if (typeof refusal === 'string') toast(refusal);
    const changed = this.changes.end();
    if (changed) this.changed();
    return changed;
  }

  /** Takes the last change back, or with `again` does it once more, and shows where that was. */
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
   * Somebody begins to write into the active cell. The returned function ends that and keeps the text or drops it;
   * `close` runs then, whatever was the reason.
   */
  startEdit(text: () => string, close: () => void): (keep: boolean) => void {
    this.endEdit();
    const { c, r } = this.selection.active;
    const end = (keep: boolean) => {
      // A field that closes loses the focus, which would end the edit once more.
      if (this.endEdit !== save) return;
      this.endEdit = () => {};
      const typed = text();
      close();
      this.host.setDraft(false);
      // A text that isn't kept doesn't stay in the formula bar, either.
      if (!keep || !this.change(() => this.type(c, r, typed))) this.draw();
    };
    const save = () => end(true);
    this.endEdit = save;
    return end;
  }

  /** To be called with what is being written and is in no cell yet. */
  drafting(text: string): void {
    this.host.setDraft(true);
    this.onDraft(text);
  }

  show(sheet: BookSheet): void {
    this.endEdit();
    this.sheet = sheet;
    this.measure();
    this.select(0, 0);
  }

  /** Part of a change: types a text into a cell. One that the cell has already changes nothing: the cell may know more than its text. */
  type(c: number, r: number, text: string): void {
    const cell = this.sheet.cells.at(c, r);
    // A field knows one kind of line break.
    if (text !== editText(cell).replace(/\r\n?/g, '\n')) this.changes.put(c, r, withText(cell, text, this.sheet.cells));
  }

  select(c: number, r: number, extend = false): void {
    this.selection.select({ c, r }, extend);
    this.grid.reveal(this.selection.active);
    this.draw();
  }

  /** Moves the active cell. Rows go on as far as one moves. */
  move(columns: number, rows: number, extend = false): void {
    const { c, r } = this.selection.active;
    const row = Math.max(0, Math.min(r + rows, MOST_ROWS - 1));
    if (row >= this.grid.rows - 2) this.grow();
    this.select(Math.max(0, Math.min(c + columns, this.grid.columns.count - 1)), row, extend);
  }

  /** Gives the grid its size: the used part of the sheet, and some empty rows and columns to write on. */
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
