/** How much the interface is enlarged (1 is its own size). Positions of a pointer count in the window's pixels, sizes in styles in the interface's own. */
export const scale = (): number => Number(document.body.style.zoom) || 1;

interface Point {
  x: number;
  y: number;
}

/** Where a finger or the mouse is, in the window's pixels. */
export function pointOf(event: MouseEvent | TouchEvent): Point {
  const at = 'changedTouches' in event ? event.changedTouches[0] : event;
  return { x: at.clientX, y: at.clientY };
}

/** Where the pointer is inside an element, in the pixels that styles of its children count in. */
export function pointIn(element: Element, event: MouseEvent | TouchEvent): Point {
  const { x, y } = pointOf(event);
  const { left, top } = element.getBoundingClientRect();
  // Browsers differ in whether the rectangle of an element counts in the window's pixels; the body fills the window.
  const body = document.body.getBoundingClientRect();
  const size = body.width / innerWidth;
  return { x: (x * size - left) / (scale() * size), y: (y * size - top) / (scale() * size) };
}
