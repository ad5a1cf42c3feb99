import { ignore } from '../async';

/** The settings that the service worker needs. */
type Mark = 'applock' | 'wordless' | 'soundless' | 'still';

/**
 * The service worker, which shows notices while no window is open, can't read local storage. A cache of this name tells it that the
 * setting is on.
 */
export function markForWorker(mark: Mark, on: boolean): void {
  const marked: Promise<unknown> | undefined = on ? globalThis.caches?.open(mark) : globalThis.caches?.delete(mark);
  marked?.catch(ignore);
}
