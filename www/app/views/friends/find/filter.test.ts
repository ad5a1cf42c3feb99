/*
 * Tests how typed ages become bounds, which fields count as filters, and how a filter is written
 * as a query.
 */
import { expect, test } from 'vitest';
import { activeCount, ages, filter, isPlain, queryOf, typedAges } from './filter';

// A bound of 0 is open and shown as "…". Ages typed in reverse are swapped; negative or unreadable
// ones count as open.
test.each([
  ['40', '20', { age_min: 20, age_max: 40 }, '20–40'],
  ['50', '', { age_min: 50, age_max: 0 }, '50–…'],
  ['', '17', { age_min: 0, age_max: 17 }, '…–17'],
  ['-5', 'сто', { age_min: 0, age_max: 0 }, '…–…'],
])('the ages "%s" and "%s"', (from, to, bounds, text) => {
  expect(typedAges(from, to)).toEqual(bounds);
  expect(ages(bounds)).toBe(text);
});

test('words and chips are looked for, but are no filters', () => {
  expect([isPlain(filter), activeCount({ ...filter, q: 'аня', online: true })]).toEqual([true, 0]);
  // Both ages together count as one filter, hence 3.
  expect([isPlain({ ...filter, bday: 'today' }), activeCount({ ...filter, age_max: 20, age_min: 10, city: 'Орёл', gender: 'f' })]).toEqual([
    false,
    3,
  ]);
  expect(queryOf({ ...filter, q: 'а&б', age_min: 18 })).toBe('q=%D0%B0%26%D0%B1&city=&gender=&age_min=18&age_max=&bday=&online=');
});
