import { createStore, type UseStore } from 'idb-keyval';

const ANSWER_WITHIN = 3000;

/** Set while the browser's database doesn't answer. Resolves when it does. */
let waking: Promise<unknown> | null = null;

export const databaseWakes = (): Promise<unknown> | null => waking;

/** An IndexedDB store that never hangs: a request that takes too long fails, and so do all others until the browser answers again. */
export function openStore(name: string, within = ANSWER_WITHIN): UseStore {
  const open = createStore(name, 'kv');
  return async (mode, work) => {
    if (waking) throw new Error('The database is silent');
    // Where storage is forbidden, `open` throws instead of rejecting.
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
