import { $$ } from '#kit/html';
import { animate } from '#kit/motion';
import type { ChatView } from '../view';

/** Where the user reads, as last measured. Whatever changes in the list, this stays where it is. */
export interface Place {
  /** The last row that begins above the lower edge, and where it begins in the content. */
  row: HTMLElement | null;
  y: number;
  /** The scroll position and the height of the visible part. */
  top: number;
  height: number;
  /** How far away the end is. */
  gap: number;
  /** How far the last scroll step went, downwards. */
  step: number;
}

/** Nearer than this to the end, the list stays there by itself while its content grows. */
const END = 4;

const yOf = (view: ChatView, row: HTMLElement): number => view.list.offsetTop + row.offsetTop;

/** The last row that begins above a height in the content. */
function rowAt(view: ChatView, y: number): HTMLElement | null {
  const rows = view.list.children as HTMLCollectionOf<HTMLElement>;
  let [low, high] = [0, rows.length - 1];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (yOf(view, rows[middle]) < y) low = middle;
    else high = middle - 1;
  }
  return rows[low] ?? null;
}

function measure(view: ChatView): void {
  const { scrollTop: top, clientHeight: height, scrollHeight } = view.scroller;
  const row = rowAt(view, top + height);
  view.place = { row, y: row ? yOf(view, row) : 0, top, height, gap: scrollHeight - top - height, step: 0 };
}

/** Browsers that keep no place by themselves let a turn of the wheel run to its end as if nothing had come in above. */
const OVERRIDES = !CSS.supports('overflow-anchor', 'auto');

/** Sets the scroll position. Where a wheel scroll that still runs would override it, that one ends; the next goes on from here. */
function scrollTo(view: ChatView, top: number): void {
  const { scroller } = view;
  if (OVERRIDES && performance.now() - view.wheeledAt < 500 && Math.abs(top - scroller.scrollTop) >= 1) {
    scroller.style.overflowY = 'hidden';
    void scroller.offsetHeight;
    scroller.style.overflowY = '';
  }
  scroller.scrollTop = top;
}

/** Brings the list back to where the user reads after something changed its size, or that of the page. */
function settle(view: ChatView): void {
  const { scroller, place } = view;
  // A page beneath another may have no size; its place is kept until it shows again.
  if (!scroller.clientHeight) return;
  if (place.gap < END) scrollTo(view, scroller.scrollHeight);
  // Seen from the lower edge, so that the keyboard and a growing field push up what stands above them.
  else if (place.row?.isConnected) scrollTo(view, place.top + yOf(view, place.row) - place.y + place.height - scroller.clientHeight);
  measure(view);
  if (view.gliding) glide(view, view.place.top - place.top);
  view.gliding = false;
}

/**
 * The list is at its new place at once and only looks as if it were still on its way: nothing that comes meanwhile can
 * stop it half-way, and however far the way is, it takes a moment.
 */
function glide(view: ChatView, distance: number): void {
  const { list, scroller } = view;
  const most = scroller.clientHeight / 2;
  const from = Math.max(-most, Math.min(most, distance));
  // It ends where the list stands: left in force, it costs no frame more to take it off.
  if (from) animate(list, { transform: [`translateY(${from}px)`, 'translateY(0)'] }, { duration: 280, fill: 'forwards' });
}

/** Changes the list while what the user reads stays where it is. */
export function hold(view: ChatView, change: () => void): void {
  const { place, scroller } = view;
  // Other rows in sight stand in for the one that may leave.
  const seen: [HTMLElement, number][] = [];
  if (place.gap >= END && scroller.clientHeight)
    for (let row = place.row; row && yOf(view, row) + row.offsetHeight > place.top; row = row.previousElementSibling as HTMLElement | null)
      seen.push([row, yOf(view, row)]);
  change();
  if (!place.row?.isConnected) {
    const left = seen.find(([row]) => row.isConnected);
    if (left) [place.row, place.y] = left;
  }
  settle(view);
}

/** Puts the focus on a message as a whole. From there Tab leads into it, to hidden words and commands too. */
export function focusRow(row: Element | null | undefined): void {
  const target = row?.querySelector<HTMLElement>('.bubble') ?? (row as HTMLElement | null | undefined);
  if (!target) return;
  target.tabIndex = -1;
  target.focus({ preventScroll: true });
  for (const word of $$('.spoiler, .cmd', target)) word.tabIndex = 0;
}

/** What can be pressed in a row, in the order of the row. */
const actsOf = (row: HTMLElement): HTMLElement[] => $$('[data-act]', row);

/** The row was built anew: it stands for the old one, and the focus that was in it stays there. */
export function replaceRow(view: ChatView, old: HTMLElement, row: HTMLElement): void {
  const focused = old.contains(document.activeElement) && (document.activeElement as HTMLElement);
  const same = focused && actsOf(row)[actsOf(old).indexOf(focused)];
  // Without the room around a run the list would be shorter for a moment, and slip from its end.
  for (const end of ['first', 'last']) row.classList.toggle(end, old.classList.contains(end));
  old.replaceWith(row);
  if (same && same.dataset.act === focused.dataset.act) same.focus({ preventScroll: true });
  else if (focused) focusRow(row);
  if (view.place.row === old) view.place.row = row;
}

export function scrollBottom(view: ChatView, smooth = false): void {
  view.place.gap = 0;
  view.gliding = smooth;
  settle(view);
}

/** After other messages took the place of the list: the next movement comes from the side on which the old ones were. */
export function enterFrom(view: ChatView, side: 'above' | 'below'): void {
  view.place.top = side === 'above' ? view.scroller.scrollHeight : 0;
}

/** Brings a row to the middle of the visible part; one that is higher than it shows its beginning. */
export function scrollToRow(view: ChatView, row: HTMLElement): void {
  const { scroller, place } = view;
  scrollTo(view, yOf(view, row) - Math.max(0, scroller.clientHeight - row.offsetHeight) / 2);
  measure(view);
  glide(view, view.place.top - place.top);
}

/** Follows the list's position and size as long as the view lives. `moved` runs after the user scrolled or the size changed. */
export function watchScroll(view: ChatView, moved: () => void): void {
  const { scroller, list, signal } = view;
  scroller.addEventListener(
    'scroll',
    () => {
      // The echo of a place that was set here says nothing new; content that came since would only confuse it.
      // While the visible part changes its size the browser moves the list by itself, and it is settled in a moment.
      const { top, height } = view.place;
      if (scroller.scrollTop === top || scroller.clientHeight !== height) return;
      measure(view);
      view.place.step = view.place.top - top;
      moved();
    },
    { passive: true, signal },
  );
  const turn = () => {
    view.wheeledAt = performance.now();
  };
  scroller.addEventListener('wheel', turn, { passive: true, signal });
  // Runs after layout and before painting, so nobody sees the list out of place.
  const sizes = new ResizeObserver(() => {
    settle(view);
    moved();
  });
  sizes.observe(scroller);
  sizes.observe(list);
  signal.addEventListener('abort', () => sizes.disconnect());
}
