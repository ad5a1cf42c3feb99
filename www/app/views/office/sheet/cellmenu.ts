/*
 * Opens a menu for cells, whose entries carry the functions to run as their values. An open edit
 * is ended before the selection changes or an action runs.
 */
import { longPress } from '#kit/longpress';
import { actionSheet } from '#kit/sheet';
import { copyCells, cutCells, pasteCells } from './clipboard';
import type { OpenBook } from './openbook';
import { clear } from './styling';

/** A long touch or right click on the cells offers what keys do: phones have none. */
export function onCellMenu(book: OpenBook, signal: AbortSignal): void {
  const { grid, selection } = book;
  const ask = async (event: TouchEvent | MouseEvent) => {
    const { c, r } = grid.cellAt(event);
    const { left, top, right, bottom } = selection.area;
    book.endEdit();
    // A press inside the selection keeps it: with columns 1 to 3 selected, column 2 leaves all
    // three, while column 4 selects just the pressed cell.
    if (c < left || c > right || r < top || r > bottom) book.select(c, r);
    const act = await actionSheet<(book: OpenBook) => unknown>([
      { label: 'Вырезать', icon: 'cut', value: cutCells },
      { label: 'Копировать', icon: 'copy', value: copyCells },
      { label: 'Вставить', icon: 'import', value: pasteCells },
      { label: 'Очистить', icon: 'trash', value: (book) => book.change(clear) },
    ]);
    grid.el.focus({ preventScroll: true });
    await act?.(book);
  };
  // Headings are `th`, so `td` keeps the menu off them.
  longPress(grid.el, (event) => void ask(event), { match: 'td', signal });
}
