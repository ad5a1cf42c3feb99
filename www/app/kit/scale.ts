import { settings } from '#core/settings';

/** How much the interface is enlarged (1 is its own size). Pointers count in the window's pixels, styles in the interface's own. */
export const scale = (): number => Math.min(160, Math.max(80, Number(settings.uiScale) || 100)) / 100;

interface Point {
  x: number;
  y: number;
}

/** Where a finger or the mouse is, in the window's pixels. */
export function pointOf(event: MouseEvent | TouchEvent): Point {
  const at = 'changedTouches' in event ? event.changedTouches[0] : event;
  return { x: at.clientX, y: at.clientY };
}

/** How many of the pixels that rectangles count in make one of the window's. Browsers differ; the body is as wide as the window, so it tells. */
const unit = (): number => document.body.getBoundingClientRect().width / innerWidth;

/** How many of the pixels that rectangles count in make one of the interface's own. */
export const drawnSize = (): number => unit() * scale();

/** Where the pointer is inside an element, in the pixels that styles of its children count in. */
export function pointIn(element: Element, event: MouseEvent | TouchEvent): Point {
  const { x, y } = pointOf(event);
  const { left, top } = element.getBoundingClientRect();
  return { x: (x - left / unit()) / scale(), y: (y - top / unit()) / scale() };
}

/** Where an element lies inside another one, in those pixels. */
export function boxIn(outer: Element, element: Element): { left: number; top: number; right: number; bottom: number } {
  const [around, box] = [outer, element].map((one) => one.getBoundingClientRect());
  const size = drawnSize();
  const x = (at: number) => (at - around.left) / size;
  const y = (at: number) => (at - around.top) / size;
  return { left: x(box.left), top: y(box.top), right: x(box.right), bottom: y(box.bottom) };
}
