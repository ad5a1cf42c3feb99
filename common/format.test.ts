/*
 * Checks the Russian texts for times, durations, sizes, counts, names and money. The clock stands
 * still at noon on 1 March 2025, because most of the time texts depend on the current moment. A
 * test that moves the clock has to put it back, since the tests after it share it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ago, dayLabel, dur, fnum, fsize, plural, quoted, shortTime } from './format';
import { coins, fmt, rublesOf } from './money';
import { lastSeen } from './people/lastseen';

/**
 * Takes months from 1, while `Date` counts them from 0. The times are local, as are the texts made
 * from them.
 */
const at = (year: number, month: number, day: number, hour = 0, minute = 0): number =>
  new Date(year, month - 1, day, hour, minute).getTime();
/**
 * The first of a month, so that yesterday falls into another month.
 */
const noon = at(2025, 3, 1, 12);

// Only `Date` is faked, so real timers go on running. `void` keeps the hook from returning
// anything to the test runner.
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now: noon }));
afterAll(() => void vi.useRealTimers());

// The two rows for 23 February are a minute apart: at 12:01 it is just under six days ago and gets
// a weekday, at 12:00 exactly six and gets a date.
test.each([
  [0, ''],
  [at(2025, 3, 1, 9, 5), '09:05'],
  [at(2025, 2, 28, 18, 30), 'вчера'],
  [at(2025, 2, 23, 12, 1), 'вс'],
  [at(2025, 2, 23, 12), '23 фев'],
  [at(2024, 5, 7), '7 мая'],
])('the time column of %d is "%s"', (time, text) => expect(shortTime(time)).toBe(text));

test.each([
  [noon, 'Сегодня'],
  [at(2025, 2, 28), 'Вчера'],
  [at(2025, 1, 7), '7 января'],
  [at(2024, 3, 7), '7 марта 2024'],
])('the day of %d is "%s"', (time, text) => expect(dayLabel(time)).toBe(text));

test('how long ago', () => {
  // Half an hour after midnight, 23:50 is on another day but still counts in minutes, while 21:00
  // is over an hour ago and gets "вчера".
  const half = at(2025, 3, 1, 0, 30);
  const cases: [now: number, time: number, text: string][] = [
    [noon, noon + 5000, 'только что'],
    [noon, noon - 59_000, 'только что'],
    [noon, noon - 60_000, '1 мин. назад'],
    [noon, at(2025, 3, 1, 9), 'сегодня в 09:00'],
    [half, at(2025, 2, 28, 23, 50), '40 мин. назад'],
    [half, at(2025, 2, 28, 21), 'вчера в 21:00'],
  ];
  for (const [now, time, text] of cases) {
    vi.setSystemTime(now);
    expect(ago(time)).toBe(text);
  }
  vi.setSystemTime(noon);
});

// The order of precedence: being a bot hides being online, and being online hides the time of the
// last visit.
test('what a person does', () => {
  expect(lastSeen(null)).toBe('');
  expect(lastSeen({ is_bot: true, online: true })).toBe('бот');
  expect(lastSeen({ online: true, last_seen: 1 })).toBe('в сети');
  expect(lastSeen({ last_seen: null })).toBe('был(а) недавно');
  expect(lastSeen({ last_seen: at(2025, 2, 28, 21) })).toBe('был(а) вчера в 21:00');
});

test('durations, sizes and counts', () => {
  expect([59.6, -5, 3725, null].map(dur)).toEqual(['1:00', '0:00', '62:05', '0:00']);
  expect([1023, 1024, 1_048_576, 5 * 2 ** 30].map(fsize)).toEqual(['1023 Б', '1.0 КБ', '1.0 МБ', '5120.0 МБ']);
  expect([999, 1000, 1500, 10_000, 999_999, 2_500_000].map(fnum)).toEqual(['999', '1K', '1.5K', '10K', '1000K', '2.5M']);
  // Cuts off the number and collects the remaining nouns in a set, so one wrong form in a list
  // adds a second member and fails the test.
  const words = (list: number[]) => new Set(list.map((n) => plural(n, 'год', 'года', 'лет').replace(`${n} `, '')));
  expect(words([1, 21, 101])).toEqual(new Set(['год']));
  expect(words([2, 22, 104])).toEqual(new Set(['года']));
  expect(words([0, 5, 11, 12, 13, 14, 111, 112])).toEqual(new Set(['лет']));
});

test.each([
  ['Маяк', '«Маяк»'],
  ['Таверна «Северный ветер»', '«Таверна „Северный ветер“»'],
  [undefined, '«»'],
])('in quotation marks: %s', (name, text) => expect(quoted(name)).toBe(text));

test('amounts and money', () => {
  // Amounts are grouped with non-breaking spaces, which look like plain ones in a failed
  // comparison.
  const plain = (text: string) => text.replaceAll('\u00A0', ' ');
  expect([null, '', 1000, 12.345, 999.999, 0.005, 1234.5].map((n) => plain(fmt(n)))).toEqual([
    ...['0', '0', '1 000', '12,35', '1 000', '0,01', '1 234,5'],
  ]);
  expect(fmt(12.345, 0)).toBe('12');
  expect(coins(2.5)).toBe('2,5\u00A0₽');
});

// `toBe` compares with `Object.is`, so an expected NaN matches NaN. "1,000" has to be refused
// because it could mean one or a thousand.
test.each([
  ['300,50', 300.5],
  ['300.5', 300.5],
  ['1\u00a0234,5\u00a0₽', 1234.5],
  ['', 0],
  // Numbers in other notations, and typing errors.
  ['1,000', Number.NaN],
  ['1.000,50', Number.NaN],
  ['-300', Number.NaN],
  ['12e3', Number.NaN],
  ['12O', Number.NaN],
])('the typed sum %j is %d', (text, rubles) => expect(rublesOf(text)).toBe(rubles));
