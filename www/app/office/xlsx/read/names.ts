/*
 * Builds one map from lowercased names to the texts of their references. Names defined for the
 * whole workbook go in first, then the columns of the tables related to each sheet, and a later
 * equal key replaces an earlier one. The area of each readable table is also added to the part of
 * its sheet.
 */
import { addr, type BookSheet } from '../../book';
import { readArea } from '../areas';
import type { Package } from '../package';
import { elements } from './xml';

/** The named areas of a workbook, and the columns of its tables. */
export async function readNames(parts: Package, workbook: Document, sheets: readonly BookSheet[]): Promise<Map<string, string>> {
  const names = new Map<string, string>();
  for (const name of elements(workbook, 'definedName')) {
    // A name with localSheetId holds for one sheet alone, and the keys don't tell sheets apart.
    if (!name.hasAttribute('localSheetId')) names.set((name.getAttribute('name') ?? '').toLowerCase(), name.textContent ?? '');
  }
  for (const { part } of sheets) {
    for (const { type, target } of part ? await parts.relations(part.path) : []) {
      if (type === 'table' && parts.has(target)) readTable((await parts.tree(target)).documentElement, part!, names);
    }
  }
  return names;
}

function readTable(table: Element, { name, tables }: NonNullable<BookSheet['part']>, names: Map<string, string>): void {
  const area = readArea(table.getAttribute('ref') ?? '');
  if (!area) return;
  tables.push(area);
  // Without the two attributes, one heading row and no totals row are cut off: a table at A3:B4
  // gives A4:A4 and B4:B4.
  const first = area.from.r + Number(table.getAttribute('headerRowCount') ?? 1);
  const last = area.to.r - Number(table.getAttribute('totalsRowCount') ?? 0);
  for (const [i, column] of elements(table, 'tableColumn').entries()) {
    const key = `${table.getAttribute('displayName')}[${column.getAttribute('name')}]`.toLowerCase();
    const cells = `'${name.replaceAll("'", "''")}'!${addr(area.from.c + i, first)}:${addr(area.from.c + i, last)}`;
    names.set(key, cells).set(`${key}@`, cells);
  }
}
