import { discard, h, html } from '#kit/html';
import { editText } from '#office/editing';
import type { OpenBook } from './openbook';

/** How a key ends the edit: the steps to the next cell, or null when the text is discarded. Undefined for all other keys. */
function ending(event: KeyboardEvent): [columns: number, rows: number] | null | undefined {
  if (event.isComposing) return undefined;
  if (event.key === 'Enter') return [0, 1];
  if (event.key === 'Tab') return [event.shiftKey ? -1 : 1, 0];
  return event.key === 'Escape' ? null : undefined;
}

/** Opens a text field over the active cell, with the cell's text or `typed`. */
export function editCell(book: OpenBook, typed?: string): void {
  const field = h<HTMLTextAreaElement>(
    html`<textarea class="of-cin" rows="1" spellcheck="false" enterkeyhint="done" aria-label="Ячейка"></textarea>`,
  );
  const { grid, selection, sheet } = book;
  const { active } = selection;
  const end = book.startEdit(
    () => field.value,
    () => {
      watch.disconnect();
      if (document.activeElement === field) grid.el.focus({ preventScroll: true });
      discard(field);
    },
  );
  field.value = typed ?? editText(sheet.cells.at(active.c, active.r));

  field.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Enter' && event.altKey) return void document.execCommand('insertLineBreak');
    const steps = ending(event);
    if (steps === undefined) return;
    event.preventDefault();
    end(steps !== null);
    if (steps) book.move(...steps);
  });
  if (typed) book.drafting(typed);
  field.addEventListener('input', () => book.drafting(field.value));
  field.addEventListener('blur', () => {
    // When another window comes to the front, the field stays the page's `activeElement`: the edit goes on later.
    if (document.activeElement !== field) end(true);
  });
  for (const type of ['pointerdown', 'click', 'dblclick', 'paste']) field.addEventListener(type, (event) => event.stopPropagation());

  // On a phone, the keyboard covers half of the grid, so the cell is scrolled into view again.
  const watch = new ResizeObserver(() => grid.reveal(active));
  watch.observe(grid.el);
  field.style.setProperty('--room', `${grid.roomFrom(active.c)}px`);
  grid.cover(active, field);
  field.focus({ preventScroll: true });
  field.setSelectionRange(field.value.length, field.value.length);
}
