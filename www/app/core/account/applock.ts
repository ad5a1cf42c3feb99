import { markForWorker } from '../device/workermarks';
import { ls } from '../ls';

/** The code that unlocks the application on this device. The service doesn't know it. */
export interface AppLock {
  hash: string;
  salt: string;
  /** A fingerprint or face unlocks it, too. */
  bio?: boolean;
  /** Seconds in the background before the application locks. */
  timeout?: number;
}

const RECORD = 'applock';

export function lockCfg(): AppLock | null {
  const lock = ls.get<AppLock | null>(RECORD);
  return lock?.hash ? lock : null;
}

/** Returns false when the device has no room for the code. */
export function keepLock(lock: AppLock): boolean {
  ls.set(RECORD, lock);
  const kept = lockCfg()?.salt === lock.salt;
  if (kept) markForWorker(RECORD, true);
  return kept;
}

export function updateLock(changes: Pick<AppLock, 'bio' | 'timeout'>): void {
  const lock = lockCfg();
  if (lock) ls.set(RECORD, { ...lock, ...changes });
}

export function removeLock(): void {
  ls.del(RECORD);
  markForWorker(RECORD, false);
}
