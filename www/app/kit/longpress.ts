import { after } from '#core/async';
import { haptic } from './touch';

interface LongPressOptions {
  ms?: number;
  /** For lists: `run` gets the nearest element that matches this selector. */
  match?: string;
  signal?: AbortSignal;
}

/** Handles a long touch, a right click and the menu key, each once. The click that follows a long touch is ignored. */
export function longPress(
  element: HTMLElement,
  run: (event: TouchEvent | MouseEvent, target: HTMLElement) => void,
  { ms = 420, match, signal }: LongPressOptions = {},
): void {
  let from: Touch | null = null;
  let stop = () => {};
  let fired = false;

  const targetOf = (event: Event): HTMLElement | null => {
    if (!match) return element;
    const target = (event.target as Element).closest<HTMLElement>(match);
    return target && element.contains(target) ? target : null;
  };

  element.addEventListener(
    'touchstart',
    (event) => {
      stop();
      fired = false;
      const target = targetOf(event);
      from = target && event.touches.length === 1 ? event.touches[0] : null;
      if (!from || !target) return;
      stop = after(
        ms,
        () => {
          fired = true;
          haptic(15);
          run(event, target);
        },
        signal,
      );
    },
    { passive: true, signal },
  );
  element.addEventListener(
    'touchmove',
    (event) => {
      const { clientX, clientY } = event.touches[0];
      if (from && Math.max(Math.abs(clientX - from.clientX), Math.abs(clientY - from.clientY)) > 10) stop();
    },
    { passive: true, signal },
  );
  element.addEventListener(
    'touchend',
    (event) => {
      stop();
      from = null;
      if (fired && event.cancelable) event.preventDefault();
    },
    { signal },
  );
  element.addEventListener(
    'touchcancel',
    () => {
      stop();
      from = null;
    },
    { signal },
  );
  element.addEventListener(
    'contextmenu',
    (event) => {
      const target = targetOf(event);
      if (!target) return;
      event.preventDefault();
      // Browsers send `contextmenu` for a long touch as well: before the timer, after it, or when the finger leaves.
      const touched = !!from || (event as PointerEvent).pointerType === 'touch';
      if (touched && fired) return;
      stop();
      fired = touched;
      run(event, target);
    },
    { signal },
  );
}
