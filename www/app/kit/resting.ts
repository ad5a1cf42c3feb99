/*
 * Layers that nobody has asked for "rest": they ignore presses until the user, who was doing something else, has been still for a while.
 * `meant.ts` stops the presses; the style sheet dims the layer (`data-rests`).
 */

import { goesByKeys } from './focus';
import { $ } from './html';

/** After this time (ms) without a press, the user has stopped tapping. */
export const QUIET = 1500;
/** How long it takes to notice a notice, in ms. */
const NOTICED = 400;
/** The second half of a double press comes within this time (ms). */
export const DOUBLE = 250;
/** A layer that appears within this time (ms) after a press may be its result. */
const ANSWERED = 5000;
/** A layer that closes within this time (ms) after a press was closed by it. */
const AT_ONCE = 300;

interface Rest {
  ms: number;
  until: number;
  /** It rests again whenever another window may have covered it. */
  unasked?: boolean;
  /** Only presses of "yes" buttons, or by keys, are ignored. */
  only?: 'yes' | 'keys';
  timer?: ReturnType<typeof setTimeout>;
}

const resting = new Map<HTMLElement, Rest>();

const isAtRest = ({ until }: Rest): boolean => until > performance.now();

/** Whether a press on `target` is ignored. `yes`: it is a "yes" button. */
export const rests = (target: Element, press: { yes: boolean; keys?: boolean }): boolean =>
  [...resting].some(([layer, one]) => isAtRest(one) && layer.contains(target) && (!one.only || press[one.only]));

export function rest(layer: HTMLElement, ms: number, { unasked, only }: Pick<Rest, 'unasked' | 'only'> = {}): void {
  clearTimeout(resting.get(layer)?.timer);
  layer.dataset.rests = ms < QUIET ? 'shortly' : 'long';
  if (!only) layer.ariaDisabled = 'true';
  const timer = setTimeout(() => (unasked ? show(layer) : wake(layer)), ms);
  resting.set(layer, { ms, until: performance.now() + ms, unasked, only, timer });
}

/** Removes the dimming. */
function show(layer: HTMLElement): void {
  if (!layer.dataset.rests) return;
  delete layer.dataset.rests;
  layer.ariaDisabled = null;
}

function wake(layer: HTMLElement): void {
  clearTimeout(resting.get(layer)?.timer);
  resting.delete(layer);
  show(layer);
}

function restAgain(which: (one: Rest) => unknown): void {
  for (const [layer, one] of resting)
    if (!layer.isConnected) wake(layer);
    else if (which(one)) rest(layer, one.ms, one);
}

/** The time of the last input and of the last press in this window, frames not included. */
let [did, pressed] = [-Infinity, -Infinity];

/** Call this for each press and key: layers that nobody has asked for go on resting. */
export function busy(): void {
  pressed = performance.now();
  restAgain((one) => isAtRest(one) && one.ms === QUIET);
}

/** Call this when the user does something in a layer: they have seen it. Where nobody asked for it, only typing proves that early. */
export function seen(target: Node, typed = false): void {
  for (const [layer, one] of resting) {
    const isEarly = isAtRest(one) && (one.unasked || one.only === 'yes');
    if ((typed || !isEarly) && layer.contains(target)) wake(layer);
  }
}

/** Call this for each new layer. Without `unasked`, a recent press tells whether the user wanted it. */
export function cameUp(layers: HTMLElement[], unasked = performance.now() - did > ANSWERED): void {
  for (const layer of layers)
    if (unasked) rest(layer, QUIET, { unasked });
    // The focus goes to the new layer, so a second Enter would press its button.
    else if (goesByKeys()) rest(layer, DOUBLE, { only: 'keys' });
}

/** Call this for each new page. A link from another application may have opened it to have its buttons pressed. */
export function pageCame(page: HTMLElement): void {
  if (performance.now() - did > ANSWERED) rest(page, QUIET, { unasked: true, only: 'yes' });
}

/** Call this when a notice appears over other elements, or when somebody else changes what a button does. */
export const changed = (layer: HTMLElement): void => rest(layer, NOTICED);

/**
 * Call this when a layer with a frame closes. Taps in the frame are invisible to this page, and may go on at the same place. So the layer
 * beneath rests, unless a press outside the frame has closed it.
 */
export function frameLeft(layer: HTMLElement, beneath: HTMLElement): void {
  if ($('iframe', layer) && performance.now() - pressed > AT_ONCE) rest(beneath, QUIET, { only: 'yes' });
}

for (const type of ['pointerdown', 'click', 'keydown', 'change', 'drop', 'paste', 'popstate'])
  addEventListener(type, () => void (did = performance.now()), { capture: true, passive: true });
addEventListener('blur', () => void (did = -Infinity));

// The user comes back from another window. For touches, `pointerenter` comes with each tap and means nothing.
const comeBack = (): void => restAgain(({ unasked }) => unasked);
addEventListener('focus', comeBack);
document.documentElement.addEventListener('pointerenter', ({ pointerType }) => pointerType === 'mouse' && comeBack());
