/*
 * Follows one finger from touchstart to touchend and draws the page, and the layer under it,
 * straight from the distance covered. The class `dragging` marks that the gesture has been
 * recognised; until then nothing moves, and a lifted finger changes nothing.
 */
import { scale } from './scale';

/** Lets a finger that starts at the left edge push the page aside; far enough, and it closes. */
export function swipeBack(page: HTMLElement, beneath: () => HTMLElement | null, close: () => void): void {
  let start: Touch | null = null;
  let layer: HTMLElement | null = null;
  let distance = 0;

  const end = () => {
    start = null;
    if (!page.classList.contains('dragging')) return;
    for (const element of [page, layer]) {
      element?.classList.remove('dragging');
      element?.style.removeProperty('transform');
      element?.style.removeProperty('--dim');
    }
    if (distance > 0.33 * innerWidth) close();
  };

  page.addEventListener(
    'touchstart',
    (event) => {
      distance = 0;
      start = event.touches.length === 1 && event.touches[0].clientX <= 28 ? event.touches[0] : null;
    },
    { passive: true },
  );
  page.addEventListener(
    'touchmove',
    (event) => {
      if (!start) return;
      const across = event.touches[0].clientX - start.clientX;
      if (!page.classList.contains('dragging')) {
        // A finger that strays up or down first is scrolling, so the gesture is given up until the
        // next touchstart.
        if (Math.abs(event.touches[0].clientY - start.clientY) > 14) start = null;
        if (!start || across <= 10) return;
        layer = beneath();
        for (const element of [page, layer]) element?.classList.add('dragging');
      }
      distance = Math.max(0, across);
      const done = distance / innerWidth;
      page.style.transform = `translateX(${distance / scale()}px)`;
      // Halfway across, the layer stands at -11% and `--dim` is 0.175; both reach 0 at the full
      // width.
      layer?.style.setProperty('transform', `translateX(${22 * (done - 1)}%)`);
      layer?.style.setProperty('--dim', String(0.35 * (1 - done)));
    },
    { passive: true },
  );
  page.addEventListener('touchend', end);
  page.addEventListener('touchcancel', () => {
    // Must precede end(), which would otherwise close a page dragged beyond a third of the width.
    distance = 0;
    end();
  });
}
