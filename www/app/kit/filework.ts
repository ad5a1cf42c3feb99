import { ApiError, isUnanswered, requestKey } from '#core/api';
import { inOneTab } from '#core/device/onetab';
import { begunNames, heldBegun, holdBegun } from '#core/messages/heldfiles';
import { showError } from './actions';
import { during } from './during';
import { wouldLose } from './loss';

/** A file that waits for its turn. The service takes its key once: nobody knows whether a request without an answer has arrived. */
type Waiting<T> = T & { file: File; key: string };

interface Options<T> {
  /** Brings one file to the service, and says what it is for. */
  add(waiting: Waiting<T>): Promise<unknown>;
  /** What is said meanwhile, of so many files. */
  going(count: number): string;
  /** Hears how many were added, if any were. */
  done(count: number): void;
}

/**
 * Work that many files need, one after the other. It lies on the device until all are through, and goes on after a reload
 * (`goOnWith`). One that fails keeps none of the others away.
 */
export function fileWork<T extends object>(name: string, { add, going, done }: Options<T>) {
  /** By name, size, time and purpose, the keys of files that aren't there yet: the same one may be chosen again after an error. */
  const keys = new Map<string, string>();
  const markOf = ({ file, key: _, ...what }: Waiting<T>): string => JSON.stringify([file.name, file.size, file.lastModified, what]);
  const placeOf = ({ key }: Waiting<T>): string => `${name} ${key}`;

  const addAll = async (waiting: readonly Waiting<T>[]): Promise<number> => {
    let added = 0;
    const each = async () => {
      for (const one of waiting) {
        try {
          await add(one);
          added++;
        } catch (error) {
          showError(error);
          // Without an answer it stays for the next visit, or until it is chosen again.
          if (error instanceof ApiError && isUnanswered(error)) continue;
        }
        keys.delete(markOf(one));
        await holdBegun(placeOf(one), [], 0);
      }
    };
    await during(going(waiting.length), each);
    if (added) done(added);
    return added;
  };
  /** One tab at a time is at it, and what it has done is nothing for the others. */
  const alone = <R>(run: () => Promise<R>): Promise<R> => inOneTab(name, run);

  return {
    /** Takes these files, which the user has just chosen for `what`. Answers how many were added. */
    async take(files: readonly File[], what: T): Promise<number> {
      const waiting = files.map((file) => {
        const one: Waiting<T> = { ...what, file, key: '' };
        one.key = keys.get(markOf(one)) ?? requestKey();
        keys.set(markOf(one), one.key);
        return one;
      });
      wouldLose(waiting, true);
      const held = Promise.all(waiting.map((one) => holdBegun(placeOf(one), [one], one.file.size)));
      void held.then((kept) => kept.every(Boolean) && wouldLose(waiting, false));
      try {
        return await alone(async () => {
          await held;
          return addAll(waiting);
        });
      } finally {
        wouldLose(waiting, false);
      }
    },

    /** Goes on with what an earlier visit had no time for. */
    resume: (): Promise<unknown> =>
      alone(async () => {
        const waiting: Waiting<T>[] = [];
        for (const place of begunNames(`${name} `)) {
          const [one] = await heldBegun<Waiting<T>>(place);
          if (one) waiting.push(one);
          // The device had no room for it.
          else await holdBegun(place, [], 0);
        }
        if (waiting.length) await addAll(waiting);
      }),
  };
}
