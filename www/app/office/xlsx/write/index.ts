import { writeZip } from '#common/zip';
import type { Book, BookSheet, Move } from '../../book';
import { Engines, type Origins } from '../../formula';
import { append, create, Package } from '../package';
import { elements } from '../read/xml';
import { follow, followNotes } from './follow';
import { fileNames } from './names';
import type { Shared } from './rows';
import { writeSheet } from './sheet';
import { Styles } from './styles';
import { writeTables } from './tables';
import { NEW_SHEET, SHEET_TYPE, TEMPLATE } from './template';

const MIME = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
const MIME_WITH_MACROS = 'application/vnd.ms-excel.sheet.macroEnabled.12';

const WORKBOOK = 'xl/workbook.xml';
const TEXTS = 'xl/sharedStrings.xml';
const ABOUT = 'docProps/app.xml';

/** Writes a book as an Excel workbook. If it was read from a file, only changed parts are written anew. */
export async function writeXlsx(book: Book): Promise<Blob> {
  const names = fileNames(book.sheets.map(({ name }) => name));
  const sheets = copiesOf(book.sheets, names);
  const parts = new Package(TEMPLATE, book.file ?? new Map());
  const workbook = await parts.tree(WORKBOOK);
  const before = await parts.reached(WORKBOOK);

  const origins = originsOf(workbook, sheets);
  const moved =
    sheets.some(({ moves, part, name }) => part && (moves.length || part.name !== name)) || [...origins.values()].includes(null);
  const paths = await listSheets(parts, workbook, sheets);
  const gone: string[][] = [];
  for (const [i, path] of paths.entries()) gone.push(await writeTables(parts, path, sheets[i], sheets));
  if (moved) await followAll(parts, paths, sheets, origins);

  const styles = new Styles(await parts.tree('xl/styles.xml'));
  const shared: Shared = {
    styles,
    names,
    engines: new Engines(sheets, book.names),
    days: book.days ?? 0,
    texts: new Set(),
    inFile: !!book.file,
  };
  for (const [i, sheet] of sheets.entries()) {
    parts.put(paths[i], await writeSheet(sheet, await parts.text(paths[i]), shared, moved ? origins : null, gone[i]));
  }
  if (parts.has(TEXTS)) parts.put(TEXTS, withoutUnused(await parts.text(TEXTS), shared.texts));

  const after = await parts.reached(WORKBOOK);
  await parts.drop([...before].filter((path) => !after.has(path)));
  return writeZip(await parts.contents(), book.macros ? MIME_WITH_MACROS : MIME);
}

/** Copies the sheets with their new names, since the user may change them while the file is written. */
function copiesOf(sheets: readonly BookSheet[], names: readonly string[]): BookSheet[] {
  const copies = new Map(
    sheets.map((sheet, i) => [sheet, { ...sheet, name: names[i], cells: sheet.cells.copy(), colW: new Map(sheet.colW) }]),
  );
  const follow = (move: Move): Move =>
    'steps' in move && move.into ? { ...move, into: { ...move.into, sheet: copies.get(move.into.sheet!) } } : move;
  for (const copy of copies.values()) copy.moves = copy.moves.map(follow);
  return [...copies.values()];
}

function originsOf(workbook: Document, sheets: readonly BookSheet[]): Origins {
  const names = elements(workbook, 'sheet').map((element) => element.getAttribute('name') ?? '');
  return new Map(names.map((name) => [name.toLowerCase(), sheets.find(({ part }) => part?.name === name) ?? null]));
}

/** Updates the list of sheets in the workbook, and returns the path of each. */
async function listSheets(parts: Package, workbook: Document, sheets: readonly BookSheet[]): Promise<string[]> {
  const root = workbook.documentElement;
  const [list] = elements(workbook, 'sheets');
  const former = [...list.children];
  const relations = await parts.relations(WORKBOOK);
  // The saved order of computation is out of date. Other programs make a new one.
  for (const { element, type } of relations) if (type === 'calcChain') element.remove();
  const idOf = (element: Element) =>
    [...element.attributes].find(({ localName, namespaceURI }) => localName === 'id' && namespaceURI)?.value;
  const paths: string[] = [];
  const now: Element[] = [];
  for (const sheet of sheets) {
    const relation = relations.find(({ target }) => target === sheet.part?.path);
    let element = former.find((one) => relation && idOf(one) === relation.id && !now.includes(one));
    if (!element) {
      const path = freePath(parts);
      const id = await parts.add(WORKBOOK, { path, content: NEW_SHEET, type: 'worksheet', kind: SHEET_TYPE });
      const numbers = [...former, ...now].map((one) => Number(one.getAttribute('sheetId')));
      element = create(list, 'sheet', { sheetId: Math.max(0, ...numbers) + 1 });
      element.setAttributeNS('http://schemas.openxmlformats.org/officeDocument/2006/relationships', 'r:id', id);
      paths.push(path);
    } else paths.push(relation!.target);
    element.setAttribute('name', sheet.name);
    if (sheet.hidden) element.setAttribute('state', sheet.hidden);
    else element.removeAttribute('state');
    now.push(element);
  }
  for (const one of former) if (!now.includes(one)) relations.find(({ id }) => id === idOf(one))?.element.remove();
  list.replaceChildren(...now);

  for (const name of elements(workbook, 'definedName')) {
    const owner = name.getAttribute('localSheetId');
    const place = owner === null ? 0 : now.indexOf(former[Number(owner)]);
    if (place < 0) name.remove();
    else if (owner !== null) name.setAttribute('localSheetId', String(place));
  }
  // Other programs call a file damaged that opens with a hidden sheet.
  const first = sheets.findIndex(({ hidden }) => !hidden);
  if (first > 0 && !elements(workbook, 'workbookView').length) {
    const views = create(root, 'bookViews');
    append(views, 'workbookView');
    list.before(views);
  }
  for (const view of elements(workbook, 'workbookView')) {
    const active = now.indexOf(former[Number(view.getAttribute('activeTab') ?? 0)]);
    view.setAttribute('activeTab', String(active < 0 || sheets[active].hidden ? first : active));
    view.removeAttribute('firstSheet');
  }
  // Has other programs compute everything again, since they know more functions.
  const [calculation] = elements(workbook, 'calcPr');
  const last = ['definedNames', 'externalReferences', 'functionGroups', 'sheets'].flatMap((name) => elements(root, name))[0];
  const settings = calculation ?? create(root, 'calcPr', { calcId: 191029 });
  if (!calculation) last.after(settings);
  settings.setAttribute('fullCalcOnLoad', '1');
  // Tells our reader that the file has results, which others leave out when they ask for this.
  settings.setAttribute('calcCompleted', '1');
  return paths;
}

function freePath(parts: Package): string {
  let n = 1;
  while (parts.has(`xl/worksheets/sheet${n}.xml`)) n++;
  return `xl/worksheets/sheet${n}.xml`;
}

/** Updates the references in named areas, charts, notes, tables and all other parts. */
async function followAll(parts: Package, paths: readonly string[], sheets: readonly BookSheet[], origins: Origins): Promise<void> {
  follow(await parts.tree(WORKBOOK), origins);
  // Some parts belong to several sheets.
  const done = new Set(paths);
  for (const [i, sheet] of sheets.entries()) {
    for (const path of await parts.reached(paths[i])) {
      if (done.has(path)) continue;
      done.add(path);
      if (path.endsWith('.vml')) parts.put(path, followNotes(await parts.text(path), sheet));
      else if (path.endsWith('.xml')) follow(await parts.tree(path), origins, sheet);
    }
  }
  // The file's properties also have a list of sheets.
  if (!parts.has(ABOUT)) return;
  const about = await parts.tree(ABOUT);
  for (const name of ['HeadingPairs', 'TitlesOfParts']) for (const list of elements(about, name)) list.remove();
}

const TEXT = /<((?:[\w.-]+:)?)si(?:\s[^>]*)?(?:\/>|>[\s\S]*?<\/\1si\s*>)/g;

/** Removes texts that no cell uses any more. Otherwise others could read what was deleted. */
function withoutUnused(texts: string, used: ReadonlySet<number>): string {
  let n = 0;
  return texts.replace(TEXT, (text, prefix: string) => (used.has(n++) ? text : `<${prefix}si><${prefix}t></${prefix}t></${prefix}si>`));
}
