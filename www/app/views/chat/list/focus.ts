import { focusedNow } from '#kit/focus';
import { $$ } from '#kit/html';
import { passPress } from '#kit/press';

/** Focuses a message as a whole. Tab then leads to the links and buttons in it. */
export function focusRow(row: Element | null | undefined): void {
  const target = row?.querySelector<HTMLElement>('.bubble') ?? (row as HTMLElement | null | undefined);
  if (!target) return;
  target.tabIndex = 0;
  target.focus({ preventScroll: true });
  for (const word of $$('.spoiler, .cmd', target)) word.tabIndex = 0;
}

const actsOf = (row: HTMLElement): HTMLElement[] => $$('[data-act]', row);

/** Replaces a row by its new version. Focus and a press in progress go on in the new row. */
export function swapRow(old: HTMLElement, row: HTMLElement): void {
  // `focusedNow` also knows a disabled button that waits for its answer: a move in a game comes back as a changed message.
  const at = focusedNow();
  const focused = old.contains(at) && at;
  const same = focused && actsOf(row)[actsOf(old).indexOf(focused)];
  // The new row takes over `first` and `last`. Without their margins the list would be shorter for a moment, and scroll away from its end.
  for (const end of ['first', 'last']) row.classList.toggle(end, old.classList.contains(end));
  old.replaceWith(row);
  passPress(old, row);
  if (same && same.dataset.act === focused.dataset.act && !same.matches(':disabled')) same.focus({ preventScroll: true });
  else if (focused) focusRow(row);
}
