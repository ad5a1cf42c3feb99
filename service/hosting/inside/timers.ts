/*
 * Keeps the functions that wait for a timer, while the waiting itself is requested by `post`. A
 * `timer` message carries an id and a delay, and `timeIsUp` later finds the function in `waiting`
 * by that id. One-time, repeating and daily timers, and `sleep`, all rest on this map. Errors of
 * the functions end in the log through `attempt`.
 */
import { post, wordsOf } from './door';

type Run = (...given: unknown[]) => unknown;

const waiting = new Map<number, () => unknown>();
let last = 0;

/** Runs a function of the script. Errors are written to the log. */
export async function attempt(run: () => unknown): Promise<void> {
  try {
    await run();
  } catch (error) {
    post({ t: 'log', level: 'error', text: wordsOf(error) });
  }
}

export function setTimer(run: Run, ms = 0, ...given: unknown[]): number {
  const id = ++last;
  post({ t: 'timer', id, ms });
  waiting.set(id, () => {
    // The entry goes before the function runs, so clearing the timer from inside it posts nothing.
    waiting.delete(id);
    return run(...given);
  });
  return id;
}

export function setRepeating(run: Run, ms = 0, ...given: unknown[]): number {
  const id = ++last;
  // Text that isn't a number counts as 0, and anything below 10 ms becomes 10.
  const pause = Math.max(Number(ms) || 0, 10);
  post({ t: 'timer', id, ms: pause });
  waiting.set(id, () => {
    // The next round is requested before the function runs, so an error in it doesn't stop the
    // repetition. The entry stays in `waiting` until `clearTimer`.
    post({ t: 'timer', id, ms: pause });
    return run(...given);
  });
  return id;
}

export function clearTimer(id: number | undefined): void {
  // Only a timer that still waits is cancelled, so unknown or finished ids are ignored.
  if (id !== undefined && waiting.delete(id)) post({ t: 'timer', id, ms: null });
}

export const sleep = (ms: number): Promise<void> =>
  new Promise((done) => {
    setTimer(done as Run, ms);
  });

export function timeIsUp(id: number): void {
  const run = waiting.get(id);
  // A timer may have been cleared before its time came. Then there is nothing to run.
  if (run) void attempt(run);
}

const MINUTE = 60_000;
const DAY = 1440 * MINUTE;
/** Moscow has no daylight saving time. */
const MOSCOW = 180 * MINUTE;

/** How many ms it is until a time of day in Moscow. */
export function untilTime(time: string, now = Date.now()): number {
  const [, hours, minutes] = /^(\d{1,2}):(\d{2})$/.exec(time) ?? [];
  if (!hours || Number(hours) > 23 || Number(minutes) > 59) throw new Error(`Время пишут так: 09:30, а не ${time}`);
  const at = (Number(hours) * 60 + Number(minutes)) * MINUTE;
  // The result lies between 1 and a whole day, never 0. At 09:29:00 in Moscow, 09:30 gives 60,000;
  // at exactly 09:30:00 it gives a full day, so a daily timer doesn't fire twice at once.
  return ((at - ((now + MOSCOW) % DAY) + DAY - 1) % DAY) + 1;
}

export function daily(time: string, run: Run): void {
  const again = () => {
    setTimer(() => {
      // The next day is planned first, so it survives an error in `run`.
      again();
      return run();
    }, untilTime(time));
  };
  again();
}
