/*
 * In a list that changes by itself, what is pressed may move on, or be built anew, before the finger leaves. The browser then gives
 * the click to whatever lies there by now, or to nothing. Under an element with `data-moves` it goes to what was pressed, and to
 * nothing only if that is gone.
 */

import { nameOf } from './focus';
import { $$ } from './html';

/** What means something of its own under a finger. */
const OWN = 'a, button, [data-act], [data-spoiler], [data-cmd], [data-copy]';

/** Fingers stray so far (px) while they tap, and a pressed button may shrink a little. */
const STRAY = 10;

interface Press {
  event: PointerEvent;
  area: Element;
  /** What lay under the finger, from the innermost element up to the row. */
  path: HTMLElement[];
  /** Where the innermost one was. */
  place: DOMRect;
  /** The row that was built in the place of the pressed one since. */
  anew?: HTMLElement;
}

let press: Press | null = null;

/** A row takes the place of another one, and with it the finger. */
export function passPress(old: HTMLElement | null, row: HTMLElement | null): void {
  if (press && old && row && (press.anew === old || press.path.includes(old))) press.anew = row;
}

/** What stands for the pressed element by now. */
function heir({ path, anew }: Press): HTMLElement | undefined {
  const own = path.find((one) => one.matches(OWN));
  const left = path.find((one) => one.isConnected);
  // At most a sign in it was drawn anew.
  if (left && (!own || own.isConnected)) return left;
  const row = anew ?? left;
  return own && row ? $$(own.localName, row).find((one) => nameOf(one) === nameOf(own)) : row;
}

const isFar = (a: { x: number; y: number }, b: { x: number; y: number }): boolean => Math.hypot(a.x - b.x, a.y - b.y) > STRAY;

function begin(event: PointerEvent): void {
  if (!event.isPrimary) return;
  const path = event.composedPath() as HTMLElement[];
  const at = path.findIndex((one) => one.dataset && 'moves' in one.dataset);
  const pressed = at > 0 && !event.button;
  press = pressed ? { event, area: path[at], path: path.slice(0, at), place: path[0].getBoundingClientRect() } : null;
}

/** Gives the click to what was pressed. */
function click(pressed: Press, event: MouseEvent): void {
  const target = heir(pressed);
  if (!target?.closest(':disabled')) target?.dispatchEvent(new PointerEvent('click', event));
}

const isTap = ({ event: from, area }: Press, event: MouseEvent): boolean =>
  event.isTrusted && !event.button && !isFar(event, from) && area.contains(event.target as Node);

function end(event: MouseEvent): void {
  const pressed = press;
  press = null;
  // Keys and programs click as well, without a finger.
  if (!pressed || !event.detail || event.defaultPrevented || !isTap(pressed, event)) return;
  const [innermost] = pressed.path;
  if (innermost.contains(event.target as Node)) return;
  // Where nothing has moved, the browser may have helped a thumb to the button beside it.
  if (innermost.isConnected && !isFar(innermost.getBoundingClientRect(), pressed.place)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  click(pressed, event);
}

/** What has left the page while it was pressed, if only to come back elsewhere, gets no click at all. Others have it at once. */
function release(event: MouseEvent): void {
  const pressed = press;
  if (!pressed || !isTap(pressed, event)) return;
  setTimeout(() => {
    if (press !== pressed) return;
    press = null;
    click(pressed, event);
  });
}

// Ahead of everything that acts on clicks.
addEventListener('pointerdown', begin, { capture: true, passive: true });
addEventListener('mouseup', release, { capture: true, passive: true });
addEventListener('click', end, { capture: true });
