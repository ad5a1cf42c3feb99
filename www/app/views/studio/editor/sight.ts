import { debounce } from '#core/async';

/** The field is slightly larger than its text (pixels and lines), since the browser lays out the whole text whenever the size changes. */
const ROOM = 120;
const SPARE = 100;

/** The positions at which lines begin. */
function startsOf(text: string): number[] {
  const starts = [0];
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) starts.push(at + 1);
  return starts;
}

export interface Sight {
  /** The positions at which lines begin. */
  readonly starts: readonly number[];
  /** Call this after every change of the text. */
  fit(): void;
  /** The visible lines; `to` is exclusive. */
  lines(): [from: number, to: number];
  /** The number of lines for Page Up and Page Down. */
  page(): number;
  /** The line and column of a position, both from 0. */
  spot(at: number): [line: number, column: number];
  /** Scrolls a position into view. `left` returns its distance from the left edge, after its line was drawn. */
  reveal(line: number, left: () => number): void;
}

/** Keeps the text field as large as its text. So it never scrolls itself, and stays aligned with the coloured text. */
export function sight(scroller: HTMLElement, numbers: HTMLElement, box: HTMLElement, field: HTMLTextAreaElement): Sight {
  let starts = [0];
  /** The length of the longest line when the width was last measured. */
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
      // In whole pixels: browsers round the position of a text field, but not that of other text, and both have to match.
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
