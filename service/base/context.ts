import { AsyncLocalStorage } from 'node:async_hooks';

/** The number of an account, or the address of somebody who isn't signed in. */
export type Causer = number | string;

/** Whom a change is charged to, and whether a waiting step runs. It follows all calls, also asynchronous ones. */
interface Context {
  causer?: Causer;
  waits?: boolean;
}

const context = new AsyncLocalStorage<Context>();
const within = <T>(change: Context, run: () => T): T => context.run({ ...context.getStore(), ...change }, run);

/**
 * Runs the waiting step of a request, which can't change data: what it has read may be out of date when it goes on. Changes belong
 * in the second step, which reads anew.
 */
export const onlyWaiting = <T>(run: () => T): T => within({ waits: true }, run);

/** Lets a waiting step write what others would have to make on first use, as the row of an account. */
export const asWork = <T>(run: () => T): T => within({ waits: false }, run);

export function mayChange(): void {
  if (context.getStore()?.waits) throw new Error('What waits changes nothing: give routes.async a second step, or use asWork');
}

/** Charges what `run` changes to `causer`. */
export const causedBy = <T>(causer: Causer, run: () => T): T => within({ causer, waits: false }, run);

/**
 * For timers, reactions to a change and long work such as an import: charged to nobody. Such work needs limits of its own, and must
 * check rights again at each change.
 */
export const byItself = <T>(run: () => T): T => context.run({}, run);

export const causer = (): Causer | undefined => context.getStore()?.causer;
