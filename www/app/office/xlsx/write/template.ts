/*
 * Holds the XML that a new workbook and a new sheet start from, so that writing needs no separate
 * path for books without a file. The parts lead to each other by relations: the root one names the
 * workbook, whose own names the styles. The list of sheets is empty, so sheets have to be added
 * along with their types and relations.
 */
import { DECLARATION } from '../package';

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
export const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';

const TYPES = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
export const SHEET_TYPE = `${TYPES}.worksheet+xml`;

/**
 * Left open on purpose: cellStyleXfs closes it at once, while cellXfs first adds the xfId that
 * ties it to the base style. All its zeros are indexes into the lists of the styles part, which
 * must therefore keep a first font, fill and border. With two fills there, the first that Styles
 * adds gets index 2.
 */
const PLAIN = '<xf numFmtId="0" fontId="0" fillId="0" borderId="0"';

/** The parts of an empty workbook. A new book is written as if it had been read from them. */
export const TEMPLATE = new Map(
  Object.entries({
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/xl/workbook.xml" ContentType="${TYPES}.sheet.main+xml"/><Override PartName="/xl/styles.xml" ContentType="${TYPES}.styles+xml"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${RELATIONS}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
    'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONS}"><bookViews><workbookView/></bookViews><sheets/></workbook>`,
    'xl/_rels/workbook.xml.rels': `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="rId1" Type="${RELATIONS}/styles" Target="styles.xml"/></Relationships>`,
    'xl/styles.xml': `<styleSheet xmlns="${MAIN}"><fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1">${PLAIN}/></cellStyleXfs><cellXfs count="1">${PLAIN} xfId="0"/></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`,
  }).map(([path, xml]) => [path, DECLARATION + xml]),
);

/**
 * The empty sheetData and the dimension are places that writeSheet fills when it is given this
 * text.
 */
export const NEW_SHEET = `${DECLARATION}<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONS}"><dimension ref="A1:A1"/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetFormatPr defaultRowHeight="15"/><sheetData/></worksheet>`;
