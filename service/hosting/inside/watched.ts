import { say, wordsOf } from './door';
import { setTimer } from './timers';

/** Async functions whose faults nobody would hear of get into the bot's output, with their place. */

const Own = Promise;
const { prototype } = Own;
const { then } = prototype;
const looked = new WeakSet<object>();
let looking = true;

// Whoever awaits a promise asks for its maker first.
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

/** Whatever the promise breaks with is told, unless somebody looks at it. */
function watch<T>(given: Promise<T>): Promise<T> {
  const tell = (error: unknown): void => {
    if (!looked.has(given)) say({ t: 'log', level: 'error', text: wordsOf(error) });
  };
  looking = false;
  then.call(given, undefined, (error) => void setTimer(() => tell(error)));
  looking = true;
  return given;
}

/** Runs the body of an async function. */
export const watched = <T>(run: () => Promise<T>): Promise<T> => watch(run());

/** What scripts know as `Promise`: those that they make by `new Promise` are watched, too. */
const made: PromiseConstructor = new Proxy(Own, {
  construct(_, given, maker) {
    const promise = Reflect.construct(Own, given, maker === made ? Own : maker);
    // Watching calls `then`, which makes another promise by way of this function: that one isn't watched.
    return looking ? watch(promise) : promise;
  },
});

// The promises that `then`, `all` and the like give are watched as well.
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
