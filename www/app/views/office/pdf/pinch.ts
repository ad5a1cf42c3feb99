/*
 * Turns two-finger touches into zoom steps. Each move is compared with the one before, not with
 * the start, and the pages are drawn sharply only when a finger is lifted.
 */
import type { Column } from './column';

interface Grip {
  x: number;
  y: number;
  /** The distance between the fingers. */
  span: number;
}

function gripOf([a, b]: TouchList): Grip {
  return { x: (a.clientX + b.clientX) / 2, y: (a.clientY + b.clientY) / 2, span: Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) };
}

/** Zooms the pages with two fingers. */
export function pinch(column: Column): void {
  const { el, body } = column;
  let last: Grip | null = null;

  const onStart = ({ touches }: TouchEvent) => {
    last = touches.length === 2 ? gripOf(touches) : null;
  };
  const onMove = ({ touches }: TouchEvent) => {
    if (!last || touches.length !== 2) return;
    const now = gripOf(touches);
    // While a drawing tool is active, the browser doesn't scroll.
    if (el.classList.contains('draw')) body.scrollBy(last.x - now.x, last.y - now.y);
    // Fingers moving from 100 to 120 pixels apart turn a zoom of 1 into 1.2. As `column.zoom` is
    // already limited, reversing at a limit takes effect at once.
    column.zoomTo((column.zoom * now.span) / last.span, now.x, now.y);
    last = now;
  };
  const onEnd = () => {
    // Lifting the second finger finds `last` empty and doesn't draw again.
    if (last) column.sharpen();
    last = null;
  };
  el.addEventListener('touchstart', onStart, { passive: true });
  el.addEventListener('touchmove', onMove, { passive: true });
  el.addEventListener('touchend', onEnd);
  el.addEventListener('touchcancel', onEnd);
}
