import { ignore } from '../async';

/** What the worker has to know of this device's settings. */
type Mark = 'applock' | 'wordless' | 'soundless' | 'still';

/** The worker, which shows notices while no window is open, reads no local storage. It finds a cache of this name, or doesn't. */
export function markForWorker(mark: Mark, on: boolean): void {
  const marked: Promise<unknown> | undefined = on ? globalThis.caches?.open(mark) : globalThis.caches?.delete(mark);
  marked?.catch(ignore);
}
