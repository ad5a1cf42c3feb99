import { type Html, h, html } from '#kit/html';
import { pointIn } from '#kit/scale';
import type { CellPlace, Corner } from '#office/book';
import { Columns } from './columns';
import { GridRow, type Look, ROW } from './gridrow';

/** The width of the row numbers in the style sheet. */
const NUMBERS = 46;

/**
 * So many rows are also drawn above and below the visible ones. Columns are added and removed in steps of four, before
 * they become visible.
 */
const SPARE_ROWS = 12;
const COLUMN_STEP = 4;
const stepOf = (column: number): number => Math.floor(column / COLUMN_STEP) * COLUMN_STEP;

/** Provides the content of the grid. */
interface Drawing {
  /** Called before each drawing. */
  begin(): void;
  /** The headings of the columns from `first` to `end`, exclusive. */
  heads(first: number, end: number, columns: Columns): Html;
  cell(c: number, r: number): Look;
  isActiveRow(r: number): boolean;
}

/** A table of any size, in which only cells near the visible part exist. */
export class Grid {
  readonly el = h(html`
    <div class="of-grid" tabindex="0" role="grid" aria-label="Таблица" aria-description="F6 — к инструментам" aria-activedescendant="of-active">
      <table class="of-tbl" role="presentation">
        <thead></thead><tbody class="of-nums" aria-hidden="true"><tr></tr></tbody><tbody></tbody>
      </table>
    </div>`);
  columns = new Columns(0, new Map());
  rows = 0;
  private readonly table = this.el.querySelector('table')!;
  private readonly head = this.el.querySelector('thead')!;
  private readonly numbers = this.el.querySelector('.of-nums tr')!;
  private readonly body = this.el.querySelector('tbody:last-child')!;
  private readonly drawn = new Map<number, GridRow>();
  private heads = '';
  /** The drawn part. `bottom` and `end` are exclusive. */
  private part = { top: 0, bottom: 0, first: 0, end: 0 };

  constructor(
    private readonly drawing: Drawing,
    signal: AbortSignal,
  ) {
    this.el.addEventListener('scroll', () => this.follow(), { passive: true, signal });
    const watch = new ResizeObserver(() => this.follow());
    watch.observe(this.el);
    signal.addEventListener('abort', () => watch.disconnect());
  }

  resize(rows: number, columns: Columns): void {
    this.rows = rows;
    this.columns = columns;
    this.table.style.width = `${NUMBERS + columns.total}px`;
    this.table.style.height = `${ROW + rows * ROW}px`;
    this.el.ariaRowCount = String(rows);
    this.el.ariaColCount = String(columns.count);
  }

  /** Draws the cells near the visible part. Unchanged ones aren't touched. */
  draw(): void {
    this.drawing.begin();
    const { top, bottom, first, end } = (this.part = this.near());
    const heads = this.drawing.heads(first, end, this.columns).toString();
    if (heads !== this.heads) this.head.innerHTML = this.heads = heads;
    this.table.style.setProperty('--before', `${this.columns.left(first)}px`);
    const { drawn } = this;
    const free = [...drawn.values()].filter(({ r }) => r < top || r >= bottom);
    for (const { r } of free) drawn.delete(r);
    for (let r = top; r < bottom; r++) {
      const row = drawn.get(r) ?? free.pop() ?? this.newRow();
      drawn.set(r, row);
      const looks = Array.from({ length: end - first }, (_, i) => this.drawing.cell(first + i, r));
      row.show(r, this.drawing.isActiveRow(r), first, looks, this.columns);
    }
    for (const row of free) row.remove();
    // Screen readers read the cell that `aria-activedescendant` names.
    const [named, active] = ['#of-active', '.sel'].map((selector) => this.body.querySelector(selector));
    if (named === active) return;
    named?.removeAttribute('id');
    active?.setAttribute('id', 'of-active');
  }

  private newRow(): GridRow {
    const row = new GridRow();
    this.body.append(row.el);
    this.numbers.append(row.number);
    return row;
  }

  private near(): Grid['part'] {
    const { scrollTop, scrollLeft, clientHeight, clientWidth } = this.el;
    const { columns, rows } = this;
    // Before the style sheet has loaded, the grid is as high as all its rows.
    const height = Math.min(clientHeight, 2 * innerHeight);
    return {
      top: Math.max(0, Math.min(rows, Math.floor(scrollTop / ROW)) - SPARE_ROWS),
      bottom: Math.min(rows, Math.ceil((scrollTop + height) / ROW) + SPARE_ROWS),
      first: Math.max(0, stepOf(columns.at(scrollLeft) - 1)),
      end: Math.min(columns.count, stepOf(columns.at(scrollLeft + clientWidth) + COLUMN_STEP) + COLUMN_STEP),
    };
  }

  private follow(): void {
    const { top, bottom, first, end } = this.near();
    const { part } = this;
    if (top !== part.top || bottom !== part.bottom || first !== part.first || end !== part.end) this.draw();
  }

  /** Scrolls a cell into view. */
  reveal({ c, r }: CellPlace): void {
    const { el, columns } = this;
    const left = NUMBERS + columns.left(c);
    const right = left + columns.width(c) - el.scrollLeft - el.clientWidth;
    const top = ROW + r * ROW;
    const bottom = top + ROW - el.scrollTop - el.clientHeight;
    if (right > 0) el.scrollLeft += right + 20;
    if (left < el.scrollLeft + NUMBERS) el.scrollLeft = left - NUMBERS - 10;
    if (bottom > 0) el.scrollTop += bottom + 20;
    if (top < el.scrollTop + ROW + 2) el.scrollTop = top - ROW - 12;
  }

  /** Places an element over a cell. It scrolls with the grid. */
  cover({ c, r }: CellPlace, element: HTMLElement): void {
    element.style.left = `${NUMBERS + this.columns.left(c)}px`;
    element.style.top = `${ROW + r * ROW}px`;
    element.style.minWidth = `${this.columns.width(c)}px`;
    if (element.parentElement !== this.el) this.el.append(element);
  }

  /** Places an element over the area between two points. */
  coverBetween(from: Corner, to: Corner, element: HTMLElement): void {
    const [[left, top], [right, bottom]] = [from, to].map(({ c, r, x, y }) => {
      const column = Math.min(c, this.columns.count - 1);
      return [this.columns.left(column) + x * this.columns.width(column), Math.min(r + y, this.rows) * ROW];
    });
    Object.assign(element.style, {
      left: `${NUMBERS + left}px`,
      top: `${ROW + top}px`,
      width: `${Math.max(0, right - left)}px`,
      height: `${Math.max(0, bottom - top)}px`,
    });
    if (element.parentElement !== this.el) this.el.append(element);
  }

  /** The number of completely visible rows. */
  get rowsInSight(): number {
    return Math.max(1, Math.floor(this.el.clientHeight / ROW) - 1);
  }

  /** The visible width from a column to the right edge, in pixels. */
  roomFrom(c: number): number {
    return this.el.clientWidth + this.el.scrollLeft - NUMBERS - this.columns.left(c);
  }

  /** The cell under the pointer. Outside the visible part it is the next hidden cell, so that dragging there scrolls. */
  cellAt(event: MouseEvent | TouchEvent): CellPlace {
    const { x, y } = pointIn(this.el, event);
    const r = Math.floor((Math.max(y, ROW - 1) + this.el.scrollTop) / ROW) - 1;
    return {
      c: this.columns.at(Math.max(x, NUMBERS - 1) + this.el.scrollLeft - NUMBERS),
      r: Math.max(0, Math.min(r, this.rows - 1)),
    };
  }
}
