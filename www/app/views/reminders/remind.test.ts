import { afterEach, expect, test, vi } from 'vitest';
import { momentsOnOffer } from './remind';

afterEach(() => {
  vi.useRealTimers();
});

const HOUR = 3_600_000;

test.each([
  ['a Friday before six', '2027-01-01T17:59', ['2027-01-01T19:00', '2027-01-02T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Friday at six', '2027-01-01T18:00', ['2027-01-02T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Sunday night', '2027-01-03T23:30', ['2027-01-04T09:00', 'В понедельник в 9:00', '2027-01-04T09:00']],
  ['a Monday', '2027-01-04T20:00', ['2027-01-05T09:00', 'Через неделю', '2027-01-11T09:00']],
])('on %s the moments fit the day', (_, now, [...wanted]) => {
  vi.useFakeTimers({ now: new Date(now), toFake: ['Date'] });
  const [short, hour, long, ...fixed] = momentsOnOffer();
  expect([short, hour, long].map(({ value }) => value! - Date.now())).toEqual([HOUR / 3, HOUR, 3 * HOUR]);
  const last = fixed.at(-1)!;
  const moments = fixed.map(({ value }) => new Date(value!).getTime());
  const [label] = wanted.splice(-2, 1);
  expect(last.label).toBe(label);
  expect(moments).toEqual(wanted.map((at) => new Date(at).getTime()));
});
