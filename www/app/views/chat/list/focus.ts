import { focusedNow } from '#kit/focus';
import { $$ } from '#kit/html';
import { passPress } from '#kit/press';

/** Puts the focus on a message as a whole. From there Tab leads into it, to hidden words and commands too. */
export function focusRow(row: Element | null | undefined): void {
  const target = row?.querySelector<HTMLElement>('.bubble') ?? (row as HTMLElement | null | undefined);
  if (!target) return;
  target.tabIndex = 0;
  target.focus({ preventScroll: true });
  for (const word of $$('.spoiler, .cmd', target)) word.tabIndex = 0;
}

/** What can be pressed in a row, in the order of the row. */
const actsOf = (row: HTMLElement): HTMLElement[] => $$('[data-act]', row);

/** Puts a row that was built anew into the place of the old one. The focus that was in it stays there, and so does a finger. */
export function swapRow(old: HTMLElement, row: HTMLElement): void {
  // Also a button that waits for its answer: a move in a game comes back as a changed message.
  const at = focusedNow();
  const focused = old.contains(at) && at;
  const same = focused && actsOf(row)[actsOf(old).indexOf(focused)];
  // The new row takes over its place in the run. Without the room around that, the list would be shorter for a moment and slip
  // from its end.
  for (const end of ['first', 'last']) row.classList.toggle(end, old.classList.contains(end));
  old.replaceWith(row);
  passPress(old, row);
  if (same && same.dataset.act === focused.dataset.act && !same.matches(':disabled')) same.focus({ preventScroll: true });
  else if (focused) focusRow(row);
}
