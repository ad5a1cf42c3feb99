import { MOST_BYTES, readZip, type ZipEntry } from '#common/zip';
import { type Book, type BookSheet, newBook, newSheet } from '../../book';
import { Package } from '../package';
import { inTurns } from '../turns';
import { readDrawn } from './drawn';
import { damaged, tooLarge } from './failures';
import { readNames } from './names';
import { readNotes } from './notes';
import { readSheet } from './sheet';
import { readStrings } from './strings';
import { readStyles } from './styles';
import { elements, parseXml } from './xml';

/** The days between the usual beginning of dates and 1 January 1904. */
const DAYS_TO_1904 = 1462;

/** The most sheets to read. Other programs become slow with a hundred. */
const MOST_SHEETS = 1000;

/** Reads an Excel workbook. Errors have a text for the user. */
export async function readXlsx(bytes: Uint8Array<ArrayBuffer> | ArrayBuffer): Promise<Book> {
  const files = readZip(bytes);
  const workbook = readWorkbook(await partOf(files, 'xl/workbook.xml'));
  const targets = readTargets(await partOf(files, 'xl/_rels/workbook.xml.rels'));
  const strings = await inTurns(readStrings(await partOf(files, 'xl/sharedStrings.xml')));
  const days = readDays(workbook);
  const isComputed = !elements(workbook, 'calcPr').some(
    (settings) => isTrue(settings.getAttribute('fullCalcOnLoad')) && !isTrue(settings.getAttribute('calcCompleted')),
  );
  const styles = readStyles(parseXml(await partOf(files, 'xl/styles.xml')));

  const macros = /macroEnabled/.test(await partOf(files, '[Content_Types].xml'));
  const book: Book = { sheets: [], file: files, days, macros };
  const all = elements(workbook, 'sheet');
  if (all.length > MOST_SHEETS) throw tooLarge();
  // The limit applies to all sheets together: a small file can have a thousand sheets that share a large part.
  let room = MOST_BYTES;
  for (const [index, element] of all.entries()) {
    const sheet = newSheet(element.getAttribute('name') || `Лист${index + 1}`);
    sheet.hidden = stateOf(element);
    book.sheets.push(sheet);
    const path = pathOf(targets.get(relationOf(element)));
    if (files.has(path)) sheet.part = { path, name: sheet.name, tables: [], drawn: [], notes: [], links: [] };
    const text = await partOf(files, path);
    room -= text.length;
    if (room < 0) throw tooLarge();
    if (sheet.part) sheet.part.isChart = /<(?:[\w.-]+:)?chartsheet[\s>]/.test(text.slice(0, 1000));
    await inTurns(readSheet(text, sheet, { strings, styles, days, isComputed }));
  }
  const parts = new Package(files);
  book.names = await readNames(parts, workbook, book.sheets);
  for (const sheet of book.sheets) {
    if (!sheet.part) continue;
    sheet.part.drawn = await readDrawn(parts, sheet);
    sheet.part.notes = await readNotes(parts, sheet);
  }
  // At least one sheet must be visible.
  if (book.sheets.every(({ hidden }) => hidden)) for (const sheet of book.sheets.slice(0, 1)) sheet.hidden = undefined;
  return book.sheets.length ? book : { ...book, ...newBook() };
}

/** The text of a part. An empty element when it is missing, since most parts are optional. */
async function partOf(files: Map<string, ZipEntry>, path: string): Promise<string> {
  try {
    return (await files.get(path)?.text()) ?? '<none/>';
  } catch (error) {
    // `DecompressionStream` throws a `TypeError` for damaged data.
    throw error instanceof TypeError ? damaged() : error;
  }
}

function readWorkbook(text: string): Document {
  try {
    const tree = parseXml(text);
    if (tree.documentElement.localName === 'workbook') return tree;
  } catch {}
  throw new Error('Это не таблица Excel (.xlsx)');
}

/** The days to add to dates, for files that count from 1904. */
const readDays = (workbook: Document): number =>
  elements(workbook, 'workbookPr').some((about) => isTrue(about.getAttribute('date1904'))) ? DAYS_TO_1904 : 0;

const isTrue = (value: string | null): boolean => /^(?:1|true)$/.test(value ?? '');

function stateOf(sheet: Element): BookSheet['hidden'] {
  const state = sheet.getAttribute('state');
  return state === 'hidden' || state === 'veryHidden' ? state : undefined;
}

const readTargets = (text: string): Map<string | null, string> =>
  new Map(elements(parseXml(text), 'Relationship').map((relation) => [relation.getAttribute('Id'), relation.getAttribute('Target') ?? '']));

/** The id of a sheet's relation. The attribute `id` may be in either of two namespaces. */
const relationOf = (sheet: Element): string | null =>
  [...sheet.attributes].find(({ localName, namespaceURI }) => localName === 'id' && namespaceURI)?.value ?? null;

const pathOf = (target = ''): string => (target.startsWith('/') ? target.slice(1) : `xl/${target.replace(/^\.\//, '')}`);
