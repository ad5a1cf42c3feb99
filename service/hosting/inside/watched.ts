import { say, wordsOf } from './door';
import { setTimer } from './timers';

/** Async functions whose faults nobody would hear of get into the bot's output, with their place. */

const { prototype } = Promise;
const { then } = prototype;
const looked = new WeakSet<object>();
let looking = true;

// Whoever awaits a promise asks for its maker first.
void Object.defineProperty(prototype, 'constructor', {
  configurable: true,
  get(this: object) {
    if (looking && this !== prototype) looked.add(this);
    return Promise;
  },
  set(this: object, value: unknown) {
    Object.defineProperty(this, 'constructor', { value, writable: true, configurable: true });
  },
});

/** Runs the body of an async function. What it breaks with is told, unless somebody looks at what it gave. */
export function watched(run: () => Promise<unknown>): Promise<unknown> {
  const given = run();
  const tell = (error: unknown): void => {
    if (!looked.has(given)) say({ t: 'log', level: 'error', text: wordsOf(error) });
  };
  looking = false;
  then.call(given, undefined, (error) => void setTimer(() => tell(error)));
  looking = true;
  return given;
}
