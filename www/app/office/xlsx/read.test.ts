/*
 * Feeds workbooks to `readXlsx` and compares the sheets, cells, formats and drawings that come out
 * with expected values. Apart from one stored price list, the inputs are built in place:
 * `workbook` gets a map from part paths to XML text, so a case spells out just the parts it is
 * about. Two tests also pass the book through `writeXlsx` and read it again, to see what survives
 * saving. The last table covers input that must be refused, and checks the words the user gets.
 * Each test builds or loads its own file, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { disp } from '../book';
import { makeEngine } from '../formula';
import { readXlsx, writeXlsx } from '.';
import price from './samples/price.xlsx?url';
import { cellsOf, load, partsOf, workbook } from './samples/workbook';

test('a price list made by another program', async () => {
  const { sheets } = await readXlsx(await load(price));
  expect(sheets.map(({ name }) => name)).toEqual(['Прайс', 'Склад', 'Пусто']);
  const [list, store, empty] = sheets;
  expect(list.merges).toEqual([{ from: { c: 0, r: 0 }, to: { c: 4, r: 0 } }]);
  expect([...list.colW].slice(0, 2)).toEqual([
    [0, 231],
    [1, 102],
  ]);
  expect(list.cells.get('A1')).toMatchObject({ v: 'Прайс-лист «Ромашка & Ко»', b: 1 });
  expect(list.cells.get('E2')).toMatchObject({ v: 'Сумма', b: 1, bg: '#FFE699' });
  // `toMatchObject` ignores cells that aren't listed. Dates arrive as day numbers with the time as
  // a fraction: .3958333333 of a day is 9:30. In D5 the comma between two digits gets a space
  // after it, while the commas in E5, which have a digit on one side at most, stay as they are.
  expect(cellsOf(list)).toMatchObject({
    A3: 'Чай зелёный',
    B3: 46096,
    C3: 1250.5,
    E3: '=C3*D3',
    A4: 'Кофе "Арабика"\n250 г',
    B4: 46113.3958333333,
    C4: -640,
    D5: '=SUM(D3:D4, 1)',
    E5: '=IF(D5>0,ROUND(SUM(E3:E4),1),0)',
    B6: '=Склад!B2',
  });
  // Twenty digits are more than a JavaScript number can hold exactly, so the account number has to
  // stay a string.
  expect(store.cells.get('A2')?.v).toBe('40702810938000012345');
  expect(empty.cells.size).toBe(0);
});

test('values and looks by the format of their cells', async () => {
  const formats = ['dd.mm.yyyy', '0.00;[Red]-0.00', '0" days"', '[$-419]d mmmm'];
  // A cell's `s` is a position in `cellXfs`: 0 to 6 carry the number formats in the order of the
  // list, 7 is bold on yellow, 8 has bold switched off on white, and 9 has a theme colour. The
  // bold date style in `cellStyleXfs` is there to be ignored; counting it would shift each
  // position by one.
  const styles = `<styleSheet>
    <numFmts>${formats.map((code, i) => `<numFmt numFmtId="${200 + i}" formatCode="${code.replaceAll('"', '&quot;')}"/>`).join('')}</numFmts>
    <fonts><font/><font><b/></font><font><b val="0"/></font></fonts>
    <fills><fill/><fill><patternFill><fgColor rgb="FFFFFF00"/></patternFill></fill><fill><patternFill><fgColor rgb="FFffffff"/></patternFill></fill>
      <fill><patternFill><fgColor theme="4"/></patternFill></fill></fills>
    <cellStyleXfs><xf numFmtId="14" fontId="1"/></cellStyleXfs>
    <cellXfs>${['0', '14', '10', '200', '201', '202', '203'].map((id) => `<xf numFmtId="${id}"/>`).join('')}
      <xf fontId="1" fillId="1"/><xf fontId="2" fillId="2"/><xf fillId="3"/></cellXfs></styleSheet>`;
  // These rows, and most of the cells, have no address, so their place must follow from their
  // order. After the explicit row 10 and "c10" in lower case, the next cell has to become D10.
  const row = (cells: string) => `<row>${cells}</row>`;
  const number = (style: number, value: number | string) => `<c s="${style}"><v>${value}</v></c>`;
  const file = await workbook({
    'xl/styles.xml': styles,
    'xl/sharedStrings.xml': '<sst><si><t>один</t></si><si><r><t>два </t></r><r><t xml:space="preserve">слова </t></r></si></sst>',
    'xl/worksheets/sheet1.xml': `<worksheet><cols><col min="1" max="16384" width="10"/></cols><sheetData>
      ${row([0, 1, 2, 3, 4, 5, 6].map((style) => number(style, 45000.25)).join(''))}
      ${row(number(1, 45000) + number(1, 1e12) + number(0, 'мусор') + number(7, 1) + number(8, 2) + number(9, 3))}
      ${row('<c t="s"><v>1</v></c><c t="s" s="7"><v>99</v></c><c t="b"><v>1</v></c><c t="e"><v>#N/A</v></c><c t="str"><v>12</v></c>')}
      <row r="10"><c r="c10" t="inlineStr"><is><t>a &lt; b&#10;&#x416;</t></is></c><c t="inlineStr"><is><t><![CDATA[<c>]]></t></is></c></row>
      </sheetData></worksheet>`,
  });
  const [sheet] = (await readXlsx(file)).sheets;
  // Odd values must not stop the reading. A date style on 1e12 leaves the number alone, text in a
  // numeric cell stays text, and the missing shared string 99 gives a cell without a value. The
  // runs of string 1 are joined with their spaces kept.
  expect(cellsOf(sheet)).toEqual({
    A1: 45000.25,
    B1: 45000.25,
    C1: 45000.25,
    D1: 45000.25,
    E1: 45000.25,
    F1: 45000.25,
    G1: 45000.25,
    A2: 45000,
    B2: 1e12,
    C2: 'мусор',
    D2: 1,
    E2: 2,
    F2: 3,
    A3: 'два слова ',
    B3: undefined,
    C3: 'TRUE',
    D3: '#N/A',
    E3: '12',
    C10: 'a < b\nЖ',
    D10: '<c>',
  });
  // `disp` may separate with no-break spaces, which are replaced so that the expected strings can
  // be typed plainly. The value is 45000.25 in all seven cells, so the differences come from the
  // formats alone.
  const shown = sheet.cells.rows()[0].cells.map(({ v, format }) => disp(v!, format).replaceAll('\u00a0', ' '));
  expect(shown).toEqual(['45 000,25', '15.03.2023', '4 500 025,00%', '15.03.2023', '45 000,25', '45 000,25', '15 марта']);
  expect(sheet.cells.get('D2')).toMatchObject({ b: 1, bg: '#FFFF00' });
  // An explicit `val="0"` means not bold, and neither a white fill nor a theme colour gives a
  // background.
  for (const address of ['E2', 'F2']) expect([sheet.cells.get(address)?.b, sheet.cells.get(address)?.bg]).toEqual([undefined, undefined]);
  // The file sets a width for 16384 columns, but only 200 are kept, with 199 as the last index.
  expect(sheet.colW.size).toBe(200);
  expect(sheet.colW.get(199)).toBe(82);
});

test('cells that share a formula have it each with its own references', async () => {
  const file = await workbook({
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData>
      <row r="2"><c r="C2"><f t="shared" ref="C2:D4" si="0">A2*$B$1+LOG10(A$1)+SUM(A:A,1,2)&amp;"A2"&amp;'A2'!B2</f><v>1</v></c></row>
      <row r="4"><c r="D4"><f t="shared" si="0"/><v>2</v></c><c r="E4"><f t="array" ref="E4:E5">A4:A5*2</f><v>3</v></c></row>
      </sheetData></worksheet>`,
  });
  const [{ cells }] = (await readXlsx(file)).sheets;
  // D4 is one column right of and two rows below C2, where the shared formula is written. So A2
  // becomes B4, A$1 becomes B$1 and A:A becomes B:B, while $B$1 stays. The text "A2", the sheet
  // name 'A2' and the function LOG10 look like references but must not move. `fileF` keeps the
  // file's spelling, and `f` differs by the space between digits.
  expect(cells.get('D4')).toMatchObject({
    v: 2,
    fileF: `B4*$B$1+LOG10(B$1)+SUM(B:B,1,2)&"A2"&'A2'!C4`,
    f: `B4*$B$1+LOG10(B$1)+SUM(B:B,1, 2)&"A2"&'A2'!C4`,
  });
  expect(cells.get('E4')).toMatchObject({ f: 'A4:A5*2', fileArray: 'E4:E5' });
});

test('formulas that the program behind the file has never computed don’t show its zeros', async () => {
  const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  // `fullCalcOnLoad` without `calcCompleted` makes `readXlsx` treat the stored results as not
  // computed.
  const file = await workbook({
    'xl/workbook.xml': `<workbook xmlns:r="${RELATIONS}"><sheets><sheet name="Отчёт" r:id="rId1"/></sheets><calcPr fullCalcOnLoad="1"/></workbook>`,
    'xl/worksheets/sheet1.xml':
      '<worksheet><row><c><v>5</v></c><c><f>A1*2</f><v>0</v></c><c><f>B1+1</f><v>0</v></c><c><f>UNKNOWN(A1)</f><v>0</v></c></row></worksheet>',
  });
  const book = await readXlsx(file);
  const [sheet] = book.sheets;
  // B1 and C1 are computed afresh from A1: 5*2 = 10, then 10+1 = 11, instead of the stored zeros.
  expect([1, 2, 3].map((c) => makeEngine(sheet).at(c, 0))).toEqual([10, 11, 0]);
  // Our own zeros are results.
  const zero = { f: 'UNKNOWN(A1)', fileF: 'UNKNOWN(A1)', v: 0 };
  sheet.cells.set('E1', zero);
  const [again] = (await readXlsx(await (await writeXlsx(book)).arrayBuffer())).sheets;
  // D1 came from the file with an uncomputed zero and must still be marked `old` after saving. E1
  // holds the same formula and value without the mark, and must not gain one.
  expect([again.cells.get('D1')?.old, again.cells.get('E1')?.old]).toEqual([1, undefined]);
});

test('sheets are found in any namespace and wherever their relation leads', async () => {
  const file = await workbook({
    'xl/workbook.xml': `<x:workbook xmlns:x="http://purl.oclc.org/ooxml/spreadsheetml/main" xmlns:o="http://purl.oclc.org/ooxml/officeDocument/relationships">
      <x:sheets><x:sheet name="Первый" o:id="a"/><x:sheet name="" o:id="b"/></x:sheets></x:workbook>`,
    'xl/_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="a" Target="/data/one.xml"/><Relationship Id="b" Target="gone.xml"/></Relationships>',
    'data/one.xml': `<x:worksheet xmlns:x="y"><x:sheetData><x:row r='1'><x:c r='A1'><x:v>5</x:v></x:c></x:row></x:sheetData></x:worksheet>`,
  });
  const { sheets } = await readXlsx(file);
  // The target "/data/one.xml" counts from the root of the package, and "gone.xml" from `xl/`. A
  // sheet whose part is missing stays in the book without cells, and an empty name is replaced by
  // one made from its position, here 2.
  expect(sheets.map(({ name, cells }) => [name, cells.get('A1')?.v])).toEqual([
    ['Первый', 5],
    ['Лист2', undefined],
  ]);
});

test('hidden sheets stay hidden, and days are counted from 1904 where a file does so', async () => {
  const book = await readXlsx(
    await workbook({
      'xl/workbook.xml': `<workbook xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><workbookPr date1904="1"/><sheets>
        <sheet name="Курсы" state="hidden" r:id="no"/><sheet name="Смета" r:id="rId1"/><sheet name="Ключи" state="veryHidden" r:id="no"/></sheets></workbook>`,
      'xl/styles.xml': '<styleSheet><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="20"/></cellXfs></styleSheet>',
      'xl/worksheets/sheet1.xml': '<worksheet><row><c s="1"><v>43538</v></c><c><v>43538</v></c><c s="2"><v>0.5</v></c></row></worksheet>',
    }),
  );
  // Only the cell with a date format is moved: 43538 + 1462 = 45000. The plain number keeps its
  // value, and so does 0.5, which is a time without a day.
  expect(cellsOf(book.sheets[1])).toEqual({ A1: 45000, B1: 43538, C1: 0.5 });
  const file = await writeXlsx(book);
  const states = (await readXlsx(await file.arrayBuffer())).sheets.map(({ hidden }) => hidden);
  expect(states).toEqual(['hidden', undefined, 'veryHidden']);
  // Other programs call a file damaged that opens with a hidden sheet.
  expect((await partsOf(file))['xl/workbook.xml']).toContain('<workbookView activeTab="1"/>');
});

test('what lies over the cells is known by its kind and place, whatever tells them', async () => {
  const relation = (type: string, target: string) =>
    `<Relationships><Relationship Id="a" Type="x/${type}" Target="${target}"/></Relationships>`;
  const corner = (name: string, c: number, x: number, r: number, y: number) =>
    `<${name}><col>${c}</col><colOff>${x}</colOff><row>${r}</row><rowOff>${y}</rowOff></${name}>`;
  const pixel = 9525;
  // Column A is 100 pixels wide here, other columns count as 64 and rows as 20. The picture is 132
  // by 50 pixels: 132 - 100 leaves 32 of 64, half of column B, and 50 / 20 is two and a half rows.
  // The chart's lower offset of 90 pixels exceeds a row and is cut to 1. The width of 1e99 must be
  // capped, since taking 64 away from such a number doesn't change it and the walk over the
  // columns would never end.
  const file = await workbook({
    'xl/worksheets/sheet1.xml': '<worksheet><cols><col min="1" max="1" width="12.5"/></cols></worksheet>',
    'xl/worksheets/_rels/sheet1.xml.rels': relation('drawing', '../drawings/drawing1.xml'),
    'xl/drawings/drawing1.xml': `<wsDr>
      <twoCellAnchor>${corner('from', 0, 50 * pixel, 1, 10 * pixel)}${corner('to', 2, 0, 9, 90 * pixel)}
        <graphicFrame><graphic><graphicData uri="http://x/drawingml/2006/chart"/></graphic></graphicFrame></twoCellAnchor>
      <oneCellAnchor>${corner('from', 0, 0, 0, 0)}<ext cx="${132 * pixel}" cy="${50 * pixel}"/><pic/></oneCellAnchor>
      <absoluteAnchor><pos x="${100 * pixel}" y="0"/><ext cx="1e99" cy="-5"/><sp><txBody><t>Без НДС</t></txBody></sp></absoluteAnchor></wsDr>`,
  });
  const [{ part }] = (await readXlsx(file)).sheets;
  expect(part!.drawn).toMatchObject([
    { what: 'Диаграмма', from: { c: 0, r: 1, x: 0.5, y: 0.5 }, to: { c: 2, r: 9, x: 0, y: 1 } },
    { what: 'Картинка', from: { c: 0, r: 0, x: 0, y: 0 }, to: { c: 1, r: 2, x: 0.5, y: 0.5 } },
    { what: 'Надпись', words: 'Без НДС', from: { c: 0, x: 1 } },
  ]);
});

const sheet = (xml: string) => workbook({ 'xl/worksheets/sheet1.xml': xml });
/**
 * One `&b;` stands for 99 times 99 letters, that is 9,801 characters. More levels would multiply
 * this further, so such a file has to be refused.
 */
const ENTITIES = `<!DOCTYPE x [<!ENTITY a "${'a'.repeat(99)}"><!ENTITY b "${'&a;'.repeat(99)}">]>`;

async function unpackable(): Promise<Uint8Array<ArrayBuffer>> {
  // The container stays readable, so the failure comes only when the part is unpacked. Bytes 54 to
  // 63 are overwritten, which hits the data only while this part is the first in the archive. A
  // first byte of 0xff announces a block type that Deflate reserves, so unpacking can't succeed.
  const file = await sheet(`<worksheet>${'<c/>'.repeat(99)}</worksheet>`);
  // The first compressed bytes, after the header and the name.
  return file.fill(0xff, 30 + 'xl/worksheets/sheet1.xml'.length, 64);
}

// Each row has a title, the file or a promise of it, and the expected message. A broken
// `xl/workbook.xml` is reported as not being an Excel table, while damage in a sheet or in the
// styles counts as a damaged file.
test.each([
  ['no container', new TextEncoder().encode('PK, но не архив'), 'Файл повреждён или это не документ Office'],
  ['another document', workbook({ 'xl/workbook.xml': '<document/>' }), 'Это не таблица Excel (.xlsx)'],
  ['a workbook cut short', workbook({ 'xl/workbook.xml': '<workbook><sheets>' }), 'Это не таблица Excel (.xlsx)'],
  ['a sheet cut short', sheet('<worksheet><sheetData><row><c><v>1</v>'), 'Файл повреждён'],
  ['crossed elements', sheet('<worksheet><row><c></row></c></worksheet>'), 'Файл повреждён'],
  ['no XML at all', sheet('< = "\u0001'), 'Файл повреждён'],
  ['a part that cannot be unpacked', unpackable(), 'Файл повреждён'],
  ['a cell beyond the last row', sheet('<worksheet><c r="A99999999"><v>1</v></c></worksheet>'), 'Файл повреждён'],
  ['entities that grow, in a sheet', sheet(`${ENTITIES}<worksheet>&b;</worksheet>`), 'Файл повреждён'],
  ['entities that grow, in the styles', workbook({ 'xl/styles.xml': `${ENTITIES}<styleSheet>&b;</styleSheet>` }), 'Файл повреждён'],
])('fails with words for the user: %s', async (_, file, message) => {
  // `toThrow` with a string looks for it anywhere in the message, so the beginning is enough in
  // the table.
  await expect(readXlsx(await file)).rejects.toThrow(message);
});
