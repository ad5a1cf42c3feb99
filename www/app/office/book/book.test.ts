/*
 * Tests addresses, number formats, the reading of dates and the `Cells` store through the folder's
 * index. The tests of `Cells` make a series of changes to one sheet, so each expectation depends
 * on the steps before it. They compare the whole sheet as one string from `values`, which shows
 * order and content together.
 */
import { expect, test } from 'vitest';
import { addr, Cells, colIndex, colName, disp, parseAddr, readDay, rowOrder, written } from '.';

test('addresses and column letters', () => {
  // The pairs lie at the ends of the alphabet, where the last letter wraps or another letter is
  // added.
  for (const [index, name] of [
    [0, 'A'],
    [25, 'Z'],
    [26, 'AA'],
    [51, 'AZ'],
    [52, 'BA'],
    [701, 'ZZ'],
    [702, 'AAA'],
    [16383, 'XFD'],
  ] as const) {
    expect(colName(index)).toBe(name);
    expect(colIndex(name.toLowerCase())).toBe(index);
  }
  expect(addr(27, 9)).toBe('AB10');
  for (const text of ['$B$3', 'b3', 'B$3']) expect(parseAddr(text)).toEqual({ c: 1, r: 2 });
  // Row 0 is parsed, not refused, and gives -1. `Cells.set` has to check for this itself.
  expect(parseAddr('A0')).toEqual({ c: 0, r: -1 });
  // One `А1` begins with a Cyrillic letter, which looks the same but has no letter value. The 400
  // nines overflow to `Infinity`, which is no safe integer.
  for (const text of ['', '$', 'A', 'A$', '3B', 'A1:B2', 'А1', 'A1 ', '$$A1', `A${'9'.repeat(400)}`])
    expect(parseAddr(text), text).toBeNull();
});

test('numbers look as their formats say', () => {
  // 0.0833333333 days are a fraction of a millisecond short of two hours, so `2:00` depends on
  // rounding to milliseconds first. Minutes are cut off, not rounded: 45000.999999 stays at 11:59
  // PM. 3,000,000 lies beyond the year 9999 and is shown as a plain number.
  const shown: [number, string, string][] = [
    [44927, 'dd.mm.yyyy', '01.01.2023'],
    [45000.5, 'yyyy\\-mm\\-dd hh:mm', '2023-03-15 12:00'],
    [45000.999999, 'dd/mm/yy h:mm AM/PM;@', '15/03/23 11:59 PM'],
    [45000.25, '[$-419]d mmmm yyyy" г.";@', '15 марта 2023 г.'],
    [1.5, '[h]:mm:ss', '36:00:00'],
    [0.0833333333, '[h]:mm', '2:00'],
    [3_000_000, 'dd.mm.yyyy', '3 000 000'],
    [0.15, '0%', '15%'],
    [0.155, '0.00%', '15,50%'],
    [1234, '#,##0\\ "₽"', '1 234 ₽'],
    [1234.5, '#,##0.00 [$₽-419];[RED]-#,##0.00 [$₽-419]', '1 234,50 ₽'],
    [1234.5, '#,##0.00', '1 234,5'],
    [5, '0" days"', '5'],
    [123456, '0', '123456'],
    [7, '000', '007'],
  ];
  for (const [value, format, text] of shown) expect(disp(value, format).replaceAll('\u00a0', ' '), format).toBe(text);
  // `written` keeps digits that the format would hide: 0.155 as `0%` gives `15.5%`.
  expect([written(0.155, '0%'), written(44927, 'dd.mm.yyyy'), written(1234.5, '#,##0 ₽')]).toEqual(['15.5%', '01.01.2023', '1234.5']);
});

test('days are read only if they exist', () => {
  expect(readDay('2026-02-01')).toEqual({ v: 46054, format: 'yyyy-mm-dd' });
  for (const text of ['01.02.2026', '1.2.26']) expect(readDay(text), text).toEqual({ v: 46054, format: 'dd.mm.yyyy' });
  expect(readDay('01.02.2026 12:00')).toEqual({ v: 46054.5, format: 'dd.mm.yyyy hh:mm' });
  expect(readDay('12:30')).toEqual({ v: 12.5 / 24, format: 'hh:mm' });
  // `Date.UTC` would turn 30 February into 2 March, so `readDay` compares the month and day
  // afterwards.
  for (const text of ['30.02.2026', '1.13.2026', '1.2', '1.2.3.4', '01.02.2026 25:00']) expect(readDay(text), text).toBeUndefined();
});

test('values as the grid shows them', () => {
  const shown: [number | string | boolean, string][] = [
    [1234567, '1 234 567'],
    [-12345, '-12 345'],
    [2013, '2013'],
    [-0, '0'],
    [1234.5, '1\u00a0234,5'],
    [-0.5, '-0,5'],
    [0.12345678901234, '0,123456789'],
    [-1e-12, '0'],
    [true, 'ИСТИНА'],
    [false, 'ЛОЖЬ'],
    ['1 < 2', '1 < 2'],
    ['', ''],
  ];
  for (const [value, text] of shown) expect(disp(value)).toBe(text);
});

/** The sheet's values by address, in the order of `rows()`. */
const values = (cells: Cells) =>
  cells
    .rows()
    .flatMap((row) => row.cols.map((c, i) => `${addr(c, row.r)}=${row.cells[i].v ?? row.cells[i].f ?? ''}`))
    .join(' ');

test('a sheet keeps only cells that hold something, in order, wherever they come from', () => {
  const cells = new Cells();
  cells.set('C3', { v: 3 });
  cells.set('XFD1048576', { b: 1 });
  cells.set('$a$1', { v: 1 });
  cells.set('B3', { v: 2 });
  cells.set('A3', { v: '', f: '' });
  // This would be row -1, so `set` ignores it.
  cells.set('A0', { v: 1 });
  expect(values(cells)).toBe('A1=1 B3=2 C3=3 XFD1048576=');
  expect(cells.size).toBe(4);
  expect(cells.extent()).toEqual({ cols: 16384, rows: 1048576 });
  // The cell lay on the edge of the used area, so removing it discards the remembered extent and
  // the next call measures again.
  cells.set('XFD1048576', {});
  expect(cells.size).toBe(3);
  expect(cells.extent()).toEqual({ cols: 3, rows: 3 });
  expect(cells.get('c3')?.v).toBe(3);
});

test('rows and columns are inserted, deleted and reordered', () => {
  const cells = new Cells();
  for (const address of ['A1', 'B1', 'A2', 'C2', 'A4']) cells.set(address, { v: address });
  expect(cells.extent()).toEqual({ cols: 3, rows: 4 });
  // Both insertions come before index 1: C2 moves down a row and right a column to D3, while A1
  // stays.
  cells.moveLine({ axis: 'r', at: 1, by: 1 });
  cells.moveLine({ axis: 'c', at: 1, by: 1 });
  expect(cells.extent()).toEqual({ cols: 4, rows: 5 });
  expect(values(cells)).toBe('A1=A1 C1=B1 A3=A2 D3=C2 A5=A4');
  // The copy has lists of its own, so the deletions below must leave it as it is.
  const before = cells.copy();
  cells.moveLine({ axis: 'c', at: 0, by: -1 });
  cells.moveLine({ axis: 'r', at: 0, by: -1 });
  expect(cells.extent()).toEqual({ cols: 3, rows: 2 });
  expect(values(before)).toBe('A1=A1 C1=B1 A3=A2 D3=C2 A5=A4');
  expect(values(cells)).toBe('C2=C2');
  expect(cells.size).toBe(1);
  cells.set('A1', { v: 'a' });
  cells.set('A3', { v: 'c' });
  // Swaps the rows with indexes 1 and 2, so `c` moves up to A2 and `C2` down to C3.
  cells.moveRows(rowOrder(1, [2, 1]));
  expect(values(cells)).toBe('A1=a A2=c C3=C2');
});

test('changes of values are told apart from those of looks', () => {
  const cells = new Cells();
  cells.set('A1', { v: 1 });
  const before = cells.version;
  // Bold alone is a change of looks, so the version stays.
  cells.set('A1', { v: 1, b: 1 });
  expect(cells.version).toBe(before);
  cells.set('B2', { v: 1 });
  cells.set('A1', { v: 2 });
  // Column and row pairs in the order of the changes: B2, then A1.
  expect(cells.changedSince(before)).toEqual([1, 1, 0, 0]);
  expect(cells.changedSince(cells.version)).toEqual([]);
  cells.moveLine({ axis: 'r', at: 0, by: -1 });
  // A move discards the list of changes, so for any earlier version the answer is null, meaning
  // that everything may have changed.
  expect(cells.changedSince(before)).toBeNull();
});
