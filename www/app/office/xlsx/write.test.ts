/*
 * Checks the writing of workbooks by taking them through `writeXlsx` and looking at the result in
 * two ways: as the XML of single parts, and as the book that `readXlsx` makes of it. Some tests
 * begin with a sample file from another program, others with a book built in memory. Cells that
 * carry `fileF` play the part of formulas read from a file, those with only `f` of typed ones.
 * Where a test changes a cell after `settle()`, the results before and after that change are what
 * matters.
 */
import { expect, test } from 'vitest';
import { readZip } from '#common/zip';
import { type Cell, newBook, newSheet } from '../book';
import { makeEngine } from '../formula';
import { readXlsx, writeXlsx } from '.';
import price from './samples/price.xlsx?url';
import { cellsOf, load, partsOf, workbook } from './samples/workbook';

const SHEET = 'xl/worksheets/sheet1.xml';

/** The XML of a sheet with these cells, without what all sheets have. */
async function written(cells: Record<string, Cell>): Promise<{ rows: string; styles: string }> {
  // Only the first sheet of the new book is filled and looked at. Its cells are set in the order
  // of the record, which needn't be the order of rows and columns.
  const book = newBook();
  for (const [address, cell] of Object.entries(cells)) book.sheets[0].cells.set(address, cell);
  const parts = await partsOf(await writeXlsx(book));
  return { rows: /<sheetData>(.*)<\/sheetData>/s.exec(parts[SHEET])![1], styles: parts['xl/styles.xml'] };
}

test("another program's price list comes back whole after a change", async () => {
  const book = await readXlsx(await load(price));
  // Taken before the change to D3, so that the comparison below shows that D3 alone differs.
  const before = book.sheets.map(cellsOf);
  book.sheets[0].cells.set('D3', { v: 10 });
  const file = await writeXlsx(book);
  expect(file.type).toBe('application/vnd.openxmlformats-officedocument.spreadsheetml.sheet');

  const again = await readXlsx(await file.arrayBuffer());
  expect(again.sheets.map(cellsOf)).toEqual([{ ...before[0], D3: 10 }, before[1], before[2]]);
  expect(again.sheets[0].cells.get('E3')?.v).toBe(12505);
  for (const [i, { name, colW, merges, cells }] of again.sheets.entries()) {
    const sheet = book.sheets[i];
    expect([name, colW, merges]).toEqual([sheet.name, sheet.colW, sheet.merges]);
    // Compares bold and background themselves, not the numbers of styles.
    const looks = (list: typeof cells) => list.rows().map((row) => row.cells.map(({ b, bg }) => [b, bg]));
    expect(looks(cells)).toEqual(looks(sheet.cells));
  }
  const parts = await partsOf(file);
  expect(Object.keys(parts).slice(0, 6)).toEqual([
    ...['[Content_Types].xml', '_rels/.rels', 'xl/workbook.xml', 'xl/_rels/workbook.xml.rels', 'xl/styles.xml', SHEET],
  ]);
  // The new 10 in D3, 2 from D4 and the 1 in the formula make 13, so the result was computed again
  // after the change.
  expect(parts[SHEET]).toContain('<f>SUM(D3:D4,1)</f><v>13</v>');
  // The engine has no other sheets, so the result from the file stays.
  expect(parts[SHEET]).toContain('<f>Склад!B2</f><v>7</v>');
});

test('a file whose parts begin with a blank line is read and written', async () => {
  // XML allows its declaration only at the very start of a text, so a line break before it makes a
  // strict parser refuse the part.
  const parts = [...readZip(await load(price))].map(async ([path, part]) => [path, `\n${await part.text()}`] as const);
  const book = await readXlsx(await workbook(Object.fromEntries(await Promise.all(parts))));
  book.sheets[0].cells.set('D3', { v: 10 });
  expect((await partsOf(await writeXlsx(book)))[SHEET]).toContain('<c r="D3"><v>10</v></c>');
});

// Each row has a title, the cell put in A1, and the XML expected right after its address. Typed
// formulas are translated: `сумм(1,5;2)` becomes `SUM(1.5,2)`. A formula with `fileF` keeps its
// spelling and its stored result, so `SUM(1,2)` still has 9 and not 3. If a formula can't be
// saved, a typed one becomes a text with "=", while one from a file leaves just its value.
test.each<[string, Cell, string]>([
  ['a number', { v: 1e-7 }, '><v>1e-7</v></c>'],
  ['a text', { v: ' <a>\u000b & "b"' }, ' t="inlineStr"><is><t xml:space="preserve"> &lt;a&gt; &amp; &quot;b&quot;</t></is></c>'],
  ['a typed formula', { f: 'сумм(1,5;2)' }, '><f>SUM(1.5,2)</f><v>3.5</v></c>'],
  ['a typed function known elsewhere', { f: 'VLOOKUP(1;B1:C9;2)' }, '><f>VLOOKUP(1,B1:C9,2)</f></c>'],
  ['a comparison', { f: '1<2' }, ' t="b"><f>1&lt;2</f><v>1</v></c>'],
  ['a formula that fails', { f: '1/0' }, ' t="e"><f>1/0</f><v>#DIV/0!</v></c>'],
  ['an error', { v: '#Н/Д' }, ' t="e"><v>#N/A</v></c>'],
  ['a circle', { f: 'A1' }, '><f>A1</f></c>'],
  ['no finite number', { f: 'КОРЕНЬ(-1)' }, ' t="e"><f>SQRT(-1)</f><v>#NUM!</v></c>'],
  ['a formula without its end', { f: '1+' }, ' t="inlineStr"><is><t xml:space="preserve">=1+</t></is></c>'],
  ["a file's formula", { f: 'SUM(1, 2)', fileF: 'SUM(1,2)', v: 9 }, '><f>SUM(1,2)</f><v>9</v></c>'],
  ["a file's array formula", { f: 'B1:B2', fileF: 'B1:B2', fileArray: 'A1:A2' }, ' t="str"><f t="array" ref="A1:A2">B1:B2</f><v></v></c>'],
  ['a function known elsewhere', { f: 'RANK(1, 2)', fileF: 'RANK(1,2)', v: 9 }, '><f>RANK(1,2)</f><v>9</v></c>'],
  ['a sheet that has gone', { f: "'Мой лист'!A1", fileF: "'Мой лист'!A1", v: 9 }, '><v>9</v></c>'],
  ['a sheet that is there', { f: 'Лист1!B1', fileF: 'Лист1!B1', v: 9 }, '><f>Лист1!B1</f><v>9</v></c>'],
  ['another file', { f: '[1]Лист1!A1', fileF: '[1]Лист1!A1', v: 'x' }, ' t="inlineStr"><is><t xml:space="preserve">x</t></is></c>'],
])('a cell is written: %s', async (_, cell, xml) => {
  // Compares the whole row, so an additional cell, style or attribute would fail too.
  expect((await written({ A1: cell })).rows).toBe(`<row r="1"><c r="A1"${xml}</row>`);
});

test('what hangs on a change that only other programs can follow is left for them to compute', async () => {
  const book = newBook();
  const { cells } = book.sheets[0];
  const file = { A1: 1, A2: 'VLOOKUP(A1,B1:C9,2,0)', A3: 'SUM(A1:A2)', A4: 'RANK(5,B1:B9)' };
  // A3 gets 9 although 1 + 9 is 10. This shows that a result from the file is kept until something
  // it depends on changes.
  for (const [address, f] of Object.entries(file)) cells.set(address, typeof f === 'number' ? { v: f } : { f, fileF: f, v: 9 });
  cells.settle();
  // Takes what follows the formula in A2, A3 and A4. It is a function because the book is written
  // once before and once after the change.
  const values = async () =>
    [...(await partsOf(await writeXlsx(book)))[SHEET].matchAll(/<c r="A[234]".*?<\/f>(.*?)<\/c>/g)].map(([, value]) => value);
  expect(await values()).toEqual(['<v>9</v>', '<v>9</v>', '<v>9</v>']);
  // A2 refers to A1 but can't be computed here, so its old 9 stays as a mere note. A3 builds on
  // it: 2 + 9 = 11, equally uncertain. A4 doesn't refer to A1 and keeps a real value.
  cells.set('A1', { v: 2 });
  // Other programs would trust a value, but we still show the old result.
  expect(await values()).toEqual(['<!--last result: 9-->', '<!--last result: 11-->', '<v>9</v>']);
  const [again] = (await readXlsx(await (await writeXlsx(book)).arrayBuffer())).sheets;
  const engine = makeEngine(again);
  // Columns and rows count from 0 here, so these are A2 to A4. The notes survive reading: the old
  // results are shown again, and the first two cells are still open.
  expect([1, 2, 3].map((r) => [engine.at(0, r), engine.isOpen(0, r)])).toEqual([
    [9, true],
    [11, true],
    [9, false],
  ]);
});

test('a total with a price that another program did not find stays without a result', async () => {
  const book = newBook();
  const { cells } = book.sheets[0];
  cells.set('A1', { v: 10 });
  cells.set('A2', { f: 'VLOOKUP("Чай",B1:C9,2,0)', fileF: 'VLOOKUP("Чай",B1:C9,2,0)', v: '#N/A' });
  cells.set('A3', { f: 'SUM(A1:A2)', fileF: 'SUM(A1:A2)', v: '#N/A' });
  cells.settle();
  // A2 doesn't depend on A1, so its #N/A still holds and passes into the total. A3 must be saved
  // as an error, not as 25.
  cells.set('A1', { v: 25 });
  const { [SHEET]: sheet } = await partsOf(await writeXlsx(book));
  expect(sheet).toContain('<c r="A3" t="e"><f>SUM(A1:A2)</f><v>#N/A</v></c>');
});

test('cells with the same look share a style, styles with the same colour a fill', async () => {
  const { rows, styles } = await written({
    C2: { bg: '#fff2cc' },
    A1: { b: 1 },
    B1: { v: 1 },
    C1: { b: 1, bg: '#FFF2CC' },
    A2: { b: 1, v: 2 },
  });
  // Styles are numbered in the order in which cells are written, by row and then column: A1 gets
  // 1, C1 gets 2, A2 shares 1, and C2 gets 3. B1 has no look and so no `s`.
  expect(rows).toBe(
    '<row r="1"><c r="A1" s="1"/><c r="B1"><v>1</v></c><c r="C1" s="2"/></row><row r="2"><c r="A2" s="1"><v>2</v></c><c r="C2" s="3"/></row>',
  );
  // The two spellings of the colour add a single fill, number 2, after the two that are there
  // already.
  expect(styles).toContain('<fills count="3">');
  expect(styles.match(/<cellXfs.*<\/cellXfs>/)?.[0].match(/fontId="\d" fillId="\d"/g)).toEqual([
    'fontId="0" fillId="0"',
    'fontId="1" fillId="0"',
    'fontId="1" fillId="2"',
    'fontId="0" fillId="2"',
  ]);
});

test('names, widths and merged cells of sheets', async () => {
  const long = 'Очень длинное название листа с отчётом';
  // In turn: a plain name, the same in capitals, forbidden characters, nothing left after
  // cleaning, a name that is too long, the same again, and an emoji whose two halves lie on both
  // sides of the limit of 31.
  const names = ['Итоги', 'ИТОГИ', 'a[b]:c*d?e/f\\g', "'", long, long, `${'x'.repeat(30)}😀`];
  const sheets = names.map((name) => newSheet(name));
  sheets[0].merges = [{ from: { c: 0, r: 0 }, to: { c: 2, r: 0 } }];
  sheets[0].colW = new Map([
    [3, 12],
    [0, 96],
  ]);
  const file = await writeXlsx({ sheets });
  const again = await readXlsx(await file.arrayBuffer());
  // The second long name is cut to 27 so that " (2)" still fits into 31. The last one loses the
  // whole emoji, since half of it would be an invalid character.
  expect(again.sheets.map(({ name }) => name)).toEqual([
    ...['Итоги', 'ИТОГИ (2)', 'abcdefg', 'Лист4', long.slice(0, 31), `${long.slice(0, 27)} (2)`, 'x'.repeat(30)],
  ]);
  const sheet = (await partsOf(file))[SHEET];
  expect(sheet).toContain('<dimension ref="A1:A1"/>');
  // 96 pixels give (96 - 10) / 7.2 = 11.94. 12 pixels would give 0.28, so the minimum of 2
  // applies. The columns come out sorted, although the map has them in another order.
  expect(sheet).toContain(
    '<cols><col min="1" max="1" width="11.94" customWidth="1"/><col min="4" max="4" width="2.00" customWidth="1"/></cols>',
  );
  expect(sheet).toContain('<sheetData></sheetData><mergeCells count="1"><mergeCell ref="A1:C1"/></mergeCells>');
});
