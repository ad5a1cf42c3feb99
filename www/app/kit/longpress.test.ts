/*
 * Checks that `longPress` calls `run` once for a long touch or a right click, and not for taps,
 * drifting fingers or places beside the rows. Each case sends synthetic events to a list under
 * fake timers, and `run` notes the event type and row id in `pressed`. Every test gets a new list,
 * so `fired` can't carry over from one to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { $, h, html } from './html';
import { longPress } from './longpress';

let list: HTMLElement;
let row: HTMLElement;
let pressed: string[];
let life: AbortController;

beforeEach(() => {
  vi.useFakeTimers();
  list = h(html`<div><p class="row" id="a"><b>Текст</b></p><p>Не строка</p></div>`);
  document.body.append(list);
  // Touches start at the `b` inside the row, so an `a` in `pressed` proves that `run` got the
  // closest `.row`.
  row = $('b', list)!;
  pressed = [];
  life = new AbortController();
  longPress(list, (event, target) => pressed.push(`${event.type} ${target.id}`), { match: '.row', signal: life.signal });
});
afterEach(() => {
  vi.useRealTimers();
  list.remove();
});

function touch(type: string, x = 0, target: Element = row): Event {
  // The finger that leaves is no longer in `touches`.
  const touches = type === 'touchend' ? [] : [new Touch({ identifier: 1, target, clientX: x, clientY: 0 })];
  const event = new TouchEvent(type, { bubbles: true, cancelable: true, touches });
  target.dispatchEvent(event);
  return event;
}

/**
 * True if the menu was prevented, since `dispatchEvent` then returns false.
 */
const menu = (target: Element = row, pointerType = 'touch'): boolean =>
  !target.dispatchEvent(new PointerEvent('contextmenu', { bubbles: true, cancelable: true, pointerType }));

const down = () => touch('touchstart');
const up = () => touch('touchend');
const drift = (x: number) => () => touch('touchmove', x);
const wait = (ms: number) => () => vi.advanceTimersByTime(ms);
const platformMenu = () => menu();
const rightClick = () => menu(row, 'mouse');

// The timer is due at 420 ms, so after `wait(400)` the menu still comes first. A drift of 11 px
// cancels the press, 10 px doesn't.
test.each<[string, (() => unknown)[], string[]]>([
  ['the timer, then the platform’s menu', [down, wait(420), platformMenu, up], ['touchstart a']],
  ['the platform’s menu comes when the finger leaves', [down, wait(420), up, platformMenu], ['touchstart a']],
  ['the platform’s menu, then the timer', [down, wait(400), platformMenu, wait(400), up], ['contextmenu a']],
  ['a right click after a long touch', [down, wait(420), up, rightClick], ['touchstart a', 'contextmenu a']],
  ['a finger that drifts', [down, drift(11), wait(500)], []],
  ['a finger that trembles', [down, drift(10), wait(500)], ['touchstart a']],
  ['a tap', [down, up, wait(500)], []],
  ['a list that is closed meanwhile', [down, () => life.abort(), wait(500)], []],
  ['next to the rows', [() => touch('touchstart', 0, list.lastElementChild!), wait(500), () => menu(list.lastElementChild!)], []],
])('one long press: %s', (_, steps, expected) => {
  for (const step of steps) step();
  expect(pressed).toEqual(expected);
});

test('the tap that ends a long press is none', () => {
  touch('touchstart');
  vi.advanceTimersByTime(420);
  expect(touch('touchend').defaultPrevented).toBe(true);
  // A new `touchstart` clears `fired`, so this short tap keeps its click.
  touch('touchstart');
  expect(touch('touchend').defaultPrevented).toBe(false);
});
