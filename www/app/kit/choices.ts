import { debounce } from '#core/async';
import { $, $$, type Html, html } from './html';
import { smoothly } from './motion';
import { haptic } from './touch';

export interface Choice {
  value: string;
  label: string | Html;
  /** For screen readers, where the label is a sign. */
  title?: string;
}

/** A few choices side by side, with a mark that slides under the chosen one. Needs `choices`. */
export const segmented = (label: string, list: readonly Choice[], chosen?: string): Html => html`
  <div class="segmented" role="radiogroup" aria-label="${label}">
    <i class="slide-mark"></i>${list.map(
      ({ value, label, title }) =>
        html`<button type="button" role="radio" data-value="${value}" aria-checked="${value === chosen}" ${title && html`title="${title}" aria-label="${title}"`}>${label}</button>`,
    )}
  </div>`;

const KEYS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1, Home: -Infinity, End: Infinity };

export interface Choices {
  readonly value: string | undefined;
  /** Marks a choice without calling `onChoose`. */
  choose(value: string): void;
}

const groups = new WeakMap<HTMLElement, Choices>();
const lives = new WeakMap<HTMLElement, AbortController>();

/** While the arrow keys move on within this time (ms), the choices passed aren't reported. */
const SETTLED = 500;

export const choicesOf = (element: HTMLElement): Choices | undefined => groups.get(element.closest<HTMLElement>('[role="radiogroup"]')!);

/**
 * Makes a group of radio rows, segments, chips or tabs work: taps and arrow keys choose. Each choice needs a role and `data-value`. They
 * may be drawn again later.
 */
export function choices(group: HTMLElement, onChoose: (value: string, element: HTMLElement) => void): Choices {
  lives.get(group)?.abort();
  const life = new AbortController();
  const { signal } = life;
  lives.set(group, life);
  const all = () => $$('[role="radio"], [role="tab"]', group);
  const isChosen = (element: HTMLElement) => (element.role === 'tab' ? element.ariaSelected : element.ariaChecked) === 'true';
  const chosen = () => all().find(isChosen);

  const placeMark = (slide: boolean) => {
    const [mark, under] = [$('.slide-mark', group), chosen()];
    if (!mark) return;
    mark.hidden = !under;
    mark.classList.toggle('slides', slide);
    if (!under) return;
    mark.style.width = `${under.offsetWidth}px`;
    mark.style.transform = `translateX(${under.offsetLeft}px)`;
  };
  const mark = (element: HTMLElement | undefined, slide = false) => {
    const list = all();
    for (const other of list) {
      const on = other === element;
      if (other.role === 'tab') other.ariaSelected = String(on);
      else other.ariaChecked = String(on);
      other.classList.toggle('active', on);
      // The Tab key stops at one choice only.
      other.tabIndex = on || (!element && other === list[0]) ? 0 : -1;
    }
    placeMark(slide);
  };
  /** The choice before the arrow keys began to move, and the present one. */
  let passing: { from?: HTMLElement; to: HTMLElement } | undefined;
  const settle = debounce(SETTLED, () => {
    const { from, to } = passing!;
    passing = undefined;
    if (to !== from) onChoose(to.dataset.value ?? '', to);
  });
  const choose = (to: HTMLElement) => {
    if (isChosen(to)) return;
    passing = { from: passing ? passing.from : chosen(), to };
    haptic(6);
    mark(to, true);
    to.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: smoothly() });
    settle();
  };

  group.addEventListener(
    'click',
    ({ target }) => {
      const element = all().find((other) => other.contains(target as Node));
      if (!element) return;
      choose(element);
      settle.now();
    },
    { signal },
  );
  group.addEventListener('focusout', ({ relatedTarget }) => group.contains(relatedTarget as Node | null) || settle.now(), { signal });
  group.addEventListener(
    'keydown',
    (event) => {
      const list = all();
      const at = list.indexOf(document.activeElement as HTMLElement);
      if (at < 0 || !(event.key in KEYS)) return;
      event.preventDefault();
      const step = KEYS[event.key];
      const next = Number.isFinite(step) ? list.at((at + step) % list.length)! : list.at(step < 0 ? 0 : -1)!;
      next.focus();
      choose(next);
    },
    { signal },
  );
  // Loaded fonts, new labels and a turned phone move the chosen element.
  const sizes = new ResizeObserver(() => placeMark(false));
  sizes.observe(group);
  signal.addEventListener('abort', () => {
    sizes.disconnect();
    settle.now();
  });
  mark(chosen());

  const made: Choices = {
    get value() {
      return chosen()?.dataset.value;
    },
    choose(value) {
      settle.cancel();
      passing = undefined;
      mark(all().find((element) => element.dataset.value === value));
    },
  };
  groups.set(group, made);
  return made;
}
