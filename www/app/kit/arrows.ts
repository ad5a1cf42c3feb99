import { FOCUSABLE } from './focus';
import { $$ } from './html';

interface Options {
  /** Where the arrows lead. */
  rows(): HTMLElement[];
  /** Rows stand side by side. */
  grid?: boolean;
  /** How a row gets the focus. */
  go?(row: HTMLElement): void;
  /** Where one comes in, with the row where one was last; otherwise there, or at the first row. */
  enter?(last?: HTMLElement): HTMLElement | undefined;
  /** Brings the beginning or the end into being, where a list is longer than what is drawn of it. */
  reach?(end: boolean): Promise<unknown>;
  signal?: AbortSignal;
}

/** Whether Tab leads somewhere at this moment: what gives the focus back to a row means that row. */
let tabbing = false;
/** The focus only passes over the edge of a list, on its way out. */
let leaving = false;
addEventListener(
  'keydown',
  ({ key }) => {
    tabbing = key === 'Tab';
    if (tabbing) setTimeout(() => (tabbing = false));
  },
  { capture: true },
);

/** These have the arrow keys for themselves. */
const OWN_KEYS = 'input, textarea, select, [contenteditable], [role="slider"], [role="radio"], [role="tab"]';

const focusOn = (row: HTMLElement): void => {
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: 'nearest' });
};

/** The nearest one of the next line that has any. */
function inNextLine(rows: HTMLElement[], at: number, step: number): HTMLElement | undefined {
  const from = rows[at].getBoundingClientRect();
  const rest = step > 0 ? rows.slice(at + 1) : rows.slice(0, at).reverse();
  const first = rest.findIndex((row) => (row.getBoundingClientRect().top - from.top) * step > 4);
  if (first < 0) return undefined;
  const { top } = rest[first].getBoundingClientRect();
  const line = rest.slice(first).filter((row) => Math.abs(row.getBoundingClientRect().top - top) < 4);
  const away = (row: HTMLElement) => Math.abs(row.getBoundingClientRect().left - from.left);
  return line.reduce((best, row) => (away(row) < away(best) ? row : best));
}

/** Where a key leads from one of the rows. */
function target(key: string, rows: HTMLElement[], at: number, grid?: boolean): HTMLElement | undefined {
  const step = /Up|Left/.test(key) ? -1 : 1;
  if (/Left|Right/.test(key)) return grid ? rows[at + step] : undefined;
  if (key.startsWith('Arrow')) return grid ? inNextLine(rows, at, step) : rows[at + step];
  const { top } = rows[at].getBoundingClientRect();
  const isFar = (row: HTMLElement) => (row.getBoundingClientRect().top - top) * step > innerHeight * 0.7;
  return step > 0 ? (rows.find(isFar) ?? rows.at(-1)) : (rows.findLast(isFar) ?? rows[0]);
}

/** Has Tab go on behind the list, or in front of it, unless the row itself holds more for it. */
function tabOut(list: HTMLElement, row: HTMLElement, at: Element, back: boolean): void {
  const way = back ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if ($$(FOCUSABLE, row).some((one) => at.compareDocumentPosition(one) & way && one.checkVisibility())) return;
  // The browser goes on from there.
  leaving = true;
  $$(FOCUSABLE, list)
    .at(back ? 0 : -1)
    ?.focus({ preventScroll: true });
  leaving = false;
}

/**
 * Makes a long list one stop for Tab: the arrows lead from row to row, Home and End to its ends, PageUp and PageDown on by a
 * window. What the row with the focus holds, Tab still reaches.
 */
export function oneStop(list: HTMLElement, { rows, grid, go = focusOn, enter, reach, signal }: Options): void {
  let last: HTMLElement | undefined;
  list.addEventListener(
    'focusin',
    ({ target, relatedTarget }) => {
      if (leaving) return;
      const comes = tabbing && !list.contains(relatedTarget as Node | null);
      // It may have been drawn anew since.
      const { id } = last?.dataset ?? {};
      if (!last?.isConnected) last = id ? rows().find(({ dataset }) => dataset.id === id) : undefined;
      const way = comes && (enter?.(last) ?? last ?? rows()[0]);
      last = way || (rows().find((row) => row.contains(target as Node)) ?? last);
      if (way && way !== target) go(way);
    },
    { signal },
  );
  const toEnd = async (end: boolean) => {
    await reach?.(end);
    const row = rows().at(end ? -1 : 0);
    if (row) go(row);
  };
  list.addEventListener(
    'keydown',
    (event) => {
      const { key } = event;
      const at = event.target as Element;
      if (event.ctrlKey || event.metaKey || event.altKey || at.matches(OWN_KEYS)) return;
      const all = rows();
      const place = all.findIndex((row) => row.contains(at));
      if (place < 0) return;
      if (key === 'Tab') return tabOut(list, all[place], at, event.shiftKey);
      if (!/^(Arrow\w+|Home|End|PageUp|PageDown)$/.test(key)) return;
      event.preventDefault();
      if (key === 'Home' || key === 'End') return void toEnd(key === 'End');
      const next = target(key, all, place, grid);
      if (next) go(next);
    },
    { signal },
  );
}
