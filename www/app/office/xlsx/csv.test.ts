/*
 * Reads texts as CSV and compares the cells, then writes sheets and compares the text or the
 * bytes. Two kinds of writing are covered: a new sheet gets a fixed form with semicolons, while a
 * file that was read passes its `csv` and encoding on, so that it keeps its own form. Most cases
 * go through both directions, because a value must survive the way out and back.
 */
import { expect, test } from 'vitest';
import { newSheet, rowOrder } from '../book';
import { decoded, encoded } from '../decode';
import { readCsv, writeCsv } from '.';
import { cellsOf } from './samples/workbook';

const read = async (text: string) => cellsOf((await readCsv(text)).sheets[0]);

test('fields, rows and quotes', async () => {
  // The blank line keeps its place as row 3. The account number has 20 digits, more than a number
  // can hold exactly, so it stays text. A quote inside an unquoted field is an ordinary character,
  // and letters after a closing quote still belong to the field.
  expect(await read('Счёт;Сумма\r\n40702810938000012345;1,5\r\n\r\n"a;""b""\n";3,5" диск;"х"у\r\n')).toEqual({
    A1: 'Счёт',
    B1: 'Сумма',
    A2: '40702810938000012345',
    B2: 1.5,
    A4: 'a;"b"\n',
    B4: '3,5" диск',
    C4: 'ху',
  });
  expect(await read('a,b;c,d\r1,2')).toEqual({ A1: 'a', B1: 'b;c', C1: 'd', A2: 1, B2: 2 });
  expect(await read('a\tb\n1\t2')).toEqual({ A1: 'a', B1: 'b', A2: 1, B2: 2 });
  expect(await read('a\tb\n1,2\t3')).toEqual({ A1: 'a', B1: 'b', A2: 1.2, B2: 3 });
  // The comma in the heading must not become the separator, or 1,5 would fall apart into two
  // fields.
  expect(await read('Прайс, 2026\nЧай;1,5\nМёд;2,5')).toMatchObject({ A2: 'Чай', B3: 2.5 });
  expect(await read('"не закрыта')).toEqual({ A1: 'не закрыта' });
  expect(await read('')).toEqual({});
});

test('a field is a number only if nothing gets lost', async () => {
  const numbers = {
    '0': 0,
    '0.5': 0.5,
    '.5': 0.5,
    '+5': 5,
    '-05': -5,
    ' 42 ': 42,
    '1,5': 1.5,
    '1e3': 1000,
    '123456789012345': 123456789012345,
  };
  // The semicolons after the field make it clear that a comma in it is a decimal one.
  for (const [field, number] of Object.entries(numbers)) expect((await read(`${field};;`)).A1, field).toBe(number);
  // As numbers, these would lose something: 007 its zeros, the one with 16 digits its exactness,
  // 1e999 its value, as it overflows to infinity. 31 February isn't a day.
  for (const field of ['007', '1 234', '1,234.5', '1234567890123456', '1e999', '0x10', 'Infinity', ' ', '2023-02-31']) {
    expect((await read(`${field};;;`)).A1, field).toBe(field);
  }
});

test('values are written for Russian programs and read back', async () => {
  const sheet = newSheet();
  const values = { A1: 'a;b', C1: 'Цена "опт"', B3: 1234.5, C3: 'две\nстроки', A4: 'одна\rдве' };
  for (const [address, v] of Object.entries(values)) sheet.cells.set(address, { v });
  // Only the result of a formula gets into the file: 1234.5 > 1 gives true, which comes back as
  // text.
  sheet.cells.set('A3', { f: 'B3>1' });
  sheet.cells.set('C2', { b: 1 });
  const file = writeCsv(sheet);
  expect(file.type).toBe('text/csv;charset=utf-8');
  const bytes = new Uint8Array(await file.arrayBuffer());
  expect([...bytes.slice(0, 3)]).toEqual([0xef, 0xbb, 0xbf]);
  // The decoder drops the three bytes of the mark, so they don't show up in the text below.
  const text = new TextDecoder().decode(bytes);
  expect(text).toBe('"a;b";;"Цена ""опт"""\r\n;;\r\ntrue;1234.5;"две\nстроки"\r\n"одна\rдве";;');
  expect(await read(text)).toEqual({ ...values, A3: 'true' });
});

test.each([
  [
    'semicolons',
    'Цена;Скидка;\r\n1,50;+5;\r\n 42 ;1e3;\r\n;;\r\n',
    { name: 'utf-8', mark: true },
    'Цена;Скидка;\r\n1,50;2,5;\r\n 42 ;"а;б";\r\n;;\r\n',
  ],
  ['tabs, ragged lines', 'Цена\tСкидка\n1,50\t5\n42\t3\t1', { name: 'windows-1251', mark: false }, 'Цена\tСкидка\n1,50\t2,5\n42\tа;б\t1'],
  ['quotes around texts', '"a","b"\r1.50,5\r"007",3', { name: 'utf-16le', mark: true }, '"a","b"\r1.50,2.5\r"007","а;б"'],
  ['quotes around all', '"a","b"\n"1","5"\n"2","3"\n', { name: 'utf-8', mark: false }, '"a","b"\n"1","2.5"\n"2","а;б"\n'],
] as const)('a file keeps its own form: %s', async (_, text, encoding, changed) => {
  const source = encoded(text, encoding);
  const file = decoded(source);
  const { sheets, csv } = await readCsv(file.text, file.encoding);
  const bytes = async () => new Uint8Array(await writeCsv(sheets[0], sheets, csv).arrayBuffer());
  // Untouched cells are written as they were read, down to `+5`, the spaces around 42 and the
  // missing line break at the end.
  expect(await bytes()).toEqual(source);
  // New values follow the habits of the file: 2.5 gets a comma where the file uses one, and quotes
  // where its numbers have them.
  sheets[0].cells.set('B2', { v: 2.5 });
  sheets[0].cells.set('B3', { v: 'а;б' });
  expect(await bytes()).toEqual(encoded(changed, encoding));
});

test('days of a text file are numbers, and stay as they are written', async () => {
  const { sheets, csv } = await readCsv('День;Штук\n01.02.2026;1\n2026-02-16;2');
  sheets[0].cells.set('B2', { f: 'A3-A2' });
  // Before the move, the formula gives 16 − 1 = 15 days. Afterwards A3 holds 1 February and A2 16
  // February, so it gives −15.
  sheets[0].cells.moveRows(rowOrder(1, [2, 1]));
  expect(await writeCsv(sheets[0], sheets, csv).text()).toBe('День;Штук\n2026-02-16;2\n01.02.2026;-15');
});

test('a sign that the old encoding lacks makes the file UTF-8', () => {
  expect(decoded(encoded('5 ₽', { name: 'windows-1251', mark: false }))).toEqual({ text: '5 ₽', encoding: { name: 'utf-8', mark: true } });
});

test('one cell at the far end makes no file of gigabytes', async () => {
  const sheet = newSheet();
  sheet.cells.set('B1', { v: 1 });
  // The last possible cell has a colour but no value. Separators for the full width would be
  // 16,384 * 1,048,576, about 17 billion; line breaks alone take 2 bytes a row, about 2.1 million.
  sheet.cells.set('XFD1048576', { bg: '#ffffff' });
  expect(writeCsv(sheet).size).toBeLessThan(3_000_000);
  expect((await writeCsv(sheet).text()).slice(0, 6)).toBe(';1\r\n\r\n');
  expect(await writeCsv(newSheet()).arrayBuffer()).toHaveProperty('byteLength', 3);
});
