import { debounce } from '#core/async';
import { $, $$, type Html, html } from './html';
import { smoothly } from './motion';
import { haptic } from './touch';

export interface Choice {
  value: string;
  label: string | Html;
  /** What a screen reader says in place of a sign. */
  title?: string;
}

/** A choice of a few, side by side, with a mark that slides under the chosen one. `choices` makes it answer. */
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
  /** Marks another one as chosen; nobody is told. */
  choose(value: string): void;
}

const groups = new WeakMap<HTMLElement, Choices>();
/** Ends what listens in a group. */
const lives = new WeakMap<HTMLElement, AbortController>();

/** After so many ms on a choice, the arrows have only passed the ones before it. */
const SETTLED = 500;

/** The choices to which an element in their group belongs. */
export const choicesOf = (element: HTMLElement): Choices | undefined => groups.get(element.closest<HTMLElement>('[role="radiogroup"]')!);

/**
 * Makes a group answer of which one is chosen: radio rows, segments, chips, tabs. Taps and arrow keys choose; what the arrows
 * only pass isn't told. The elements carry their role and `data-value`; they may be drawn again later.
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
      // The group is one stop of the Tab key.
      other.tabIndex = on || (!element && other === list[0]) ? 0 : -1;
    }
    placeMark(slide);
  };
  /** What was chosen before the arrows moved on, and where they are. */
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
  // Fonts that arrive, another label and a turned phone move what lies under the mark.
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
