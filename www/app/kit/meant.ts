/*
 * Decides whether a press is meant for the element that it hits. A bot, or a page in a frame, could put a "yes" button under a finger that
 * is tapping repeatedly, as in a game. So while the user taps on at one place, "yes" buttons that came there meanwhile don't count. All
 * presses pass here, so dialogs, notices and buttons need nothing of their own.
 */

import { isField } from './focus';
import { busy, DOUBLE, QUIET, rest, rests, seen } from './resting';

/** How far presses at one place may be apart, in px. A mouse hardly moves. */
const STRAY = 40;
const STRAY_MOUSE = 10;

/** Elements that react to a press. */
const OWN = 'a, button, input, select, textarea, label, summary, [data-act], [data-id], [role="button"]';
/** Buttons that agree to something. Rows, tabs and icons only navigate, and most keys of bots only answer the bot. */
const AGREES = '.btn, .yes, .kb[data-does]';
/** Layers that cover or replace others. */
const LAYERS = '#app > :not([aria-live]), [aria-live] > *, body > :not(#app)';

interface Thing {
  at: Element | null;
  /** Stays the same when the element is drawn anew. */
  name: string;
  /** What a "yes" button agrees to. */
  yes: string;
  layer: Element | null;
}

/** Leaves out numbers, which may change on the same button. Prices stay. */
const uncounted = (text: string): string => (text.includes('₽') ? text : text.replace(/\d+/g, ''));

function thingOf(target: Element): Thing {
  const [at, layer] = [target.closest<HTMLElement>(OWN), target.closest(LAYERS)];
  if (!at) return { at: layer, name: '', yes: '', layer };
  const { rests: _, ...data } = at.dataset;
  const words = uncounted(at.textContent);
  const row = at.closest<HTMLElement>('[data-id]')?.dataset.id ?? uncounted(at.closest('.item')?.textContent ?? '');
  const name = JSON.stringify([row, data, !data.act && [at.getAttribute('href'), words]]);
  return { at, name, yes: at.matches(AGREES) ? `${data.does ?? ''} ${words}` : '', layer };
}

/** Presses that follow one another at one place. */
interface Streak {
  x: number;
  y: number;
  last: number;
  presses: number;
  /** What was there when the user last pressed something that counted. */
  there: Thing[];
}

/** Two thumbs may tap at two places. */
let streaks: Streak[] = [];
/** The element that Enter or space presses repeatedly, as it was at first. */
let entered: { thing: Thing; last: number } | undefined;

/** Whether two elements are the same, or one was drawn anew as the other. */
const isSame = (a: Thing, b: Thing): boolean => a.at === b.at || (!!a.name && a.name === b.name);

function around(x: number, y: number, far: number): Thing[] {
  const steps = [-far, 0, far];
  const found = steps.flatMap((right) => steps.map((down) => document.elementFromPoint(x + right, y + down)));
  return [...new Set(found)].flatMap((one) => (one ? thingOf(one) : []));
}

interface Press {
  thing: Thing;
  /** It is ignored. */
  isSpared?: boolean;
  /** It comes right after a press on something else at its place. */
  isSecond?: boolean;
}

/** Judges a press by those before it at its place. */
function judge(thing: Thing, x: number, y: number, far: number): Press {
  const now = performance.now();
  const there = [thing, ...around(x, y, far)];
  streaks = streaks.filter(({ last }) => now - last < QUIET);
  const before = streaks.find((one) => Math.hypot(one.x - x, one.y - y) < far);
  if (!before) {
    streaks.push({ x, y, last: now, presses: 1, there });
    return { thing };
  }
  // If several rows have the same button, the next row may have moved up.
  const isNewYes = !!thing.yes && !before.there.some(({ yes, layer }) => yes === thing.yes && layer === thing.layer);
  const isSpared = before.presses > 1 && isNewYes;
  const isSecond = now - before.last < DOUBLE && !before.there.some((one) => isSame(one, thing) && one.yes === thing.yes);
  if (isSpared) rest(thing.at as HTMLElement, QUIET);
  else before.there = there;
  Object.assign(before, { x, y, last: now, presses: before.presses + 1 });
  return { thing, isSpared, isSecond };
}

let press: Press | undefined;

function onDown({ isTrusted, button, pointerType, clientX: x, clientY: y, target }: PointerEvent): void {
  if (!isTrusted || button) return;
  const thing = thingOf(target as Element);
  const isResting = rests(target as Element, { yes: !!thing.yes });
  press = judge(thing, x, y, pointerType === 'mouse' ? STRAY_MOUSE : STRAY);
  press.isSpared ||= isResting;
  busy();
}

function stop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function onClick(event: PointerEvent): void {
  if (!event.isTrusted) return;
  const target = event.target as Element;
  const [thing, pressed] = [thingOf(target), press];
  press = undefined;
  // Browsers count the clicks of a mouse, but not the taps of a finger.
  const isDouble = pressed?.isSecond && (event.detail > 1 || event.pointerType !== 'mouse');
  // The text may have changed during the press, or another window may have covered the button a moment ago.
  const isChanged = pressed?.thing.at === thing.at && pressed.thing.yes !== thing.yes;
  if (pressed?.isSpared || isDouble || isChanged || rests(target, { yes: !!thing.yes })) return stop(event);
  seen(target);
}

function onKey(event: KeyboardEvent): void {
  const { isTrusted, isComposing, repeat, key } = event;
  if (!isTrusted || isComposing || repeat) return;
  const target = event.target as Element;
  if (key === 'Enter' || (key === ' ' && !isField(target))) {
    const [thing, now] = [thingOf(target), performance.now()];
    if (!entered || now - entered.last > QUIET || !isSame(entered.thing, thing)) entered = { thing, last: now };
    entered.last = now;
    press = { thing, isSpared: entered.thing.yes !== thing.yes || rests(target, { yes: !!thing.yes, keys: true }) };
    if (press.isSpared) stop(event);
  } else {
    entered = undefined;
    if (/^(?:Tab|Arrow)/.test(key)) seen(target);
  }
  busy();
}

// Runs before all other listeners for presses.
addEventListener('pointerdown', onDown, { capture: true, passive: true });
addEventListener('click', onClick, { capture: true });
addEventListener('keydown', onKey, { capture: true });
// Whoever scrolls or types between two presses has looked at the place.
for (const type of ['wheel', 'pointercancel', 'input']) addEventListener(type, () => void (streaks = []), { capture: true, passive: true });
addEventListener('input', ({ target }) => seen(target as Node, true));
