/*
 * Lists that change by themselves may move or rebuild a row between press and release. The browser would then click whatever lies there by
 * now, or nothing. Under an element with `data-moves`, the pressed element gets the click, or nothing if it is gone.
 */

import { nameOf } from './focus';
import { $$ } from './html';
import './meant';

/** Elements that react to a tap themselves. */
const OWN = 'a, button, [data-act], [data-spoiler], [data-cmd], [data-copy]';

/** How far a finger may move during a tap, in px. A pressed button may also shrink a little. */
const STRAY = 10;

interface Press {
  event: PointerEvent;
  area: Element;
  /** The elements under the finger, from the innermost up to the row. */
  path: HTMLElement[];
  /** The place of the innermost one. */
  place: DOMRect;
  /** The row that has replaced the pressed one. */
  anew?: HTMLElement;
}

let press: Press | null = null;

/** Call this when a row replaces another: a press on the old one counts for the new. */
export function passPress(old: HTMLElement | null, row: HTMLElement | null): void {
  if (press && old && row && (press.anew === old || press.path.includes(old))) press.anew = row;
}

/** The pressed element, or its successor after a redraw. */
function heir({ path, anew }: Press): HTMLElement | undefined {
  const own = path.find((one) => one.matches(OWN));
  const left = path.find((one) => one.isConnected);
  // Only something inside the button was redrawn.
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

function click(pressed: Press, event: MouseEvent): void {
  const target = heir(pressed);
  if (!target?.closest(':disabled')) target?.dispatchEvent(new PointerEvent('click', event));
}

const isTap = ({ event: from, area }: Press, event: MouseEvent): boolean =>
  event.isTrusted && !event.button && !isFar(event, from) && area.contains(event.target as Node);

function end(event: MouseEvent): void {
  const pressed = press;
  press = null;
  // Clicks by keyboard or script have no press.
  if (!pressed || !event.detail || event.defaultPrevented || !isTap(pressed, event)) return;
  const [innermost] = pressed.path;
  if (innermost.contains(event.target as Node)) return;
  // If nothing has moved, the browser has corrected an imprecise tap to the button beside it.
  if (innermost.isConnected && !isFar(innermost.getBoundingClientRect(), pressed.place)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  click(pressed, event);
}

/** If the pressed element has left the page, browsers send no click at all. So the release sends one. */
function release(event: MouseEvent): void {
  const pressed = press;
  if (!pressed || !isTap(pressed, event)) return;
  setTimeout(() => {
    if (press !== pressed) return;
    press = null;
    click(pressed, event);
  });
}

// Runs before all other click listeners.
addEventListener('pointerdown', begin, { capture: true, passive: true });
addEventListener('mouseup', release, { capture: true, passive: true });
addEventListener('click', end, { capture: true });
