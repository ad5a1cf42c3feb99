import { createStore, type UseStore } from 'idb-keyval';

const ANSWER_WITHIN = 3000;

/** Set while the browser's database doesn't answer: resolves when it does. */
let waking: Promise<unknown> | null = null;

export const databaseWakes = (): Promise<unknown> | null => waking;

/**
 * A database of the browser that never keeps anybody waiting: what isn't done in time fails, and so does everything after
 * it until the browser answers again.
 */
export function openStore(name: string, within = ANSWER_WITHIN): UseStore {
  const open = createStore(name, 'kv');
  return async (mode, work) => {
    if (waking) throw new Error('The database is silent');
    // A browser that denies its storage throws at once, not through the promise.
    const answer = open(mode, work);
    return await new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        const awake = answer
          .then(
            () => {},
            () => {},
          )
          .then(() => {
            if (waking === awake) waking = null;
          });
        waking ??= awake;
        reject(new Error('The database did not answer in time'));
      }, within);
      answer.then(resolve, reject).finally(() => clearTimeout(timer));
    });
  };
}
