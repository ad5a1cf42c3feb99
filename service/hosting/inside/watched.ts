import { post, wordsOf } from './door';
import { setTimer } from './timers';

/** Writes errors in async functions that nobody awaits to the log. */

const Own = Promise;
const { prototype } = Own;
const { then } = prototype;
const looked = new WeakSet<object>();
let looking = true;

// `await` reads the promise's `constructor` first. This shows which promises are awaited.
void Object.defineProperty(prototype, 'constructor', {
  configurable: true,
  get(this: object) {
    if (looking && this !== prototype) looked.add(this);
    return Own;
  },
  set(this: object, value: unknown) {
    Object.defineProperty(this, 'constructor', { value, writable: true, configurable: true });
  },
});

/** Reports the error of a promise if nobody handles it. */
function watch<T>(given: Promise<T>): Promise<T> {
  const report = (error: unknown): void => {
    if (!looked.has(given)) post({ t: 'log', level: 'error', text: wordsOf(error) });
  };
  looking = false;
  then.call(given, undefined, (error) => void setTimer(() => report(error)));
  looking = true;
  return given;
}

/** Runs the body of an async function. */
export const watched = <T>(run: () => Promise<T>): Promise<T> => watch(run());

/** Replaces `Promise` in scripts, so that promises from `new Promise` are watched, too. */
const made: PromiseConstructor = new Proxy(Own, {
  construct(_, given, maker) {
    const promise = Reflect.construct(Own, given, maker === made ? Own : maker);
    // `watch` calls `then`, which creates another promise through this proxy. That one isn't watched.
    return looking ? watch(promise) : promise;
  },
});

// Promises from `then`, `all` and the like are watched as well.
const follow = (owner: object, name: string): void => {
  const run = Reflect.get(owner, name) as (...given: unknown[]) => Promise<unknown>;
  const value = function (this: object, ...given: unknown[]) {
    looked.add(this);
    return watch(run.apply(this === made ? Own : this, given));
  };
  Object.defineProperty(owner, name, { value, writable: true, configurable: true });
};
follow(prototype, 'then');
for (const name of ['all', 'any', 'race', 'reject']) follow(Own, name);
globalThis.Promise = made;
