import type { Sight } from './sight';

/** The distance to a range: negative before it, positive behind it, 0 inside. */
const beyond = (at: number, from: number, to: number): number => Math.min(0, at - from) + Math.max(0, at - to);

/**
 * Scrolls while the user drags a selection beyond the visible part, faster with the distance. The browser can't do it,
 * because the field itself doesn't scroll.
 */
export function scrollBySelecting(scroller: HTMLElement, numbers: HTMLElement, field: HTMLTextAreaElement, view: Sight): void {
  /** Extends the selection while the mouse rests outside and fires no events. */
  const extend = (down: boolean) => {
    const { selectionStart: start, selectionEnd: end } = field;
    const [first, last] = view.lines();
    if (down) field.setSelectionRange(start, Math.max(end, view.starts[last - 1]), 'forward');
    else field.setSelectionRange(Math.min(start, view.starts[first]), end, 'backward');
  };

  field.addEventListener('pointerdown', ({ pointerType, button }) => {
    if (pointerType !== 'mouse' || button) return;
    const life = new AbortController();
    const { signal } = life;
    let pace = { left: 0, top: 0 };
    const onMove = ({ clientX, clientY }: PointerEvent) => {
      const { left, right, top, bottom } = scroller.getBoundingClientRect();
      pace = { left: beyond(clientX, left + numbers.offsetWidth, right) / 8, top: beyond(clientY, top, bottom) / 8 };
    };
    const step = () => {
      if (signal.aborted) return;
      if (pace.left || pace.top) scroller.scrollBy(pace);
      if (pace.top) extend(pace.top > 0);
      requestAnimationFrame(step);
    };
    addEventListener('pointermove', onMove, { signal });
    for (const end of ['pointerup', 'pointercancel', 'blur'] as const) addEventListener(end, () => life.abort(), { signal });
    step();
  });
}
