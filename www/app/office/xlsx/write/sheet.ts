import { addr, type BookSheet } from '../../book';
import type { Origins } from '../../formula';
import { areaText } from '../areas';
import { DECLARATION } from '../package';
import { elements, parseXml } from '../read/xml';
import { inTurns } from '../turns';
import { writeColumns, writeMerges } from './columns';
import { drop, follow } from './follow';
import { type Shared, writeRows } from './rows';

/** The cells are left out of the DOM tree, since there may be millions. */
const CELLS = /(<(?:[\w.-]+:)?sheetData(?:\s[^>]*?)?)(?:\/>|>[\s\S]*<\/(?:[\w.-]+:)?sheetData\s*>)/;

/**
 * The present XML of a sheet. `origins` are given if anything in the book has moved or was renamed. `gone` are the relations of deleted
 * tables.
 */
export async function writeSheet(
  sheet: BookSheet,
  source: string,
  shared: Shared,
  origins: Origins | null,
  gone: readonly string[],
): Promise<string> {
  const tree = parseXml(source.replace(CELLS, '$1/>'));
  const root = tree.documentElement;
  let [data] = elements(root, 'sheetData');
  // A sheet may be a single chart, which has no cells.
  if (!data && root.localName !== 'worksheet') return source;
  if (!data) root.append((data = tree.createElementNS(root.namespaceURI, 'sheetData')));
  const isGone = (part: Element) => [...part.attributes].some(({ localName, value }) => localName === 'id' && gone.includes(value));
  for (const part of elements(root, 'tablePart')) if (isGone(part)) drop(part);
  if (origins) follow(tree, origins, sheet);
  const { cols, rows } = sheet.cells.extent();
  elements(root, 'dimension')[0]?.setAttribute('ref', `A1:${addr(Math.max(cols, 1) - 1, Math.max(rows, 1) - 1)}`);
  const styleOf = writeColumns(root, sheet);
  writeMerges(root, sheet.merges.map(areaText));
  const parts = await inTurns(writeRows(sheet, sheet.part ? source : '', styleOf, shared));
  const mark = tree.createComment('cells');
  data.replaceWith(mark);
  const [head, tail] = new XMLSerializer().serializeToString(root).split('<!--cells-->');
  const namespace = root.namespaceURI ? ` xmlns="${root.namespaceURI}"` : '';
  return [DECLARATION, head, `<sheetData${root.prefix ? namespace : ''}>`, ...parts, '</sheetData>', tail].join('');
}
