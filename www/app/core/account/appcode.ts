import { sha256 } from '../codes/sha256';
import { ls } from '../ls';
import { type AppLock, keepLock, lockCfg } from './applock';

const FAILS = 'applock_fails';
const UNTIL = 'applock_until';
/** The length of the wait in ms. `UNTIL` alone would be wrong after the clock was set back. */
const WAIT = 'applock_wait';

/** Stored codes have this hash, so it can't change. The rounds make guessing slow. */
function hashOf(pin: string, salt: string): string {
  let text = `${salt}:${pin}`;
  for (let i = 0; i < 500; i++) text = sha256(text);
  return text;
}

/** Returns false when the device has no room for the code. */
export function setPin(pin: string, { bio = false, timeout = 60 }: Pick<AppLock, 'bio' | 'timeout'> = {}): boolean {
  const salt = Math.random().toString(36).slice(2) + Date.now().toString(36);
  return keepLock({ hash: hashOf(pin, salt), salt, bio, timeout });
}

function waitFor(ms: number): void {
  ls.set(WAIT, ms);
  ls.set(UNTIL, Date.now() + ms);
}

/** If the clock was ahead when the wait began and is right again, `UNTIL` lies too far off: the wait starts over. */
function waitLeft(): number {
  const [left, whole] = [ls.get(UNTIL, 0) - Date.now(), ls.get(WAIT, Number.POSITIVE_INFINITY)];
  if (left > whole) waitFor(whole);
  return Math.min(left, whole);
}

/** What is wrong with a code, or null when it opens. Wrong codes count across restarts; each fifth one costs time. */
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
