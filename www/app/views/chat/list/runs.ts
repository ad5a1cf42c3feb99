import type { ChatView } from '../view';

/** Messages of one sender within so many ms of each other form a run. */
const CLOSE = 300_000;

const together = (a: Element | null, b: Element | null): boolean => {
  if (!a?.matches('.msg') || !b?.matches('.msg')) return false;
  const [before, after] = [(a as HTMLElement).dataset, (b as HTMLElement).dataset];
  return before.sender === after.sender && Math.abs(Number(after.t) - Number(before.t)) < CLOSE;
};

function mark(row: Element): void {
  if (!row.matches('.msg')) return;
  const last = !together(row, row.nextElementSibling);
  row.classList.toggle('first', !together(row.previousElementSibling, row));
  row.classList.toggle('last', last);
  const bubble = row.querySelector('.bubble');
  bubble?.classList.toggle('tail', last && !bubble.matches('.clean, .big'));
}

/** Marks the first and last row of each run: beside one row, or in the whole list. */
export function group(view: ChatView, around?: Element | null): void {
  const rows = around ? [around.previousElementSibling, around, around.nextElementSibling] : [...view.list.children];
  for (const row of rows) if (row) mark(row);
}
