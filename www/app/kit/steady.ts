import { drawnSize } from './scale';
import { isDesk } from './side';

/**
 * Makes a `change` above the given elements without moving them under the user's finger: the page scrolls along with most of them, or
 * with the first. Returns by how many pixels they have moved all the same, as at the top of the page.
 */
export function keepStill(candidates: readonly (Element | null | undefined)[], change: () => void): number {
  const places = new Map<Element, number>();
  for (const one of candidates) if (one?.checkVisibility({ visibilityProperty: true })) places.set(one, one.getBoundingClientRect().top);
  const [first] = places.keys();
  const scroller = first?.closest<HTMLElement>('.page-body, .tab');
  // When the user comes back to the top of a tab, they are to see the change.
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
    // A short page needs more room at its end to scroll that far.
    const room = Number.parseFloat(getComputedStyle(scroller).paddingBottom) + scroller.clientHeight;
    scroller.style.paddingBottom = `${room}px`;
    scroll();
    scroller.style.paddingBottom = `${room - (scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight)}px`;
  }
  return moved();
}
