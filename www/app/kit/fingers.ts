import { pointIn } from './scale';

export interface Point {
  x: number;
  y: number;
}

/** One finger or the pressed mouse, or the middle between two fingers, from the element's centre. */
export interface Grip extends Point {
  fingers: number;
  /** The distance between two fingers. */
  span: number;
}

/** Where a pointer is, from the element's centre. */
export function fromCentre(element: HTMLElement, event: MouseEvent): Point {
  const { x, y } = pointIn(element, event);
  return { x: x - element.clientWidth / 2, y: y - element.clientHeight / 2 };
}

function gripOf(points: Point[]): Grip {
  const [a = { x: 0, y: 0 }, b = a] = points;
  return { fingers: points.length, x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, span: Math.hypot(a.x - b.x, a.y - b.y) };
}

/** Calls back for every finger that touches, moves and leaves. `mayHold` leaves out parts of the element with gestures of their own. */
export function onFingers(
  element: HTMLElement,
  run: (grip: Grip, event: PointerEvent) => void,
  { signal, mayHold = () => true }: { signal?: AbortSignal; mayHold?(target: Element): boolean } = {},
): void {
  const down = new Map<number, Point>();
  const onPointer = (event: PointerEvent) => {
    const { type, pointerId: id, buttons, target } = event;
    if (!down.has(id) && !(type === 'pointerdown' && mayHold(target as Element))) return;
    // The mouse button may have been released outside the window.
    if (buttons & 1) down.set(id, fromCentre(element, event));
    else if (!down.delete(id)) return;
    run(gripOf([...down.values()]), event);
  };
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    element.addEventListener(type, onPointer, { signal });
}
