import type { ChatView } from '../view';

/** Messages of one sender that follow each other this closely (ms) belong together. */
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

/** Marks the ends of the runs of one sender: around one row, or in the whole list. */
export function group(view: ChatView, around?: Element | null): void {
  const rows = around ? [around.previousElementSibling, around, around.nextElementSibling] : [...view.list.children];
  for (const row of rows) if (row) mark(row);
}
