/*
 * Decides whether a press is meant for the element that it hits. A bot, or a page in a frame, could put a "yes" button under a finger that
 * is tapping repeatedly, as in a game. So while the user taps at one place, presses on elements that appeared there meanwhile don't count.
 * All presses pass here, so dialogs, notices and buttons need nothing of their own.
 */

import { nameOf } from './focus';
import { busy, isResting, QUIET, rest, rests, seen, typing, wake } from './resting';

/** How far repeated taps at one place may be apart, in px. A mouse hardly moves. */
const STRAY = 40;
const STRAY_MOUSE = 10;

/** Elements that react to a press. */
const OWN = 'a, button, input, select, textarea, label, summary, [data-act], [data-id], [role="button"]';
/** Buttons that agree to something. Rows, tabs and icons only navigate, and people who know the way press them quickly. */
const AGREES = '.btn, .kb, .yes';
/** Layers that cover or replace others. */
const LAYERS = '#app > :not([aria-live]), [aria-live] > *, body > :not(#app)';

interface Thing {
  at: Element | null;
  layer: Element | null;
  /** The button's row and `data-act`. */
  name: string;
  /** The text of a "yes" button. */
  words: string;
}

/** Removes numbers, which may change on the same button. Prices stay. */
function uncounted(text = ''): string {
  if (text.includes('₽')) return text;
  return /\p{L}/u.test(text) ? text.replace(/\d+/g, '') : '';
}

function thingOf(target: Element): Thing {
  const [at, layer] = [target.closest<HTMLElement>(OWN), target.closest(LAYERS)];
  if (!at) return { at: layer, layer, name: '', words: '' };
  const row = at.closest<HTMLElement>('[data-id]')?.dataset.id ?? uncounted(at.closest('.item')?.textContent);
  const { act = '', at: place, does = '' } = at.dataset;
  const words = at.matches(AGREES) ? uncounted(does + at.textContent) : '';
  return { at, layer, name: words ? act && `${row} ${act} ${place}` : `${row} ${nameOf(at)}`, words };
}

/** Whether two elements are the same, or one was redrawn as the other. */
const standsFor = (a: Thing, b: Thing): boolean => a.at === b.at || (!!a.name && a.name === b.name && (!a.words || a.layer === b.layer));

interface Place {
  x: number;
  y: number;
  /** How far the next press may be away, in px. */
  far: number;
}

/** Repeated presses at one place. */
interface Streak extends Place {
  last: number;
  /** The elements around the place at the first press. */
  there: Thing[];
  /** Those at the last press. */
  lately: Thing[];
}

/** Two thumbs may tap at two places. */
let streaks: Streak[] = [];
/** The first element of repeated presses by Enter or space. */
let keyed: { thing: Thing; last: number } | undefined;
/** Elements that appeared under the finger, and ignore presses for a while. */
const late = new Set<HTMLElement>();

/** Forgets all repeated presses, since the user has looked at the place again. */
function beginAnew(): void {
  [streaks, keyed] = [[], undefined];
  for (const one of late) wake(one);
  late.clear();
}

function around({ x, y, far }: Place, steps: number[]): Thing[] {
  const found = steps.flatMap((right) => steps.map((down) => document.elementFromPoint(x + right * far, y + down * far)));
  return [...new Set(found)].flatMap((one) => (one ? thingOf(one) : []));
}

/** Whether an element wasn't there when the presses began. */
const isOther = (thing: Thing, there: Thing[]): boolean => !there.some((one) => standsFor(one, thing) && one.words === thing.words);

/** Like `isOther`, for "yes" buttons. If several rows have the same button, the next row may have moved up. */
const isOtherYes = (thing: Thing, there: Thing[]): boolean =>
  !!thing.words && isOther(thing, there) && !there.some(({ words, layer }) => words === thing.words && layer === thing.layer);

function sleep({ at }: Thing, ms = QUIET): void {
  late.add(at as HTMLElement);
  rest(at as HTMLElement, ms);
}

/** Dims a "yes" button as soon as it appears under the finger. */
function watch(streak: Streak): void {
  const left = streak.last + QUIET - performance.now();
  if (!streaks.includes(streak) || left <= 0) return;
  for (const thing of around(streak, [-0.7, 0, 0.7])) if (isOtherYes(thing, streak.there) && !isResting(thing.at!)) sleep(thing, left);
  setTimeout(watch, 50, streak);
}

/** The present press, and whether it counts. */
let press: { thing: Thing; isOther?: boolean; isSpared: boolean } | undefined;

function onDown({ isTrusted, button, pointerType, clientX: x, clientY: y, target }: PointerEvent): void {
  if (!isTrusted || button) return;
  const now = performance.now();
  const thing = thingOf(target as Element);
  const far = pointerType === 'mouse' ? STRAY_MOUSE : STRAY;
  streaks = streaks.filter(({ last }) => now - last < QUIET);
  const before = streaks.find(
    (one) => Math.hypot(one.x - x, one.y - y) < far || (thing.words && one.there.some((other) => standsFor(other, thing))),
  );
  const isLate = !!before && isOtherYes(thing, before.there);
  press = { thing, isOther: before && isOther(thing, before.lately), isSpared: isLate || rests(target as Element, !!thing.words) };
  keyed = undefined;
  busy(false);
  if (isLate) sleep(thing);
  const lately = around({ x, y, far }, [-1, -0.5, 0, 0.5, 1]);
  if (before) Object.assign(before, { x, y, far, last: now, lately });
  else {
    const streak = { x, y, far, last: now, there: lately, lately };
    streaks.push(streak);
    watch(streak);
  }
}

function stop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function onClick(event: MouseEvent): void {
  if (!event.isTrusted) return;
  const target = event.target as Element;
  const [thing, pressed] = [thingOf(target), press];
  press = undefined;
  // The second half of a double tap doesn't count for a row that moved there, either.
  if (pressed?.isSpared || (pressed?.isOther && event.detail > 1)) return stop(event);
  // The text may have changed during the press, or another window may have covered the button a moment ago.
  if ((pressed?.thing.at === thing.at && pressed.thing.words !== thing.words) || rests(target, !!thing.words)) return stop(event);
  seen(target);
}

function onKey(event: KeyboardEvent): void {
  const { isTrusted, isComposing, repeat, key } = event;
  if (!isTrusted || isComposing || repeat) return;
  const target = event.target as Element;
  if (key !== 'Enter' && key !== ' ') {
    keyed = undefined;
    if (key.length === 1) typing();
    else if (/^(?:Tab|Arrow)/.test(key)) seen(target);
    return;
  }
  const [thing, now] = [thingOf(target), performance.now()];
  if (keyed && (now - keyed.last > QUIET || !standsFor(keyed.thing, thing))) keyed = undefined;
  keyed ??= { thing, last: now };
  keyed.last = now;
  press = { thing, isSpared: keyed.thing.words !== thing.words || rests(target, !!thing.words) };
  busy(true);
  if (press.isSpared) stop(event);
}

// Runs before all other listeners for presses.
addEventListener('pointerdown', onDown, { capture: true, passive: true });
addEventListener('click', onClick, { capture: true });
addEventListener('keydown', onKey, { capture: true });
// Whoever scrolls or types between two presses has looked at the place.
for (const type of ['wheel', 'pointercancel', 'input']) addEventListener(type, beginAnew, { capture: true, passive: true });
addEventListener('input', ({ target }) => seen(target as Node));
