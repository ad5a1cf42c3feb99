/** Scrolling counts as over when there was no step for this time, in ms. */
const REST = 150;

/** The time of each element's last step. */
const last = new WeakMap<Element, number>();
let going: Element | null = null;
let timer = 0;

export const isScrolling = (): boolean => !!going;

function rest(): void {
  going?.classList.remove('scrolls');
  going = null;
}

/**
 * Sets the class `scrolls` while the user scrolls, which pauses animations beneath it. A single scroll event doesn't count: a program has
 * set the position.
 */
document.addEventListener(
  'scroll',
  ({ target }) => {
    if (!(target instanceof Element)) return;
    const now = performance.now();
    const goesOn = now - (last.get(target) ?? Number.NEGATIVE_INFINITY) < REST;
    last.set(target, now);
    if (!goesOn) return;
    if (going !== target) {
      rest();
      going = target;
      target.classList.add('scrolls');
    }
    clearTimeout(timer);
    timer = window.setTimeout(rest, REST);
  },
  { capture: true, passive: true },
);
