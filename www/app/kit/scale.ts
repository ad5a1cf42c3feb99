import { settings } from '#core/settings';

/** The zoom of the interface; 1 is normal. Pointer events count in the window's pixels, styles in zoomed ones. */
export const scale = (): number => Math.min(160, Math.max(80, Number(settings.uiScale) || 100)) / 100;

interface Point {
  x: number;
  y: number;
}

/** The position of a finger or the mouse, in the window's pixels. */
export function pointOf(event: MouseEvent | TouchEvent): Point {
  const at = 'changedTouches' in event ? event.changedTouches[0] : event;
  return { x: at.clientX, y: at.clientY };
}

/**
 * How many pixels of `getBoundingClientRect` make one of the window's. Browsers differ; the body is as wide as the window, so it tells.
 */
const unit = (): number => document.body.getBoundingClientRect().width / innerWidth;

/** How many pixels of `getBoundingClientRect` make one of a style's. */
export const drawnSize = (): number => unit() * scale();

/** The position of a pointer inside an element, in pixels for the styles of its children. */
export function pointIn(element: Element, event: MouseEvent | TouchEvent): Point {
  const { x, y } = pointOf(event);
  const { left, top } = element.getBoundingClientRect();
  return { x: (x - left / unit()) / scale(), y: (y - top / unit()) / scale() };
}
