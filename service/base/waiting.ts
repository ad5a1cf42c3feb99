import { AsyncLocalStorage } from 'node:async_hooks';

const waits = new AsyncLocalStorage<boolean>();

/**
 * Does something that takes its time, and lets it change no data. Whatever it has read may be old by the time it goes on: who
 * asks, what they may do, whose something is. So changes have a step of their own, which reads anew.
 */
export const onlyWaiting = <T>(run: () => T): T => waits.run(true, run);

/**
 * For long work that a request only begins, as bringing in a history: it asks at each of its changes what still holds. And for what
 * is noted or made while somebody only looks, as the first link into a chat.
 */
export const asWork = <T>(run: () => T): T => waits.run(false, run);

export function mayChange(): void {
  if (waits.getStore()) throw new Error('What waits changes nothing: give routes.async a second step, or begin the work by asWork');
}
