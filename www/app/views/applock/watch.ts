import { lockCfg, markNotices } from '#core/applock';
import { bus } from '#core/bus';
import { inBackground } from '#core/platform';
import { seal } from '#core/seal';
import { stopwatch } from '#core/stopwatch';
import { askCode } from './lock';

/** How long ago the application was left, null once that has been looked at. */
let away: (() => number) | null = null;

/** The lock that is up. Whoever else wants the application locked waits for the same code. */
let up: Promise<true> | undefined;

/** Hides the application until its code is given. There is no other way out, and meanwhile its notices name nobody. */
export function showLock(): Promise<true> {
  markNotices(true);
  seal.on = true;
  up ??= askCode().finally(() => {
    up = undefined;
    seal.on = false;
    // The device's own window that looks for a finger may count as having been away.
    away = null;
    bus.emit('applock:opened');
  });
  return up;
}

function leave(): void {
  away = stopwatch();
  seal.on = !!lockCfg();
}

function comeBack(): void {
  const lock = lockCfg();
  if (up || !away) return;
  const passed = away();
  away = null;
  seal.on = false;
  if (lock && passed >= 1000 * (lock.timeout ?? 0)) void showLock();
}

// This loads when somebody with a code goes away for the first time.
if (inBackground()) leave();
document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:resume', comeBack);
