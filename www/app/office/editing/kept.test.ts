/*
 * Tests that changes to a workbook reach every part of the saved file that depends on them. A
 * sample workbook is opened, changed through `Changes`, written again and compared as raw XML,
 * part by part. One test looks at calculated values instead of the file. Rows and columns in calls
 * count from 0, while addresses in the XML count rows from 1, so row 3 in a call is row 4 in the
 * file.
 */
import { expect, test } from 'vitest';
import { type Book, parseAddr } from '../book';
import { Engines } from '../formula';
import { readArea, readXlsx, writeXlsx } from '../xlsx';
import { offer, PARTS } from '../xlsx/samples/offer';
import { partsOf } from '../xlsx/samples/workbook';
import { Changes } from './changes';
import { withText } from './typed';

type Parts = Record<string, string>;

const SHEET = 'xl/worksheets/sheet1.xml';

/** Opens the offer, changes it, and returns the parts of the saved file. */
async function after(change: (changes: Changes, type: (address: string, text: string) => void, book: Book) => void): Promise<Parts> {
  const book = await readXlsx(await offer());
  const [sheet] = book.sheets;
  const changes = new Changes(book.sheets);
  // `put` and the other changes work on the sheet of the current step, so a step must have begun.
  // A test that needs another sheet begins a new step, which replaces this one.
  changes.begin(sheet, { c: 0, r: 0 });
  const type = (address: string, text: string) => {
    const { c, r } = parseAddr(address)!;
    // The text goes to the cell that has this address now, after any rows or columns inserted
    // before.
    changes.put(c, r, withText(sheet.cells.at(c, r), text, sheet.cells));
  };
  change(changes, type, book);
  changes.end();
  return partsOf(await writeXlsx(book));
}

const cells = (text: string) => readArea(text)!;

/**
 * Gives "" for a missing row, so that the test fails at its comparison and not here.
 */
const rowOf = (parts: Parts, r: number): string => new RegExp(`<row r="${r}".*?</row>`).exec(parts[SHEET])?.[0] ?? '';

test('with one price changed, all else goes back as it came', async () => {
  const parts = await after((_, type) => type('B4', '15'));
  // Parts that may differ from the original. The two sheets and the calculation chain are checked
  // on their own below, and all other parts must be equal.
  const changed = [
    '[Content_Types].xml',
    'xl/workbook.xml',
    'xl/_rels/workbook.xml.rels',
    SHEET,
    'xl/calcChain.xml',
    'xl/worksheets/sheet2.xml',
  ];
  // The XML declaration is left out of the comparison.
  const bare = (text: string) => text.replace(/^<\?xml.*\?>\n/, '');
  const rates = 'xl/worksheets/sheet2.xml';
  // This sheet refers to the total in the first one, so its stored result has to follow from 240
  // to 260.
  expect(bare(parts[rates])).toBe(PARTS[rates].replace('<v>240</v>', '<v>260</v>'));
  for (const [path, before] of Object.entries(PARTS)) if (!changed.includes(path)) expect(bare(parts[path]), path).toBe(before);
  // The new price runs through the row: B4 is 15, C4 is 15 * 2 = 30, D4 is 30 * 2 = 60 as F1 holds
  // 2, and the total is 240 - 40 + 60 = 260. The "$1" in a replacement stays literal, because a
  // plain string pattern has no groups.
  const expected = PARTS[SHEET]
    .replace('<v>10</v>', '<v>15</v>')
    .replace('<f>B4*2</f><v>20</v>', '<f>B4*2</f><v>30</v>')
    .replace('<f>C4*$F$1</f><v>40</v>', '<f>C4*$F$1</f><v>60</v>')
    .replace('<f>SUM(D3:D5)</f><v>240</v>', '<f>SUM(D3:D5)</f><v>260</v>')
    // Empty elements have two equivalent forms.
    .replace('<row r="6" hidden="1"/>', '<row r="6" hidden="1"></row>')
    .replace('<c r="B1" s="1"/>', '<c r="B1" s="1"></c>');
  expect(bare(parts[SHEET])).toBe(expected);
  expect(parts['xl/calcChain.xml']).toBeUndefined();
});

// Each case has a name, a change, and for some parts the pieces that must occur in them; the rest
// of a part isn't checked. `insertRow(3)` adds a new row 4, so D3:D5 grows to D3:D6.
// `deleteRow(3)` takes away row 4 with its 40, which leaves a total of 200. `reorderRows(2, [3, 4,
// 2])` puts the former rows 4, 5 and 3 into rows 3, 4 and 5.
test.each<[string, Parameters<typeof after>[0], Record<string, string[]>]>([
  [
    'a row comes',
    (changes) => changes.insertRow(3),
    {
      [SHEET]: [
        ...['<f>SUM(D3:D6)</f><v>240</v>', 'VLOOKUP(A3,Ставки!A3:B4,2,0)</f><v>7</v>', '<row r="7" hidden="1">', 'ref="A8:C8"'],
        ...['sqref="C3:C6"', 'sqref="B5 B6"', '<formula>C3&gt;$F$1</formula>', '<row r="5" ht="18"', 'ySplit="2"'],
      ],
      'xl/workbook.xml': ['>Смета!$C$3:$C$6<', '>Ставки!$A$1:$B$9<'],
      'xl/worksheets/sheet2.xml': ['<f>Смета!D8</f><v>240</v>'],
      'xl/comments1.xml': ['ref="A5"'],
      'xl/drawings/notes1.vml': ['<x:Row>4<', '1, 5, 4, 5, 3, 5, 7, 5'],
      'xl/drawings/drawing1.xml': ['<row>9</row>', '<row>21</row>'],
      'xl/charts/chart1.xml': ['Смета!$D$3:$D$6'],
    },
  ],
  [
    'a row goes',
    (changes) => changes.deleteRow(3),
    {
      [SHEET]: ['<f>SUM(D3:D4)</f><v>200</v>', '<f>B4*2</f><v>40</v>', 'sqref="B4"', '<row r="5" hidden="1">'],
      'xl/comments1.xml': ['<commentList/>'],
      'xl/drawings/notes1.vml': ['<xml><br></xml>'],
      'xl/sharedStrings.xml': ['<si><t></t></si><si><r><t>Мёд'],
    },
  ],
  [
    'a column comes',
    (changes) => changes.insertCol(1),
    {
      [SHEET]: [
        ...['<col min="3" max="3" width="12" hidden="1"/><col min="4" max="5" width="12"/>', 'ref="A1:E1"'],
        ...['<f>D3*$G$1</f><v>120</v>', '<formula>D3&gt;$G$1</formula>'],
      ],
      'xl/charts/chart1.xml': ['Смета!$E$3:$E$5'],
    },
  ],
  [
    'rows are sorted',
    (changes) => changes.reorderRows(2, [3, 4, 2]),
    {
      [SHEET]: [
        '<c r="A3" s="1" t="s"><v>6</v></c><c r="B3" s="2"><v>10</v></c><c r="C3" s="2"><f>B3*2</f><v>20</v></c><c r="D3" s="2"><f>C3*$F$1</f><v>40</v></c>',
        ...['<f>SUM(D3:D5)</f>', 'sqref="C3:C5"', 'sqref="B3 B4"'],
      ],
      'xl/comments1.xml': ['ref="A3"'],
    },
  ],
  [
    'cells are cut and pasted',
    (changes, _, { sheets }) => {
      // Row 4 goes to row 9, and its formulas with it. The sum keeps its range D3:D5, which has
      // lost 40 and gives 200.
      changes.moveCells(sheets[0], cells('A4:D4'), { c: 0, r: 8 });
      // A3 goes to H1, and the lookup that reads it must follow.
      changes.moveCells(sheets[0], cells('A3:A3'), { c: 7, r: 0 });
      // The target is the place of the cells themselves, so nothing may change.
      changes.moveCells(sheets[0], cells('A7:C7'), { c: 0, r: 6 });
    },
    {
      [SHEET]: [
        ...['<c r="B9" s="2"><v>10</v></c>', '<f>B9*2</f><v>20</v>', '<f>C9*$F$1</f><v>40</v>', '<f>SUM(D3:D5)</f><v>200</v>'],
        ...['<c r="H1" s="1" t="s"><v>5</v></c>', '<f>VLOOKUP(H1,Ставки!A3:B4,2,0)</f><v>7</v>', 'sqref="B9 B5"', 'sqref="C3:C5"'],
      ],
      'xl/comments1.xml': ['ref="A9"'],
      'xl/workbook.xml': ['>Смета!$C$3:$C$5<'],
    },
  ],
  [
    'cells go to another sheet and back, and rows come there meanwhile',
    (changes, _, { sheets: [offer, rates] }) => {
      // `moveCells` pastes into the sheet of the current step, so each change of target needs a
      // step of its own.
      changes.end();
      changes.begin(rates, { c: 0, r: 0 });
      // One column to the right and one row down: D3:D5 becomes E4:E6 there, and the inserted row
      // then makes it E5:E7.
      changes.moveCells(offer, cells('C1:F5'), { c: 3, r: 1 });
      changes.insertRow(0);
      // After the inserted row, B5 is the only price in the table. The table stays where it is, so
      // the sum of its column becomes 0.
      changes.moveCells(rates, cells('B5:B5'), { c: 8, r: 8 });
      changes.end();
      changes.begin(offer, { c: 0, r: 0 });
      // This is the former F1, which went to G2 and then G3. It returns to its first place, and
      // formulas on the other sheet must now name this sheet again.
      changes.moveCells(rates, cells('G3:G3'), { c: 5, r: 0 });
    },
    {
      [SHEET]: ['<f>SUM(Ставки!E5:E7)</f><v>240</v>', '<c r="F1"><v>2</v></c>', '<formula>Ставки!D5&gt;$F$1</formula>'],
      'xl/worksheets/sheet2.xml': ['<f>Смета!B3*2</f><v>60</v>', '<f>D5*Смета!$F$1</f><v>120</v>', '<f>SUM(Чаи[Цена])</f><v>0</v>'],
      'xl/workbook.xml': ['>Ставки!$D$5:$D$7<'],
      'xl/charts/chart1.xml': ['Ставки!$E$5:$E$7'],
    },
  ],
  [
    'a sheet is renamed',
    (changes, _, { sheets }) => changes.rename(sheets[0], 'Мой расчёт'),
    {
      'xl/workbook.xml': ['<sheet name="Мой расчёт"', ">'Мой расчёт'!$C$3:$C$5<"],
      'xl/worksheets/sheet2.xml': ["<f>'Мой расчёт'!D7</f><v>240</v>"],
      'xl/charts/chart1.xml': ["'Мой расчёт'!$D$3:$D$5"],
    },
  ],
])('what refers to cells follows them: %s', async (_, change, expected) => {
  const parts = await after(change);
  for (const [path, pieces] of Object.entries(expected)) for (const piece of pieces) expect(parts[path], path).toContain(piece);
});

test('a table lists its columns as its first row has them', async () => {
  const TABLE = 'xl/tables/table1.xml';
  const RATES = 'xl/worksheets/sheet2.xml';
  // Begins a step on the second sheet, where the table is, in place of the empty one from `after`.
  const change = (act: (changes: Changes, put: (c: number, r: number, v: string) => void) => void) =>
    after((changes, _, { sheets }) => {
      changes.begin(sheets[1], { c: 0, r: 0 });
      act(changes, (c, r, v) => changes.put(c, r, { v }));
    });
  const wider = await change((changes, put) => {
    // The new column comes between the two of the table. The former second one is now C, so the
    // next line renames its head in C3.
    changes.insertCol(1);
    put(2, 2, 'Опт');
  });
  // The renamed column keeps its id 2. The new one gets the next free id and a made-up name, which
  // must also stand in its head cell, as checked below.
  expect(wider[TABLE]).toContain('<tableColumn id="1" name="Товар"/><tableColumn id="3" name="Столбец2"/><tableColumn id="2" name="Опт"/>');
  expect(wider[TABLE]).toContain('ref="A3:C4"');
  expect(wider[RATES]).toContain('<t xml:space="preserve">Столбец2</t>');
  expect(wider[RATES]).toContain('<f>SUM(Чаи[Опт])</f>');
  // Its second column is another one, so the result from the file is outdated.
  expect(wider[SHEET]).toContain('<f>VLOOKUP(A3,Ставки!A3:C4,2,0)</f><!--last result: 7-->');
  const narrower = await change((changes) => changes.deleteCol(1));
  expect(narrower[TABLE]).toContain('<tableColumns count="1"><tableColumn id="1" name="Товар"/></tableColumns>');
  expect(narrower[RATES]).toContain('<f>SUM(#REF!)</f>');
  // Row 3 is the head of the table. Without it the table goes, both its part and the mention in
  // the sheet.
  const gone = await change((changes) => changes.deleteRow(2));
  expect([gone[TABLE], gone[RATES].includes('tablePart')]).toEqual([undefined, false]);
});

test('formulas reckon with names and tables of the file, wherever they have moved', async () => {
  const values: unknown[] = [];
  await after((changes, type, { sheets, names }) => {
    // Moves the first sheet down by one row, so the price from B4 is in B5 on the next line, and
    // the named range has moved too.
    changes.insertRow(0);
    type('B5', '15');
    for (const [c, f] of ['SUM(Цены)', 'Чаи[[#This Row],[Цена]]*2', 'SUM(Чаи[Цена])+1'].entries()) {
      // Row 4 of the second sheet is the data row of the table, which gives `[#This Row]` a
      // meaning. The sheet is passed because the step belongs to the first one.
      changes.put(c + 4, 3, { f }, sheets[1]);
      values.push(new Engines(sheets, names).of(sheets[1]).at(c + 4, 3));
    }
  });
  // The named cells held 120, half the total of 240, and the new price adds 10. The table's only
  // price is 5, which gives 5 * 2 and 5 + 1.
  expect(values).toEqual([130, 10, 6]);
});

test('a deleted sheet leaves nothing of itself in the file', async () => {
  // Takes the sheet out of the book directly, so the step stays empty and only the writing is
  // tested.
  const parts = await after((_, _type, { sheets }) => sheets.splice(0, 1));
  expect(Object.keys(parts).filter((path) => /sheet1|chart|drawing|comments/.test(path))).toEqual([]);
  expect(parts['xl/sharedStrings.xml'].match(/[А-Яа-яё]+/g)).toEqual(['Товар', 'Цена', 'Чай']);
  // The id is the position of the sheet, which is the first one now.
  expect(parts['xl/workbook.xml']).toContain('<definedName name="_xlnm.Print_Area" localSheetId="0">Ставки!$A$1:$B$9<');
  // The formula here pointed to the deleted sheet, so only its last result stays.
  expect(parts['xl/worksheets/sheet2.xml']).toContain('<c r="A1"><v>240</v></c>');
});

test('a changed look keeps the rest of it, and new days and percents have their formats', async () => {
  const parts = await after((changes, type, { sheets }) => {
    // Only bold is added to the existing cell. The new style must therefore keep the number format
    // and border of the old one and differ in its font.
    changes.put(1, 3, { ...sheets[0].cells.at(1, 3), b: 1 });
    type('H1', '01.02.2026');
    type('H2', '15%');
    type('H3', '=H1+30');
  });
  expect(rowOf(parts, 4)).toContain('<c r="B4" s="5"><v>10</v></c>');
  const styles = parts['xl/styles.xml'];
  expect(styles).toContain('<xf numFmtId="4" borderId="1" fontId="1" fillId="0" applyFont="1"/>');
  // 46054 is the serial number of 1 February 2026. H3 adds 30 days and shares the style of H1, so
  // a formula with a date shows a date.
  expect(rowOf(parts, 1)).toContain('<c r="H1" s="3"><v>46054</v></c>');
  expect(rowOf(parts, 3)).toContain('<c r="H3" s="3"><f>H1+30</f><v>46084</v></c>');
  // Ids of custom formats start at 164, as lower ones are reserved for built-in formats.
  expect(styles).toContain('<numFmt numFmtId="164" formatCode="dd.mm.yyyy"/><numFmt numFmtId="165" formatCode="0%"/>');
});
