/*
 * Checks how event times are worded, rounded and carried through a form field. The clock stands at
 * 10:20 local time on 24 December 2026 when each test begins, so the expected days and hours are
 * fixed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fromLocalInput, inLeft, suggestedStart, toLocalInput, when } from './times';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const at = (hour: number, minute = 0, second = 0): number => new Date(2026, 11, 24, hour, minute, second).getTime();

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: at(10, 20) }));
afterEach(() => void vi.useRealTimers());

// 47.5 hours round to 48, the point where hours turn into days, and 48 / 24 gives 2.
test.each([
  [-5, 'уже идёт'],
  [59, 'через 59 мин.'],
  [90, 'через 2 часа'],
  [47 * 60, 'через 47 часов'],
  [47.5 * 60, 'через 2 дня'],
  [21 * 24 * 60, 'через 21 день'],
])('%d minutes before an event it says "%s"', (minutes, text) => expect(inLeft(Date.now() + minutes * MINUTE)).toBe(text));

test('the days next to today have names', () => {
  expect([0, 1, 2].map((days) => when(at(20) + days * 24 * HOUR))).toEqual(['Сегодня, 20:00', 'Завтра, 20:00', 'сб, 26 декабря, 20:00']);
});

// At 10:30:01 an hour later is 11:30:01, which rounds up to 12:00.
test.each([
  [10, 20, 0, '11:30'],
  [10, 30, 0, '11:30'],
  [10, 30, 1, '12:00'],
])('a new event at %d:%d:%d begins at %s', (hour, minute, second, time) => {
  vi.setSystemTime(at(hour, minute, second));
  expect(toLocalInput(suggestedStart())).toBe(`2026-12-24T${time}`);
});

test('a field for a time gives back what it was given, and nothing when it is empty', () => {
  expect(fromLocalInput(toLocalInput(at(23, 45)))).toBe(at(23, 45));
  expect(fromLocalInput('')).toBeNull();
});
