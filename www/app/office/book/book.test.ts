import { expect, test } from 'vitest';
import { addr, Cells, colIndex, colName, disp, excelDate, parseAddr } from '.';

test('addresses and column letters', () => {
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
  expect(parseAddr('A0')).toEqual({ c: 0, r: -1 });
  for (const text of ['', '$', 'A', 'A$', '3B', 'A1:B2', 'А1', 'A1 ', '$$A1', `A${'9'.repeat(400)}`])
    expect(parseAddr(text), text).toBeNull();
});

test('date serials become dates, those beyond the calendar do not', () => {
  expect(excelDate(44927)).toBe('2023-01-01');
  expect(excelDate(45000.5)).toBe('2023-03-15 12:00');
  expect(excelDate(45000.999999)).toBe('2023-03-15 23:59');
  expect(excelDate(1)).toBe('1899-12-31');
  for (const serial of [3_000_000, 1e12, -1e6, Number.NaN]) expect(excelDate(serial)).toBeNull();
});

test('values as the grid shows them', () => {
  const shown: [number | string | boolean, string][] = [
    [1234567, '1 234 567'],
    [-1234, '-1 234'],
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

/** The sheet's values by address, in the order in which the rows yield them. */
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
  cells.set('A0', { v: 1 });
  expect(values(cells)).toBe('A1=1 B3=2 C3=3 XFD1048576=');
  expect(cells.size).toBe(4);
  expect(cells.extent()).toEqual({ cols: 16384, rows: 1048576 });
  cells.set('XFD1048576', {});
  expect(cells.size).toBe(3);
  expect(cells.extent()).toEqual({ cols: 3, rows: 3 });
  expect(cells.get('c3')?.v).toBe(3);
});

test('rows and columns are inserted, deleted and reordered', () => {
  const cells = new Cells();
  for (const address of ['A1', 'B1', 'A2', 'C2', 'A4']) cells.set(address, { v: address });
  expect(cells.extent()).toEqual({ cols: 3, rows: 4 });
  cells.insertRow(1);
  cells.insertCol(1);
  expect(cells.extent()).toEqual({ cols: 4, rows: 5 });
  expect(values(cells)).toBe('A1=A1 C1=B1 A3=A2 D3=C2 A5=A4');
  const before = cells.copy();
  cells.deleteCol(0);
  cells.deleteRow(0);
  expect(cells.extent()).toEqual({ cols: 3, rows: 2 });
  expect(values(before)).toBe('A1=A1 C1=B1 A3=A2 D3=C2 A5=A4');
  expect(values(cells)).toBe('C2=C2');
  expect(cells.size).toBe(1);
  cells.set('A1', { v: 'a' });
  cells.set('A3', { v: 'c' });
  cells.reorderRows(1, [2, 1]);
  expect(values(cells)).toBe('A1=a A2=c C3=C2');
});

test('changes of values are told apart from those of looks', () => {
  const cells = new Cells();
  cells.set('A1', { v: 1 });
  const before = cells.version;
  cells.set('A1', { v: 1, b: 1 });
  expect(cells.version).toBe(before);
  cells.set('B2', { v: 1 });
  cells.set('A1', { v: 2 });
  expect(cells.changedSince(before)).toEqual([1, 1, 0, 0]);
  expect(cells.changedSince(cells.version)).toEqual([]);
  cells.deleteRow(0);
  expect(cells.changedSince(before)).toBeNull();
});
