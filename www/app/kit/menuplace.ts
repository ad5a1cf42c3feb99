import { appRoot } from './overlays';
import { boxIn, pointIn } from './scale';

/** Where the user has pressed: a point, or a whole button. */
interface Spot {
  left: number;
  top: number;
  right: number;
  bottom: number;
  /** Lies in the right half of its part of the screen: a menu opens towards the middle. */
  onRight?: boolean;
  /** The sheet, dialog or menu in which that was. */
  panel: Element | null;
  /** The last one outside of that. */
  before?: Spot;
}

let last: Spot | undefined;

/** In px. Across what is wider, the pointer tells the place. */
const WIDE = 240;

function spotOf(event: PointerEvent): Omit<Spot, 'panel' | 'before'> {
  const { x, y } = pointIn(appRoot(), event);
  const button = event.type === 'click' && (event.target as Element).closest?.('button, a, label, [role], [data-act]');
  if (!button) return { left: x, top: y, right: x, bottom: y };
  const box = boxIn(appRoot(), button);
  // The keyboard presses without a pointer.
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
// After a long touch there is no click, and not always a menu event.
for (const type of ['pointerdown', 'click', 'contextmenu']) addEventListener(type, note, { capture: true, passive: true });

/** What was chosen in a menu that has closed was asked for where that menu was. */
function asked(): Spot | undefined {
  let spot = last;
  while (spot?.panel && (!spot.panel.isConnected || spot.panel.matches('[inert]'))) spot = spot.before;
  return spot;
}

/** In px, to the edges of the window and to the button. */
const EDGE = 8;
const GAP = 4;

/**
 * Puts a menu where it was asked for: under the button that was pressed, or above it if there is more room; at the pointer after
 * a right click or a long touch. All of it stays in the window.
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
