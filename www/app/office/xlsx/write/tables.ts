import { type Area, type BookSheet, lookOf, movedArea } from '../../book';
import { readArea } from '../areas';
import { create, type Package } from '../package';
import { elements } from '../read/xml';

/** The new names of a table's columns by their former ones, or null for removed columns. */
type Renamed = Map<string, string | null>;

/**
 * Named tables list their columns, with the names in their first row. Other programs call a file damaged where the two differ, so this
 * updates the lists. Returns the relations of deleted tables.
 */
export async function writeTables(parts: Package, path: string, sheet: BookSheet, sheets: readonly BookSheet[]): Promise<string[]> {
  const gone: string[] = [];
  for (const { element, id, type, target } of await parts.relations(path)) {
    if (type !== 'table' || !parts.has(target)) continue;
    const root = (await parts.tree(target)).documentElement;
    const renamed: Renamed = new Map();
    if (!writeColumns(root, sheet, renamed)) {
      for (const column of elements(root, 'tableColumn')) renamed.set(column.getAttribute('name')!, null);
      element.remove();
      gone.push(id);
    }
    if (renamed.size) renameColumns(root, renamed, sheets);
  }
  return gone;
}

/** Returns false when the table has lost its first row, or all others. */
function writeColumns(root: Element, sheet: BookSheet, renamed: Renamed): boolean {
  const area = readArea(root.getAttribute('ref') ?? '');
  const now = area && tableAfter(area, sheet);
  const hasHeads = root.getAttribute('headerRowCount') !== '0';
  if (!area || !now) return false;
  if (hasHeads && now.from.r === now.to.r) return false;
  const [list] = elements(root, 'tableColumns');
  const former = [...list.children];
  const columns = columnsAfter(former, area, sheet);
  for (const column of former) if (!columns.includes(column)) renamed.set(column.getAttribute('name')!, null);
  if (columns.length !== former.length) for (const filter of elements(root, 'filterColumn')) filter.remove();

  // The name may have come with a cell from another column.
  const mayHaveOthers = sheet.moves.some((move) => 'steps' in move);
  const names = new Set<string>();
  let last = Math.max(...former.map((column) => Number(column.getAttribute('id'))));
  const next = columns.map((known, i) => {
    const column = known ?? create(list, 'tableColumn', { id: ++last });
    const before = known?.getAttribute('name') ?? null;
    const [c, r] = [now.from.c + i, now.from.r];
    const cell = hasHeads ? sheet.cells.at(c, r) : undefined;
    let name = before;
    if (name === null || (hasHeads && (cell?.at === undefined || (mayHaveOthers && cell.v !== before)))) {
      const typed = String(cell?.v ?? '') || `Столбец${i + 1}`;
      name = typed;
      for (let n = 2; names.has(name.toLowerCase()); n++) name = typed + n;
      if (hasHeads && cell?.v !== name) sheet.cells.put(c, r, { ...lookOf(cell), v: name }, true);
      name = name.replace(/\r?\n/g, '_x000a_');
      column.setAttribute('name', name);
      if (before !== null && before !== name) renamed.set(before, name);
    }
    names.add(name.toLowerCase());
    return column;
  });
  list.replaceChildren(...next);
  list.setAttribute('count', String(next.length));
  return true;
}

/** The area of a table after all moves. Null when its first row, or all of it, was removed. Cells moved into it belong to it. */
function tableAfter(area: Area, { moves }: BookSheet): Area | null {
  let now = area;
  let head: Area | null = { from: area.from, to: { c: area.to.c, r: area.from.r } };
  for (const move of moves) {
    const next = movedArea(now, move);
    head = 'steps' in move ? next && { from: next.from, to: { c: next.to.c, r: next.from.r } } : movedArea(head, move);
    if (!next || !head) return null;
    now = next;
  }
  return now;
}

function columnsAfter(columns: readonly Element[], area: Area, { moves }: BookSheet): (Element | null)[] {
  const list: (Element | null)[] = [...columns];
  let left = area.from.c;
  let now: Area | null = area;
  for (const move of moves) {
    const next: Area | null = now && movedArea(now, move);
    if ('steps' in move) left += (next?.from.c ?? 0) - (now?.from.c ?? 0);
    now = next;
    if (!('axis' in move) || move.axis !== 'c') continue;
    const place = move.at - left;
    if (place < 0 || (place === 0 && move.by > 0)) left += move.by;
    else if (place < list.length) list.splice(place, move.by > 0 ? 0 : 1, ...(move.by > 0 ? [null] : []));
  }
  return list;
}

/** Formulas name columns in brackets: "Товары[Цена]", "Товары[[#This Row],[Цена]]". */
function renameColumns(root: Element, renamed: Renamed, sheets: readonly BookSheet[]): void {
  const table = root.getAttribute('displayName') ?? root.getAttribute('name') ?? '';
  const uses = new RegExp(String.raw`(?<![\p{L}\d_.])${table.replace(/[.\\]/g, '\\$&')}\[(?:[^[\]]|\[[^\]]*\])*\]`, 'giu');
  const change = (formula: string) =>
    formula.replace(uses, (use) => {
      const names = [...use.matchAll(/\[([^[\]]+)\]/g)].map(([, name]) => name);
      if (names.some((name) => renamed.get(name) === null)) return '#REF!';
      return use.replace(/\[([^[\]]+)\]/g, (piece, name: string) => (renamed.has(name) ? `[${renamed.get(name)}]` : piece));
    });
  for (const formula of elements(root, 'calculatedColumnFormula')) formula.textContent = change(formula.textContent ?? '');
  for (const { cells } of sheets) {
    for (const row of cells.rows()) {
      for (const [i, cell] of row.cells.entries()) {
        const fileF = cell.fileF?.includes('[') ? change(cell.fileF) : cell.fileF;
        if (fileF !== cell.fileF) cells.put(row.cols[i], row.r, { ...cell, fileF }, true);
      }
    }
  }
}
