import { afterEach, expect, test, vi } from 'vitest';
import { stopwatch } from './stopwatch';

afterEach(() => vi.restoreAllMocks());

const MINUTE = 60_000;

test.each<[what: string, clock: number, page: number, passed: number]>([
  ['while nobody touches a clock', 2 * MINUTE, 2 * MINUTE, 2 * MINUTE],
  ['while the device sleeps', 10 * MINUTE, MINUTE, 10 * MINUTE],
  ['when the clock is set right by a little', MINUTE - 900, MINUTE, MINUTE],
  ['when somebody sets the clock back', -50 * MINUTE, MINUTE, Number.POSITIVE_INFINITY],
])('time passes %s', (_, clock, page, passed) => {
  const now = vi.spyOn(Date, 'now').mockReturnValue(1_000 * MINUTE);
  const since = vi.spyOn(performance, 'now').mockReturnValue(5 * MINUTE);
  const time = stopwatch();
  now.mockReturnValue(1_000 * MINUTE + clock);
  since.mockReturnValue(5 * MINUTE + page);
  expect(time()).toBe(passed);
});
