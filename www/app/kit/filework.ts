import { ApiError, isUnanswered, requestKey } from '#core/api';
import { inOneTab } from '#core/device/onetab';
import { begunNames, heldBegun, holdBegun } from '#core/messages/heldfiles';
import { showError } from './actions';
import { during } from './during';
import { wouldLose } from './loss';

/** A file that waits for its turn. The service accepts each key once, so an unanswered request can be repeated. */
type Waiting<T> = T & { file: File; key: string };

interface Options<T> {
  /** Sends one file to the service. */
  add(waiting: Waiting<T>): Promise<unknown>;
  /** The text of the toast while it works. */
  going(count: number): string;
  /** Called with the number of added files, unless it is 0. */
  done(count: number): void;
}

/**
 * Sends many files one after another. They lie on the device until all are through, and go on after a reload (`goOnWith`). A failed file
 * doesn't stop the others.
 */
export function fileWork<T extends object>(name: string, { add, going, done }: Options<T>) {
  /** The keys of unsent files, by name, size, time and purpose: after an error, the user may choose the same file again. */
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
          // Without an answer, the file stays for the next visit, or until the user chooses it again.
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
  /** Two tabs that resume at once must not send the same files. */
  const alone = <R>(run: () => Promise<R>): Promise<R> => inOneTab(name, run);

  return {
    /** Sends files that the user has just chosen. Returns how many were added. */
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

    /** Goes on with the files of an earlier visit. */
    resume: (): Promise<unknown> =>
      alone(async () => {
        const waiting: Waiting<T>[] = [];
        for (const place of begunNames(`${name} `)) {
          const [one] = await heldBegun<Waiting<T>>(place);
          if (one) waiting.push(one);
          // There was no room for the file, so only its name is left.
          else await holdBegun(place, [], 0);
        }
        if (waiting.length) await addAll(waiting);
      }),
  };
}
