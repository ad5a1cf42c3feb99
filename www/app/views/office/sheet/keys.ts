import { letterOf } from '#kit/keys';
import { editCell } from './celledit';
import { copyCells } from './clipboard';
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
  x: (book) => void copyCells(book).then((copied) => copied && book.change(clear)),
  y: (book) => book.undo(true),
  z: (book) => book.undo(),
};

/** What a key does while the grid has the focus; nothing where the browser's own answer is wanted. */
function actOf(event: KeyboardEvent): ((book: OpenBook) => void) | undefined {
  const { key, shiftKey } = event;
  // With AltGr, which counts as both keys, one types signs.
  const command = (event.ctrlKey || event.metaKey) && !event.getModifierState('AltGraph');
  if (command && shiftKey) return letterOf(event) === 'z' ? COMMANDS.y : undefined;
  if (command) return event.altKey ? undefined : COMMANDS[letterOf(event)];
  if (key === 'Tab') return (book) => book.move(shiftKey ? -1 : 1, 0);
  if (key === 'Enter' || key === 'F2') return (book) => editCell(book);
  if (key === 'Delete' || key === 'Backspace') return (book) => book.change(clear);
  if (Object.hasOwn(STEPS, key)) return (book) => book.move(...STEPS[key], shiftKey);
  const typed = !event.isComposing && [...key].length === 1 && (!event.altKey || event.getModifierState('AltGraph'));
  return typed ? (book) => editCell(book, key) : undefined;
}

/** Answers the keys that the grid gets. */
export function onKeys(book: OpenBook): void {
  book.grid.el.addEventListener('keydown', (event) => {
    const act = actOf(event);
    if (!act) return;
    event.preventDefault();
    act(book);
  });
}
