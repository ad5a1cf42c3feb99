import { ls } from './ls';
import { sha256 } from './sha256';

/** The code that the whole application asks for on this device. The service knows nothing of it. */
export interface AppLock {
  hash: string;
  salt: string;
  /** A fingerprint or face opens it as well. */
  bio?: boolean;
  /** So many seconds it stays open while nobody looks. */
  timeout?: number;
}

const RECORD = 'applock';
const FAILS = 'applock_fails';
const UNTIL = 'applock_until';
/** How long that wait is, whatever the clock says. */
const WAIT = 'applock_wait';

export function lockCfg(): AppLock | null {
  const lock = ls.get<AppLock | null>(RECORD);
  return lock?.hash ? lock : null;
}

/** Slow on purpose. Codes were stored like this from the beginning, so it stays as it is. */
function hashOf(pin: string, salt: string): string {
  let text = `${salt}:${pin}`;
  for (let i = 0; i < 500; i++) text = sha256(text);
  return text;
}

/** Answers whether the device has kept the code. */
export function setPin(pin: string, { bio = false, timeout = 60 }: Pick<AppLock, 'bio' | 'timeout'> = {}): boolean {
  const salt = Math.random().toString(36).slice(2) + Date.now().toString(36);
  ls.set(RECORD, { hash: hashOf(pin, salt), salt, bio, timeout });
  const kept = lockCfg()?.salt === salt;
  if (kept) markNotices(true);
  return kept;
}

export function updateLock(changes: Pick<AppLock, 'bio' | 'timeout'>): void {
  const lock = lockCfg();
  if (lock) ls.set(RECORD, { ...lock, ...changes });
}

export function removeLock(): void {
  ls.del(RECORD);
  markNotices(false);
}

/** The worker, which shows notices while no window is open, reads no local storage. It finds this cache, or doesn't. */
export function markNotices(locked: boolean): void {
  const marked: Promise<unknown> | undefined = locked ? globalThis.caches?.open(RECORD) : globalThis.caches?.delete(RECORD);
  marked?.catch(() => {});
}

function waitFor(ms: number): void {
  ls.set(WAIT, ms);
  ls.set(UNTIL, Date.now() + ms);
}

/** A clock that was ahead when the wait began, and is right again, would shut the owner out for as long as it was ahead. */
function waitLeft(): number {
  const [left, whole] = [ls.get(UNTIL, 0) - Date.now(), ls.get(WAIT, Number.POSITIVE_INFINITY)];
  if (left > whole) waitFor(whole);
  return Math.min(left, whole);
}

/** What is wrong with a code, or null when it opens. Wrong ones count across restarts; each fifth one costs time. */
export function tryPin(pin: string): string | null {
  const wait = waitLeft();
  if (wait > 0) return `Слишком много попыток. Подождите ${Math.ceil(wait / 1000)} с`;
  const lock = lockCfg();
  if (lock && hashOf(pin, lock.salt) !== lock.hash) {
    const fails = ls.get(FAILS, 0) + 1;
    ls.set(FAILS, fails);
    if (fails % 5 === 0) waitFor(30_000 * (fails / 5));
    return fails < 5 ? 'Неверный код-пароль' : `Неверный код. Попыток: ${fails}`;
  }
  forgetFails();
  return null;
}

export const forgetFails = (): void => ls.set(FAILS, 0);
