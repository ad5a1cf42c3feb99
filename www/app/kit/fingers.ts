import { pointIn } from './scale';

export interface Point {
  x: number;
  y: number;
}

/** What holds an element, fingers or the pressed mouse: where the one is, or the middle between two, from the element's centre. */
export interface Grip extends Point {
  fingers: number;
  /** How far two fingers are apart. */
  span: number;
}

/** Where a pointer is, from the centre of an element. */
export function fromCentre(element: HTMLElement, event: MouseEvent): Point {
  const { x, y } = pointIn(element, event);
  return { x: x - element.clientWidth / 2, y: y - element.clientHeight / 2 };
}

function gripOf(points: Point[]): Grip {
  const [a = { x: 0, y: 0 }, b = a] = points;
  return { fingers: points.length, x: (a.x + b.x) / 2, y: (a.y + b.y) / 2, span: Math.hypot(a.x - b.x, a.y - b.y) };
}

/**
 * Tells of every finger that comes, moves and leaves. `mayHold` spares the parts of the element that have movements of
 * their own.
 */
export function onFingers(
  element: HTMLElement,
  run: (grip: Grip, event: PointerEvent) => void,
  { signal, mayHold = () => true }: { signal?: AbortSignal; mayHold?(target: Element): boolean } = {},
): void {
  const down = new Map<number, Point>();
  const hear = (event: PointerEvent) => {
    const { type, pointerId: id, buttons, target } = event;
    if (!down.has(id) && !(type === 'pointerdown' && mayHold(target as Element))) return;
    // A button may also have been let go outside the window.
    if (buttons & 1) down.set(id, fromCentre(element, event));
    else if (!down.delete(id)) return;
    run(gripOf([...down.values()]), event);
  };
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const)
    element.addEventListener(type, hear, { signal });
}
