import { markForWorker } from '../device/workermarks';
import { ls } from '../ls';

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

export function lockCfg(): AppLock | null {
  const lock = ls.get<AppLock | null>(RECORD);
  return lock?.hash ? lock : null;
}

/** Answers whether the device has kept it. */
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
