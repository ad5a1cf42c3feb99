import { FOCUSABLE } from './focus';
import { $$ } from './html';

interface Options {
  /** The rows between which the arrows move. */
  rows(): HTMLElement[];
  /** The rows stand side by side. */
  grid?: boolean;
  /** Focuses a row. */
  go?(row: HTMLElement): void;
  /** The row that gets the focus when Tab enters the list. `last` is the one that had it before, and the default. */
  enter?(last?: HTMLElement): HTMLElement | undefined;
  /** Draws the rows at the beginning or the end, for lists that draw only a part. */
  reach?(end: boolean): Promise<unknown>;
  signal?: AbortSignal;
}

/** Set while Tab moves the focus. Focus from elsewhere, as after a dialog, means exactly that row. */
let tabbing = false;
/** Set while the focus passes the edge of the list on its way out. */
let leaving = false;
addEventListener(
  'keydown',
  ({ key }) => {
    tabbing = key === 'Tab';
    if (tabbing) setTimeout(() => (tabbing = false));
  },
  { capture: true },
);

/** Elements that use the arrow keys themselves. */
const OWN_KEYS = 'input, textarea, select, [contenteditable], [role="slider"], [role="radio"], [role="tab"]';

const focusOn = (row: HTMLElement): void => {
  row.focus({ preventScroll: true });
  row.scrollIntoView({ block: 'nearest' });
};

/** The nearest row in the next line of a grid. */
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

/** The row to which a key leads. */
function target(key: string, rows: HTMLElement[], at: number, grid?: boolean): HTMLElement | undefined {
  const step = /Up|Left/.test(key) ? -1 : 1;
  if (/Left|Right/.test(key)) return grid ? rows[at + step] : undefined;
  if (key.startsWith('Arrow')) return grid ? inNextLine(rows, at, step) : rows[at + step];
  const { top } = rows[at].getBoundingClientRect();
  const isFar = (row: HTMLElement) => (row.getBoundingClientRect().top - top) * step > innerHeight * 0.7;
  return step > 0 ? (rows.find(isFar) ?? rows.at(-1)) : (rows.findLast(isFar) ?? rows[0]);
}

/** Lets Tab leave the list, unless the row has more buttons in that direction. */
function tabOut(list: HTMLElement, row: HTMLElement, at: Element, back: boolean): void {
  const way = back ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  if ($$(FOCUSABLE, row).some((one) => at.compareDocumentPosition(one) & way && one.checkVisibility())) return;
  // From the list's edge, the browser moves on to the next element outside.
  leaving = true;
  $$(FOCUSABLE, list)
    .at(back ? 0 : -1)
    ?.focus({ preventScroll: true });
  leaving = false;
}

/**
 * Makes a long list one stop for Tab. Arrows move between its rows, Home and End to its ends, PageUp and PageDown by a window. Buttons
 * inside the focused row stay in reach of Tab.
 */
export function oneStop(list: HTMLElement, { rows, grid, go = focusOn, enter, reach, signal }: Options): void {
  let last: HTMLElement | undefined;
  list.addEventListener(
    'focusin',
    ({ target, relatedTarget }) => {
      if (leaving) return;
      const comes = tabbing && !list.contains(relatedTarget as Node | null);
      // The row may have been drawn anew.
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
