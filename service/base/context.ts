import { AsyncLocalStorage } from 'node:async_hooks';

/** An account, a bot, or the address of somebody who isn't signed in. */
export type Causer = number | string;

/** For whom something happens, and in which step of their request. It goes along wherever one thing starts another. */
interface Context {
  causer?: Causer;
  waits?: boolean;
}

const context = new AsyncLocalStorage<Context>();
const within = <T>(change: Context, run: () => T): T => context.run({ ...context.getStore(), ...change }, run);

/**
 * Does something that takes its time, and lets it change no data. Whatever it has read may be old by the time it goes on: who
 * asks, what they may do, whose something is. So changes have a step of their own, which reads anew.
 */
export const onlyWaiting = <T>(run: () => T): T => within({ waits: true }, run);

/** For what is noted or made while somebody only looks, as the first link into a chat. */
export const asWork = <T>(run: () => T): T => within({ waits: false }, run);

export function mayChange(): void {
  if (context.getStore()?.waits) throw new Error('What waits changes nothing: give routes.async a second step, or use asWork');
}

/** Does something for somebody: what that causes counts as theirs. */
export const causedBy = <T>(causer: Causer, run: () => T): T => within({ causer, waits: false }, run);

/**
 * What the service does by itself, whoever it was that once asked for it: timers, what follows a change, and long work as bringing
 * in a history. Such work has bounds of its own, and asks at each of its changes what still holds.
 */
export const byItself = <T>(run: () => T): T => context.run({}, run);

export const causer = (): Causer | undefined => context.getStore()?.causer;
