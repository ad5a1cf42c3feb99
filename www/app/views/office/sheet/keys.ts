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

/** Keys that go further: to the ends of a row, with Ctrl to those of the table, and by as many rows as one sees. */
const LEAPS: Record<string, Leap | undefined> = {
  Home: ({ selection }, command) => [0, command ? 0 : selection.active.r],
  End({ selection, sheet }, command) {
    const { cols, rows } = sheet.cells.extent();
    return [Math.max(cols, 1) - 1, command ? Math.max(rows, 1) - 1 : selection.active.r];
  },
  PageDown: ({ selection: { active }, grid }) => [active.c, Math.min(active.r + grid.rowsInSight, grid.rows - 1)],
  PageUp: ({ selection: { active }, grid }) => [active.c, Math.max(active.r - grid.rowsInSight, 0)],
};

/** Whether Tab goes on to what stands before or after the grid. */
function leaves({ key, shiftKey }: KeyboardEvent, { grid, selection }: OpenBook): boolean {
  return key === 'Tab' && selection.active.c === (shiftKey ? 0 : grid.columns.count - 1);
}

/** What a key does while the grid has the focus; nothing where the browser's own answer is wanted. */
function actOf(event: KeyboardEvent): ((book: OpenBook) => void) | undefined {
  const { key, shiftKey } = event;
  const leap = LEAPS[key];
  // AltGr counts as Ctrl and Alt, and types signs.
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

/** Answers the keys that the grid gets. F6 leads to its tools and back. So does Escape one way: pressed there, it closes the page. */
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
