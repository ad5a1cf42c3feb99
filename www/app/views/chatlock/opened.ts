import { after } from '#core/async';
import { bus } from '#core/bus';
import { stopwatch } from '#core/device/stopwatch';
import { inBackground } from '#core/platform';
import { OPEN_FOR, setOpened } from './window';

let stopWaiting = () => {};

/** Protected chats open without the code for a while. */
export function openWindow(): void {
  setOpened(true);
  bus.emit('chats');
  stopWaiting();
  // Hides the last messages in the chat list again. The 100 ms are for timers that fire early.
  stopWaiting = after(OPEN_FOR + 100, () => bus.emit('chats'));
}

/** Locks the protected chats, and closes those on screen. */
export function relock(): void {
  stopWaiting();
  setOpened(false);
  bus.emit('chats');
  bus.emit('chatlock:shut');
}

/** If the user is away for longer than this (ms), the chats are locked. */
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
// The page may already be in the background when this module loads.
if (inBackground()) leave();
document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:pause', leave);
addEventListener('quorvex:resume', comeBack);
