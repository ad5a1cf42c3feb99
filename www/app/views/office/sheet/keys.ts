import { $ } from '#kit/html';
import { letterOf } from '#kit/keys';
import { editCell } from './celledit';
import { copyCells, cutCells } from './clipboard';
import type { OpenBook } from './openbook';
import { clear, toggleBold } from './styling';

const STEPS: Record<string, [columns: number, rows: number]> = {
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
};

const COMMANDS: Record<string, (book: OpenBook) => void> = {
  b: (book) => book.change(toggleBold),
  c: (book) => void copyCells(book),
  x: (book) => void cutCells(book),
};

type Leap = (book: OpenBook, command: boolean) => [column: number, row: number];

/** Keys for longer ways: to the end of a row, with Ctrl to the end of the table, and by pages. */
const LEAPS: Record<string, Leap | undefined> = {
  Home: ({ selection }, command) => [0, command ? 0 : selection.active.r],
  End({ selection, sheet }, command) {
    const { cols, rows } = sheet.cells.extent();
    return [Math.max(cols, 1) - 1, command ? Math.max(rows, 1) - 1 : selection.active.r];
  },
  PageDown: ({ selection: { active }, grid }) => [active.c, Math.min(active.r + grid.rowsInSight, grid.rows - 1)],
  PageUp: ({ selection: { active }, grid }) => [active.c, Math.max(active.r - grid.rowsInSight, 0)],
};

/** Whether Tab leaves the grid, from the first or last column. */
function leaves({ key, shiftKey }: KeyboardEvent, { grid, selection }: OpenBook): boolean {
  return key === 'Tab' && selection.active.c === (shiftKey ? 0 : grid.columns.count - 1);
}

/** The action of a key in the grid; undefined when the browser should handle it. */
function actOf(event: KeyboardEvent): ((book: OpenBook) => void) | undefined {
  const { key, shiftKey } = event;
  const leap = LEAPS[key];
  // AltGr is reported as Ctrl+Alt, but it types characters.
  const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  if (leap) return (book) => book.select(...leap(book, command), shiftKey);
  if (command) return event.altKey || shiftKey ? undefined : COMMANDS[letterOf(event)];
  if (key === 'Tab') return (book) => book.move(shiftKey ? -1 : 1, 0);
  if (key === 'Enter' || key === 'F2') return (book) => editCell(book);
  if (key === 'Delete' || key === 'Backspace') return (book) => book.change(clear);
  if (Object.hasOwn(STEPS, key)) return (book) => book.move(...STEPS[key], shiftKey);
  const typed = !event.isComposing && [...key].length === 1 && (!event.altKey || event.getModifierState('AltGraph'));
  return typed ? (book) => editCell(book, key) : undefined;
}

/**
 * Handles the keys of the grid. F6 switches between the grid and the toolbar. Escape in the toolbar also returns to
 * the grid, where it would close the page.
 */
export function onKeys(book: OpenBook, tools: HTMLElement, signal: AbortSignal): void {
  const { el } = book.grid;
  el.addEventListener('keydown', (event) => {
    const isCutOff = event.key === 'Escape' && !!book.clip?.cut;
    const toTools = event.key === 'F6' || event.key === 'Escape';
    const act = isCutOff
      ? () => book.keepClip(null)
      : toTools
        ? () => $('button', tools)!.focus()
        : leaves(event, book)
          ? undefined
          : actOf(event);
    if (!act) return;
    event.preventDefault();
    act(book);
  });
  tools.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'F6') return;
      event.preventDefault();
      el.focus({ preventScroll: true });
    },
    { signal },
  );
}
