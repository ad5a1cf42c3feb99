import { lockCfg } from '#core/account/applock';
import { seal } from '#core/account/seal';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { stopwatch } from '#core/device/stopwatch';
import { markForWorker } from '#core/device/workermarks';
import { appRoot } from '#kit/overlays';

/** Measures the time since the user left the application; null after it was checked. */
let away: (() => number) | null = null;

/** The open lock screen. Further calls of `showLock` wait for it. */
let up: Promise<true> | undefined;

const load = () => import('./lock');

/** Asks for the code. The application is hidden at once, before the lock screen's module has loaded. */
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

/** Hides the application until the code was entered. Meanwhile, notifications hide names. */
export function showLock(): Promise<true> {
  markForWorker('applock', true);
  seal.on = true;
  bus.emit('applock:shut');
  up ??= ask().finally(() => {
    up = undefined;
    seal.on = false;
    // The system's fingerprint dialog may count as leaving the application.
    away = null;
    bus.emit('applock:opened');
  });
  return up;
}

function leave(): void {
  away = stopwatch();
  seal.on = !!lockCfg();
  // The lock screen's module loads while the user is away, so that it is there when they return, also offline.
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
