/*
 * Checks the Russian wording of remaining time and age near the points where unit or rounding
 * changes. Only `Date` is faked, so the test and the function read the same moment.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshness, shortLeft, timeLeft } from './words';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

// The two forms round differently: an hour and a half is exact in the long one and "2ч" in the
// short one. A time already past reads as the last minute.
test.each([
  [30 * SECOND, 'ещё 1 минуту', '1м'],
  [2 * MINUTE, 'ещё 2 минуты', '2м'],
  [59 * MINUTE + 59 * SECOND, 'ещё 1 ч', '1ч'],
  [HOUR + 30 * MINUTE, 'ещё 1 ч 30 мин', '2ч'],
  [2 * HOUR - 10 * SECOND, 'ещё 2 ч', '2ч'],
  [8 * HOUR, 'ещё 8 ч', '8ч'],
  [-HOUR, 'ещё 1 минуту', '1м'],
])('%d ms before the end: %s, %s', (left, long, short) => {
  expect([timeLeft(Date.now() + left), shortLeft(Date.now() + left)]).toEqual([long, short]);
});

// 50 s is over the limit of 45 and rounds to 1 minute; 90 minutes are 1.5 hours and round up to 2.
test.each([
  [44 * SECOND, 'обновлено только что'],
  [50 * SECOND, 'обновлено 1 мин назад'],
  [90 * MINUTE, 'обновлено 2 ч назад'],
])('a point that is %d ms old: %s', (age, words) => {
  expect(freshness(Date.now() - age)).toBe(words);
});
