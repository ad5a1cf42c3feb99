/*
 * Types texts into a cell one after another through `withText`, computes the sheet, and compares
 * what the cell then shows, and whether its value is a number, with a table.
 */
import { expect, test } from 'vitest';
import { newSheet, shown } from '../book';
import { makeEngine } from '../formula';
import { withText } from './typed';

/** What a cell shows after texts were typed into it, one over another, and whether it has a number. */
function typed(texts: string, format?: string): [shown: string, isNumber: boolean] {
  const { cells, ...sheet } = newSheet();
  cells.set('B1', { v: 5 });
  cells.set('B2', { v: 0.5, format: 'hh:mm' });
  cells.set('A1', { format });
  // Each text meets the cell that the one before has left, so formats carry over: "1500 ₽ → 2000"
  // shows "2 000 ₽".
  for (const text of texts.split(' → ')) cells.set('A1', withText(cells.get('A1'), text, cells));
  const value = makeEngine({ ...sheet, cells }).value('A1');
  // No-break spaces become plain ones, as the table has them. The type tells a number from a text
  // of the same digits.
  return [shown(value, cells.get('A1')).replaceAll('\u00a0', ' '), typeof value === 'number'];
}

// Eleven digits are a number in a cell without a format but stay a text under "@", where "15"
// still becomes a number.
test.each<[texts: string, shown: string, isNumber?: boolean, format?: string]>([
  ['8 900 123 45 67', '8 900 123 45 67', false],
  ['4276 1234 1234 1234', '4276 1234 1234 1234', false],
  ['4276123412341234', '4276123412341234', false],
  ['4510 123456', '4510 123456', false],
  ['1 2', '1 2', false],
  ['0 500', '0 500', false],
  ['89001234567', '89001234567'],
  ['500100732259', '500100732259'],
  ['89001234567', '89001234567', false, '@'],
  ['15', '15', true, '@'],
  ['12 345 678', '12 345 678'],
  ['1 234,5', '1 234,5'],
  ['-1 000 000', '-1 000 000'],
  ['$ 5', '5 $'],
  ['2013', '2013'],
  ['12:30 → 1500', '1500'],
  ['12:30 → 1 500 ₽', '1 500 ₽'],
  ['01.02.2026 → 7,5', '7,5'],
  ['12:30 → =B1*2', '10'],
  ['12:30 → =B2', '12:00'],
  ['1500 ₽ → 2000 → 12:30 → 3', '3'],
  ['1500 ₽ → 2000', '2 000 ₽'],
  ['10% → 5', '5%'],
  ['=B2 → =B1', '5'],
  ['12:30 → =НЕТ(B1) → =B2*1', '0,5'],
  ['1500 ₽ → =B1*2', '10 ₽'],
])('%s is shown as %s', (texts, shown, isNumber = true, format?: string) => {
  expect(typed(texts, format)).toEqual([shown, isNumber]);
});
