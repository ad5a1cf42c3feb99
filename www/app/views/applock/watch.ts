import { lockCfg } from '#core/account/applock';
import { seal } from '#core/account/seal';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { stopwatch } from '#core/device/stopwatch';
import { markForWorker } from '#core/device/workermarks';
import { appRoot } from '#kit/overlays';

/** How long ago the application was left, null once that has been looked at. */
let away: (() => number) | null = null;

/** The lock that is up. Whoever else wants the application locked waits for the same code. */
let up: Promise<true> | undefined;

const load = () => import('./lock');

/** Asks for the code. Until that has loaded, the application is out of sight and reach already. */
async function ask(): Promise<true> {
  const app = appRoot();
  const before = document.activeElement as HTMLElement | null;
  app.inert = true;
  app.dataset.awaitsLock = '';
  app.style.contentVisibility = 'hidden';
  const lock = await load().catch(() => null);
  if (!lock) {
    setTimeout(() => location.reload(), 3000);
    return new Promise(() => {});
  }
  await lock.askAppCode();
  before?.focus({ preventScroll: true });
  return true;
}

/** Hides the application until its code is given. There is no other way out, and meanwhile its notices name nobody. */
export function showLock(): Promise<true> {
  markForWorker('applock', true);
  seal.on = true;
  bus.emit('applock:shut');
  up ??= ask().finally(() => {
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
  // The lock loads while nobody looks: whoever comes back waits for neither it nor a network.
  if (seal.on) load().catch(ignore);
}

function comeBack(): void {
  const lock = lockCfg();
  if (up || !away) return;
  const passed = away();
  away = null;
  seal.on = false;
  if (lock && passed >= 1000 * (lock.timeout ?? 0)) void showLock();
}

document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()));
addEventListener('quorvex:resume', comeBack);
