import type { Book, BookSheet } from '../../book';
import { xmlEsc } from '../../xml';
import { writeZip } from '../../zip';
import { inTurns } from '../turns';
import { fileNames } from './names';
import { writeSheet } from './sheet';
import { StyleTable } from './styles';

const MIME = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';

const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';

/** Writes a whole book as an Excel workbook. */
export async function writeXlsx(book: Book): Promise<Blob> {
  const styles = new StyleTable();
  const names = fileNames(book.sheets.map(({ name }) => name));
  const sheets: string[] = [];
  for (const sheet of book.sheets) sheets.push(await inTurns(writeSheet(sheet, { styles, names, sheets: book.sheets })));
  const parts: [path: string, xml: string][] = [
    ['[Content_Types].xml', contentTypes(sheets.length)],
    ['_rels/.rels', relations([['officeDocument', 'xl/workbook.xml']])],
    ['xl/workbook.xml', workbook(names, book.sheets)],
    ['xl/_rels/workbook.xml.rels', relations([...sheets.map((_, i): Relation => ['worksheet', sheetPath(i)]), ['styles', 'styles.xml']])],
    ['xl/styles.xml', styles.toXml()],
    ...sheets.map((xml, i): [string, string] => [`xl/${sheetPath(i)}`, xml]),
  ];
  return writeZip(
    parts.map(([path, xml]) => [path, DECLARATION + xml]),
    MIME,
  );
}

const sheetPath = (index: number): string => `worksheets/sheet${index + 1}.xml`;

function contentTypes(sheets: number): string {
  const office = 'application/vnd.openxmlformats-officedocument.spreadsheetml';
  const part = (path: string, kind: string) => `<Override PartName="/xl/${path}" ContentType="${office}.${kind}+xml"/>`;
  return `<Types xmlns="${PACKAGE}/content-types">${[
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    part('workbook.xml', 'sheet.main'),
    part('styles.xml', 'styles'),
    ...Array.from({ length: sheets }, (_, i) => part(sheetPath(i), 'worksheet')),
  ].join('')}</Types>`;
}

type Relation = [type: string, target: string];

/** They are numbered from rId1 on. */
function relations(list: Relation[]): string {
  const items = list.map(([type, target], i) => `<Relationship Id="rId${i + 1}" Type="${RELATIONS}/${type}" Target="${target}"/>`);
  return `<Relationships xmlns="${PACKAGE}/relationships">${items.join('')}</Relationships>`;
}

function workbook(names: string[], sheets: readonly BookSheet[]): string {
  const items = sheets.map(({ hidden }, i) => {
    const state = hidden ? ` state="${hidden}"` : '';
    return `<sheet name="${xmlEsc(names[i])}" sheetId="${i + 1}"${state} r:id="rId${i + 1}"/>`;
  });
  // A hidden sheet must not be the one that opens.
  const first = sheets.findIndex(({ hidden }) => !hidden);
  const view = `<workbookView${first > 0 ? ` activeTab="${first}"` : ''}/>`;
  // Other programs compute everything anew, since they know functions that we don't.
  const rest = `<bookViews>${view}</bookViews><sheets>${items.join('')}</sheets><calcPr calcId="191029" fullCalcOnLoad="1"/>`;
  return `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONS}">${rest}</workbook>`;
}
