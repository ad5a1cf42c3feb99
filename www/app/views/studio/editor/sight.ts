import { debounce } from '#core/async';

/**
 * The field has room for so many more pixels and lines than its text needs: with each change of its size, the browser lays out
 * all of it.
 */
const ROOM = 120;
const SPARE = 100;

/** Where each line begins. */
function startsOf(text: string): number[] {
  const starts = [0];
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) starts.push(at + 1);
  return starts;
}

export interface Sight {
  /** Where each line begins. */
  readonly starts: readonly number[];
  /** To be called after every change of the text. */
  fit(): void;
  /** The lines in the window, and the one after them. */
  lines(): [from: number, to: number];
  /** How many lines the keys for pages go on. */
  page(): number;
  /** Line and column of a place in the text, both from 0. */
  spot(at: number): [line: number, column: number];
  /** Scrolls no farther than needed to have a place in the window. `left` tells how far it is from the edge, when its line is there. */
  reveal(line: number, left: () => number): void;
}

/**
 * Keeps the field as large as its text. It never scrolls by itself then, which would leave the coloured text behind: both are
 * scrolled together.
 */
export function sight(scroller: HTMLElement, numbers: HTMLElement, box: HTMLElement, field: HTMLTextAreaElement): Sight {
  let starts = [0];
  /** The most letters in a line when the width was measured. */
  let longest = 0;

  const widen = () => {
    if (field.scrollWidth > field.clientWidth) box.style.minWidth = `${field.scrollWidth + ROOM}px`;
  };
  const letters = () => starts.reduce((most, start, at) => Math.max(most, (starts[at + 1] ?? field.textLength + 1) - start), 0);
  const narrow = debounce(500, () => {
    const { scrollLeft } = scroller;
    longest = letters();
    box.style.minWidth = '';
    widen();
    scroller.scrollLeft = scrollLeft;
  });
  const height = () => Number.parseFloat(getComputedStyle(field).lineHeight);
  const lineOf = (at: number): number => {
    let [from, to] = [0, starts.length];
    while (to - from > 1) {
      const middle = (from + to) >> 1;
      if (starts[middle] <= at) from = middle;
      else to = middle;
    }
    return from;
  };

  return {
    get starts() {
      return starts;
    },
    fit() {
      starts = startsOf(field.value);
      box.style.minHeight = `calc(${starts.length}lh + 24px)`;
      field.style.height = `calc(${Math.ceil(starts.length / SPARE) * SPARE}lh + 24px)`;
      // In whole pixels: the browser rounds where a field stands, and not where a text does.
      numbers.style.width = `${String(starts.length).length * 9 + 28}px`;
      widen();
      const most = letters();
      if (most < longest) narrow();
      else longest = most;
    },
    lines() {
      const from = Math.min(starts.length - 1, Math.floor(scroller.scrollTop / height()));
      return [from, Math.min(starts.length, from + Math.ceil(scroller.clientHeight / height()) + 1)];
    },
    page: () => Math.max(1, Math.floor(scroller.clientHeight / height()) - 1),
    spot(at) {
      const line = lineOf(at);
      return [line, at - starts[line]];
    },
    reveal(line, left) {
      const top = line * height();
      scroller.scrollTop = Math.max(Math.min(scroller.scrollTop, top), top + height() + 24 - scroller.clientHeight);
      const from = left();
      const width = scroller.clientWidth - numbers.offsetWidth;
      scroller.scrollLeft = Math.max(Math.min(scroller.scrollLeft, from - 24), from + 24 - width);
    },
  };
}
