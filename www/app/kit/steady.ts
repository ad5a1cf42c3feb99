import { drawnSize } from './scale';
import { isDesk } from './side';

/**
 * For what comes and goes by itself above that at which a finger may be aimed: the page scrolls by as much as the change has moved
 * most of these elements, or the first of them. Answers how many pixels are left, below 0 at the top of the page.
 */
export function keepStill(candidates: readonly (Element | null | undefined)[], change: () => void): number {
  const places = new Map<Element, number>();
  for (const one of candidates) if (one?.checkVisibility({ visibilityProperty: true })) places.set(one, one.getBoundingClientRect().top);
  const [first] = places.keys();
  const scroller = first?.closest<HTMLElement>('.page-body, .tab');
  // Whoever comes back from a page to the top of a tab sees all of it.
  const isAway = !scroller?.scrollTop && !isDesk() && scroller?.closest('.covered');
  scroller?.style.removeProperty('padding-bottom');
  change();
  const moves = [...places].flatMap(([one, top]) =>
    one.checkVisibility() ? [{ one, by: Math.round(one.getBoundingClientRect().top - top) }] : [],
  );
  if (!scroller || !moves.length || isAway) return 0;
  const alike = ({ by }: { by: number }) => moves.filter((other) => other.by === by).length;
  const { one: still } = moves.reduce((most, move) => (alike(move) > alike(most) ? move : most));
  const moved = () => (still.getBoundingClientRect().top - places.get(still)!) / drawnSize();
  const scroll = () => scroller.scrollBy({ top: moved(), behavior: 'instant' });
  if (moved()) scroll();
  if (moved() >= 1) {
    // A short page gets as much room at its end as it needs to scroll so far.
    const room = Number.parseFloat(getComputedStyle(scroller).paddingBottom) + scroller.clientHeight;
    scroller.style.paddingBottom = `${room}px`;
    scroll();
    scroller.style.paddingBottom = `${room - (scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight)}px`;
  }
  return moved();
}
