import { lockCfg, markNotices } from '#core/applock';
import { bus } from '#core/bus';
import { inBackground } from '#core/platform';
import { seal } from '#core/seal';
import { askCode } from './lock';

/** When the application was last left, 0 once that has been looked at. */
let leftAt = 0;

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
    leftAt = 0;
    bus.emit('applock:opened');
  });
  return up;
}

function leave(): void {
  leftAt = Date.now();
  seal.on = !!lockCfg();
}

function comeBack(): void {
  const lock = lockCfg();
  if (up || !leftAt) return;
  const away = Date.now() - leftAt;
  leftAt = 0;
  seal.on = false;
  if (lock && away >= 1000 * (lock.timeout ?? 0)) void showLock();
}

// This loads when somebody with a code goes away for the first time.
if (inBackground()) leave();
document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:resume', comeBack);
