import { h, html } from '#kit/html';
import { pointIn } from '#kit/scale';
import type { CellPlace } from '#office/book';
import { editCell } from './celledit';
import { LEAST_WIDTH } from './columns';
import type { OpenBook } from './openbook';
import { referenceWriter } from './references';
import { areaBetween, areaName } from './selection';

const same = (a: CellPlace, b: CellPlace): boolean => a.c === b.c && a.r === b.r;

/** Selects the pressed cell, or by its heading a whole column or row. */
function press(book: OpenBook, event: MouseEvent): void {
  const { grid, selection } = book;
  book.endEdit();
  // Focusing the grid ends other edits, as in the formula bar.
  grid.el.focus({ preventScroll: true });
  const { c, r } = grid.cellAt(event);
  const head = (event.target as Element).closest('th');
  if (!head) return book.select(c, r, event.shiftKey);
  if (head.matches('.cn')) return;
  if (head.closest('thead')) selection.selectBetween({ c, r: 0 }, { c, r: grid.rows - 1 });
  else selection.selectBetween({ c: 0, r }, { c: grid.columns.count - 1, r });
  book.draw();
}

/** Calls `move` while the pointer is pressed, also outside the element. */
function drag(element: HTMLElement, { pointerId }: PointerEvent, move: (event: PointerEvent) => void): void {
  const life = new AbortController();
  const { signal } = life;
  element.setPointerCapture(pointerId);
  element.addEventListener('pointermove', move, { signal });
  element.addEventListener('lostpointercapture', () => life.abort(), { signal });
}

function resizeColumn(book: OpenBook, event: PointerEvent): void {
  const { grid, sheet } = book;
  const { c } = grid.cellAt(event);
  const { x } = pointIn(grid.el, event);
  const width = grid.columns.width(c);
  drag(grid.el, event, (event) => {
    sheet.colW.set(c, Math.round(Math.max(LEAST_WIDTH, width + pointIn(grid.el, event).x - x)));
    book.changed();
  });
}

/** Extends the selection while dragging. */
function extend(book: OpenBook, event: PointerEvent): void {
  drag(book.grid.el, event, (event) => {
    const { c, r } = book.grid.cellAt(event);
    if (!same({ c, r }, book.selection.active)) book.select(c, r, true);
  });
}

/** Adds a handle to the selection for touch, where dragging over the cells would scroll. */
function addGrip(book: OpenBook): void {
  const { selection, grid } = book;
  const grip = h(html`<div class="of-grip"><i></i></div>`);
  grip.addEventListener('pointerdown', (event) => {
    event.stopPropagation();
    const { left, top, right, bottom } = book.selection.area;
    selection.selectBetween({ c: right, r: bottom }, { c: left, r: top });
    extend(book, event);
  });
  book.onDraw(() => {
    const { right, bottom } = book.selection.area;
    grid.cover({ c: right, r: bottom }, grip);
  });
}

/** Writes the address of the pressed cells into a formula. */
function pointOut(book: OpenBook, event: PointerEvent, write: (name: string) => void): void {
  const { grid } = book;
  const from = grid.cellAt(event);
  const follow = (event: PointerEvent) => write(areaName(areaBetween(from, grid.cellAt(event))));
  follow(event);
  drag(grid.el, event, follow);
}

/** The longest time between the taps of a double tap. */
const DOUBLE_MS = 500;

/** Handles mouse and touch on the grid. */
export function onPointer(book: OpenBook): void {
  const { el } = book.grid;
  let byMouse = true;
  let onCell = false;
  /** Set when a formula is being typed that needs the address of a cell next. */
  let write: ReturnType<typeof referenceWriter> = null;
  let lastTap = -DOUBLE_MS;

  el.addEventListener('pointerdown', (event) => {
    const target = event.target as Element;
    byMouse = event.pointerType === 'mouse';
    onCell = !!target.closest('td');
    write = onCell ? referenceWriter(document.activeElement) : null;
    // A press beside the cells is on a scroll bar.
    if (event.button !== 0 || target === el) return;
    if (target.matches('.rz')) return resizeColumn(book, event);
    // Touch scrolls. A tap arrives as a click.
    if (!byMouse) return;
    if (write) return pointOut(book, event, write);
    press(book, event);
    if (onCell) extend(book, event);
  });
  // The text field with the formula keeps the focus.
  el.addEventListener('mousedown', (event) => write && event.preventDefault());
  el.addEventListener('click', (event) => {
    if (byMouse || event.target === el) return;
    if (write) return write(areaName(areaBetween(book.grid.cellAt(event), book.grid.cellAt(event))));
    const before = book.selection.active;
    const isDouble = onCell && event.timeStamp - lastTap < DOUBLE_MS;
    lastTap = event.timeStamp;
    press(book, event);
    if (isDouble && same(before, book.selection.active)) editCell(book);
  });
  el.addEventListener('dblclick', () => {
    if (byMouse && onCell && !write) editCell(book);
  });
  addGrip(book);
}
