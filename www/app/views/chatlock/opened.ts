import { after } from '#core/async';
import { bus } from '#core/bus';
import { stopwatch } from '#core/device/stopwatch';
import { inBackground } from '#core/platform';
import { OPEN_FOR, setOpened } from './window';

let stopWaiting = () => {};

/** From now on protected chats open without a question, for a while. */
export function openWindow(): void {
  setOpened(true);
  bus.emit('chats');
  stopWaiting();
  // Then their last messages disappear from the list. A timer may be a little early.
  stopWaiting = after(OPEN_FOR + 100, () => bus.emit('chats'));
}

/** Shuts the protected chats, those on the screen included. */
export function relock(): void {
  stopWaiting();
  setOpened(false);
  bus.emit('chats');
  bus.emit('chatlock:shut');
}

/** Protected chats stay open while the user is away for less than so many ms. */
const AWAY = 60_000;
let away: (() => number) | null = null;

const leave = (): void => {
  away = stopwatch();
};
const comeBack = (): void => {
  const passed = away?.() ?? 0;
  away = null;
  if (passed > AWAY) relock();
};
// The page may be in the background already when this module loads.
if (inBackground()) leave();
document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:pause', leave);
addEventListener('quorvex:resume', comeBack);
