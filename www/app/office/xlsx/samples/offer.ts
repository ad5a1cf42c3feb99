/*
 * Builds a sample workbook of two sheets from XML written by hand, with formulas, a table, a note,
 * a chart and merged cells. The parts are tied together by relation ids, positions of texts and
 * styles, and cell addresses, so a change in one part often needs a matching change in another.
 * Results of formulas are written out beside them and don't follow when an input changes. At the
 * end, each part except the VML drawing gets the XML declaration in front, and the helper for
 * workbooks packs them all into a file.
 */
import { DECLARATION } from '../package';
import { workbook } from './workbook';

/**
 * The default namespace of the parts that hold the workbook, its texts, styles, sheets, table and
 * notes. The drawing, the chart and the calculation chain are written without one.
 */
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
/**
 * Serves twice: as the namespace of the r prefix in the workbook and its sheets, and as the
 * beginning of each relation's type, to which the list below adds a slash and a word such as
 * worksheet or table.
 */
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';

/**
 * Writes the relations of one part. Ids need to be unique only within one list: rId1 is a drawing
 * for the first sheet and a table for the second. Targets start from the folder of the part that
 * owns the list, so ../comments1.xml in the list of the first sheet means xl/comments1.xml. The
 * values are inserted as they are, without escaping, so they must not contain quotes or
 * ampersands.
 */
const relations = (...list: [id: string, type: string, target: string][]): string =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${list
    .map(([id, type, target]) => `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${target}"/>`)
    .join('')}</Relationships>`;

/**
 * Cells of type s refer to these texts by position, counted from 0: A1 holds 0, the goods in rows
 * 3 to 5 hold 5 to 7, and A7 holds 8. A new text therefore belongs at the end. Texts 1 and 3 are
 * also the headings of the table on the second sheet, and must stay equal to the column names in
 * the table's own part.
 */
const texts = ['Предложение', 'Товар', 'Закупка', 'Цена', 'Сумма', 'Чай', 'Кофе', 'Мёд', 'Итого'];
/**
 * Writes one row of goods, where name is a position in the texts and buy is the price in the
 * hidden column B. For row(3, 5, 30), B3 is 30, C3 is 30 * 2 = 60 and D3 is 60 * 2 = 120. The
 * stored result of D takes F1 to be 2, so a change there must be made here as well. The three rows
 * give 120 + 40 + 80 = 240, the total stored in D7 and again in A1 of the second sheet.
 */
const row = (r: number, name: number, buy: number) =>
  `<row r="${r}" ht="18" customHeight="1"><c r="A${r}" s="1" t="s"><v>${name}</v></c><c r="B${r}" s="2"><v>${buy}</v></c><c r="C${r}" s="2"><f>B${r}*2</f><v>${buy * 2}</v></c><c r="D${r}" s="2"><f>C${r}*$F$1</f><v>${buy * 4}</v></c></row>`;

/** The parts of the file besides its cells. Most of them are unknown to our reader. */
export const PARTS = {
  '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/calcChain.xml" ContentType="x"/><Override PartName="/xl/worksheets/sheet2.xml" ContentType="x"/></Types>`,
  '_rels/.rels': relations(['rId1', 'officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONS}"><bookViews><workbookView/></bookViews><sheets><sheet name="Смета" sheetId="1" r:id="rId1"/><sheet name="Ставки" sheetId="2" r:id="rId2"/></sheets><definedNames><definedName name="Цены">Смета!$C$3:$C$5</definedName><definedName name="_xlnm.Print_Area" localSheetId="1">Ставки!$A$1:$B$9</definedName></definedNames></workbook>`,
  'xl/_rels/workbook.xml.rels': relations(
    ['rId1', 'worksheet', 'worksheets/sheet1.xml'],
    ['rId2', 'worksheet', 'worksheets/sheet2.xml'],
    ['rId3', 'styles', 'styles.xml'],
    ['rId4', 'sharedStrings', 'sharedStrings.xml'],
    ['rId5', 'calcChain', 'calcChain.xml'],
  ),
  'xl/calcChain.xml': '<calcChain/>',
  'xl/sharedStrings.xml': `<sst xmlns="${MAIN}">${texts.map((text) => `<si><r><t>${text}</t></r></si>`).join('')}</sst>`,
  'xl/styles.xml': `<styleSheet xmlns="${MAIN}"><fonts count="1"><font><name val="Arial"/></font></fonts><fills count="1"><fill><patternFill patternType="none"/></fill></fills><borders count="2"><border/><border><left style="thin"/></border></borders><cellXfs count="3"><xf/><xf borderId="1" fontId="0" fillId="0"/><xf numFmtId="4" borderId="1" fontId="0" fillId="0"/></cellXfs></styleSheet>`,
  'xl/worksheets/sheet1.xml': `<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONS}"><sheetViews><sheetView workbookViewId="0"><pane ySplit="2" topLeftCell="A3" state="frozen"/></sheetView></sheetViews><cols><col min="1" max="1" width="20" customWidth="1"/><col min="2" max="2" width="12" hidden="1"/><col min="3" max="4" width="12"/></cols><sheetData><row r="1"><c r="A1" s="1" t="s"><v>0</v></c><c r="B1" s="1"/><c r="F1"><v>2</v></c></row><row r="2"><c r="A2" s="1" t="s"><v>1</v></c><c r="B2" s="1" t="s"><v>2</v></c><c r="C2" s="1" t="s"><v>3</v></c><c r="D2" s="1" t="s"><v>4</v></c></row>${row(3, 5, 30)}${row(4, 6, 10)}${row(5, 7, 20)}<row r="6" hidden="1"/><row r="7"><c r="A7" t="s"><v>8</v></c><c r="D7" s="2"><f>SUM(D3:D5)</f><v>240</v></c><c r="E7"><f>VLOOKUP(A3,Ставки!A3:B4,2,0)</f><v>7</v></c></row></sheetData><mergeCells count="2"><mergeCell ref="A1:D1"/><mergeCell ref="A7:C7"/></mergeCells><conditionalFormatting sqref="C3:C5"><cfRule type="expression" priority="1"><formula>C3&gt;$F$1</formula></cfRule></conditionalFormatting><dataValidations count="1"><dataValidation type="whole" sqref="B4 B5"><formula1>0</formula1></dataValidation></dataValidations><drawing r:id="rId1"/><legacyDrawing r:id="rId3"/></worksheet>`,
  'xl/worksheets/_rels/sheet1.xml.rels': relations(
    ['rId1', 'drawing', '../drawings/drawing1.xml'],
    ['rId2', 'comments', '../comments1.xml'],
    ['rId3', 'vmlDrawing', '../drawings/notes1.vml'],
  ),
  'xl/worksheets/sheet2.xml': `<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONS}"><sheetData><row r="1"><c r="A1"><f>Смета!D7</f><v>240</v></c></row><row r="3"><c r="A3" t="s"><v>1</v></c><c r="B3" t="s"><v>3</v></c></row><row r="4"><c r="A4" t="s"><v>5</v></c><c r="B4"><v>5</v></c><c r="C4"><f>SUM(Чаи[Цена])</f><v>5</v></c></row></sheetData><tableParts count="1"><tablePart r:id="rId1"/></tableParts></worksheet>`,
  'xl/worksheets/_rels/sheet2.xml.rels': relations(['rId1', 'table', '../tables/table1.xml']),
  'xl/tables/table1.xml': `<table xmlns="${MAIN}" id="1" displayName="Чаи" ref="A3:B4"><autoFilter ref="A3:B4"/><tableColumns count="2"><tableColumn id="1" name="Товар"/><tableColumn id="2" name="Цена"/></tableColumns></table>`,
  'xl/comments1.xml': `<comments xmlns="${MAIN}"><commentList><comment ref="A4"><text><t>Хрупкое</t></text></comment></commentList></comments>`,
  'xl/drawings/notes1.vml':
    '<xml><br><v:shape id="a"><x:Anchor>1, 5, 3, 5, 3, 5, 6, 5</x:Anchor><x:Row>3</x:Row><x:Column>0</x:Column></v:shape></xml>',
  'xl/drawings/drawing1.xml':
    '<wsDr><twoCellAnchor><from><col>0</col><row>8</row></from><to><col>3</col><row>20</row></to></twoCellAnchor></wsDr>',
  'xl/drawings/_rels/drawing1.xml.rels': relations(['rId1', 'chart', '../charts/chart1.xml']),
  'xl/charts/chart1.xml': '<chart><f>Смета!$D$3:$D$5</f></chart>',
} as const;

/** An offer with a hidden column of suppliers' prices, which the client must not see. */
export const offer = () =>
  workbook(Object.fromEntries(Object.entries(PARTS).map(([path, xml]) => [path, path.endsWith('.vml') ? xml : DECLARATION + xml])));
