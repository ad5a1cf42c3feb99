/*
 * Holds today at 13 March 2026 and checks birthday texts around that day: someone born on
 * 1996-03-13 is already 30, someone born a day later still 29.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { birthdayText } from './birthday';

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 13), toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['1996-03-13', '13 марта 1996 · 30 лет'],
  ['1996-03-14', '14 марта 1996 · 29 лет'],
  ['2005-01-05', '5 января 2005 · 21 год'],
  ['--03-05', '5 марта'],
  ['1996-13-05', ''],
  ['весной', ''],
  [null, ''],
])('the birthday %s reads "%s"', (value, text) => {
  expect(birthdayText(value)).toBe(text);
});
