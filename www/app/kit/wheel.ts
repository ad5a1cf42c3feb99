import { after } from '#core/async';
import { fill, h, html } from './html';
import { haptic } from './touch';

/** The height of a row, as in the style sheet. */
const ROW = 44;

const KEYS: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, PageUp: -5, PageDown: 5, Home: -999, End: 999 };

export type Rows = readonly (string | number)[];

export interface Wheel {
  el: HTMLElement;
  /** The chosen row: the one in the band, or the one to which the wheel is turning. */
  index(): number;
  /** Moves to a row at once. The wheel must be in the document. */
  jump(index: number): void;
  fill(rows: Rows): void;
}

/** A wheel with rows: the one that comes to rest in the band is chosen. Fingers, the mouse wheel and keys turn it. */
export function wheel(label: string, rows: Rows, onRest: () => void, signal: AbortSignal): Wheel {
  const el = h(html`<div class="wheel" role="spinbutton" tabindex="0" aria-label="${label}"></div>`);
  let goal: number | null = null;
  let marked: Element | null = null;

  const inside = (index: number) => Math.max(0, Math.min(el.childElementCount - 1, index));
  const inBand = () => inside(Math.round(el.scrollTop / ROW));
  const index = () => goal ?? inBand();

  const mark = () => {
    const row = el.children[inBand()];
    if (row === marked) return false;
    marked?.classList.remove('on');
    row.classList.add('on');
    el.ariaValueText = row.textContent;
    marked = row;
    return true;
  };
  const turn = (to: number) => {
    goal = inside(to);
    el.scrollTo({ top: goal * ROW });
  };

  let cancel = () => {};
  el.addEventListener('scroll', () => {
    if (mark()) haptic(3);
    cancel();
    const rest = () => {
      // On a slow device, the wheel may pause on its way.
      if (goal !== null && goal !== inBand()) return;
      goal = null;
      onRest();
    };
    cancel = after(90, rest, signal);
  });
  el.addEventListener('click', ({ target }) => {
    if (target !== el) turn([...el.children].indexOf(target as Element));
  });
  el.addEventListener('keydown', (event) => {
    if (!(event.key in KEYS)) return;
    event.preventDefault();
    turn(index() + KEYS[event.key]);
  });

  let rolled = 0;
  el.addEventListener('wheel', (event) => {
    event.preventDefault();
    // A notch of the mouse wheel moves one row, however far the browser would scroll.
    rolled += Math.max(-ROW, Math.min(ROW, event.deltaY * (event.deltaMode ? ROW : 1)));
    const steps = Math.trunc(rolled / ROW);
    rolled -= steps * ROW;
    if (steps) turn(index() + steps);
  });
  const followFinger = (event: Event) => {
    // Otherwise the gesture would pull the sheet down.
    event.stopPropagation();
    goal = null;
  };
  el.addEventListener('touchstart', followFinger, { passive: true });

  const fillRows = (list: Rows) => fill(el, html`${list.map((row) => html`<div>${row}</div>`)}`);
  fillRows(rows);
  return {
    el,
    index,
    fill: fillRows,
    jump(to) {
      goal = null;
      el.scrollTo({ top: inside(to) * ROW, behavior: 'instant' });
      mark();
    },
  };
}
