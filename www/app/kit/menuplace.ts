import { appRoot } from './overlays';
import { drawnSize, pointIn } from './scale';

/** Where the user has pressed: a point, or a whole button. */
interface Spot {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** The button is in the right half of its part of the screen, so the menu opens to the left. */
  onRight?: boolean;
  /** The sheet, dialog or menu that was pressed. */
  panel: Element | null;
  /** The last press outside of `panel`. */
  before?: Spot;
}

let last: Spot | undefined;

/** Beneath a button wider than this (px), the menu opens at the pointer. */
const WIDE = 240;

/** The position of an element inside another one, in pixels for styles. */
function boxIn(outer: Element, element: Element): { left: number; top: number; right: number; bottom: number } {
  const [around, box] = [outer, element].map((one) => one.getBoundingClientRect());
  const size = drawnSize();
  const x = (at: number) => (at - around.left) / size;
  const y = (at: number) => (at - around.top) / size;
  return { left: x(box.left), top: y(box.top), right: x(box.right), bottom: y(box.bottom) };
}

function spotOf(event: PointerEvent): Omit<Spot, 'panel' | 'before'> {
  const { x, y } = pointIn(appRoot(), event);
  const button = event.type === 'click' && (event.target as Element).closest?.('button, a, label, [role], [data-act]');
  if (!button) return { left: x, top: y, right: x, bottom: y };
  const box = boxIn(appRoot(), button);
  // A click by keyboard has no pointer position (`detail` is 0).
  if (event.detail && box.right - box.left > WIDE) return { ...box, left: x, right: x };
  const part = boxIn(appRoot(), button.closest('.page, .tab, .side-panel, .sheet, .modal') ?? appRoot());
  return { ...box, onRight: box.left + box.right > part.left + part.right };
}

function note(event: Event): void {
  const panel = (event.target as Element).closest?.('[aria-modal="true"]') ?? null;
  let before = last;
  for (let spot = last; spot; spot = spot.before) if (spot.panel === panel) before = spot.before;
  last = { ...spotOf(event as PointerEvent), panel, before };
}
// A long touch ends without a click, and on some phones without `contextmenu`.
for (const type of ['pointerdown', 'click', 'contextmenu']) addEventListener(type, note, { capture: true, passive: true });

/** The last press whose panel is still open. If a menu has closed, that is the press that opened it. */
function asked(): Spot | undefined {
  let spot = last;
  while (spot?.panel && (!spot.panel.isConnected || spot.panel.matches('[inert]'))) spot = spot.before;
  return spot;
}

/** Distances in px to the edges of the window and to the button. */
const EDGE = 8;
const GAP = 4;

/**
 * Places a menu under the pressed button, or above it if there is more room; at the pointer after a right click or long touch. The menu
 * stays inside the window.
 */
export function placeMenu(menu: HTMLElement, signal: AbortSignal): void {
  const spot = asked();
  if (!spot) return;
  const put = () => {
    const [width, height] = [menu.offsetWidth, menu.offsetHeight];
    const [w, h] = [appRoot().offsetWidth, appRoot().offsetHeight];
    const gap = spot.bottom > spot.top ? GAP : 0;
    const turned = spot.onRight || spot.left + width + EDGE > w;
    const x = turned ? spot.right - width : spot.left;
    const above = spot.top - gap - height;
    const y = spot.bottom + gap + height + EDGE > h && above >= EDGE ? above : spot.bottom + gap;
    const within = (at: number, room: number) => `${Math.max(EDGE, Math.min(at, room - EDGE))}px`;
    menu.style.inset = `${within(y, h - height)} auto auto ${within(x, w - width)}`;
    menu.style.transformOrigin = `${turned ? '100%' : '0'} ${y === above ? '100%' : '0'}`;
  };
  put();
  addEventListener('resize', put, { signal });
}
