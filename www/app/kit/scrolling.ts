/** So long after its last step, scrolling is over. */
const REST = 150;

/** What is being scrolled, with the time of its last step. */
const last = new WeakMap<Element, number>();
let going: Element | null = null;
let timer = 0;

/** Whether somebody scrolls at the moment. */
export const isScrolling = (): boolean => !!going;

function rest(): void {
  going?.classList.remove('scrolls');
  going = null;
}

/**
 * While somebody scrolls, all the page's time is theirs: what moves by itself rests beneath the class `scrolls`. A single step
 * is a list that was put somewhere, which costs no more than that.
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
