import {
  type Area,
  addr,
  areaAfter,
  type BookSheet,
  type Cell,
  type CellMove,
  type CellPlace,
  covers,
  type LineMove,
  lookOf,
  MOST_COLUMNS,
  MOST_ROWS,
  movedArea,
  movedColumns,
  type RowInFile,
  type RowOrder,
  rowOrder,
  shifted,
} from '../book';
import { afterMove, byCells, byLine, byOrder, type Follow, type Reference, withReferences } from '../formula';
import { readArea } from '../xlsx';
import { cellsIn, isTorn } from './areas';
import { type Action, Puts } from './puts';

/** What one command of the user has done, and where. */
interface Step {
  sheet: BookSheet;
  place: CellPlace;
  actions: Action[];
  /** Another sheet that the command has changed as well. */
  other?: BookSheet;
}

/** With more changed cells than this, the oldest steps are forgotten. */
const MOST_CELLS = 300_000;

/** All ways to change the cells of sheets, with undo and redo. */
export class Changes {
  private past: Step[] = [];
  private future: Step[] = [];
  private step!: Step;

  constructor(private readonly sheets: readonly BookSheet[]) {}

  /** Begins a step on this sheet. All changes until `end` belong to it. */
  begin(sheet: BookSheet, place: CellPlace): void {
    this.step = { sheet, place, actions: [] };
  }

  /** Ends the step. Returns whether it has changed anything. */
  end(): boolean {
    if (!this.step.actions.length) return false;
    this.past.push(this.step);
    this.future = [];
    let count = 0;
    const tooMany = this.past.findLastIndex(({ actions }) => {
      for (const { size = 1 } of actions) count += size;
      return count > MOST_CELLS;
    });
    // The last step can always be undone, however large it is.
    this.past.splice(0, Math.min(tooMany + 1, this.past.length - 1));
    return true;
  }

  private do(redo: () => void, undo: () => void): void {
    this.step.actions.push({ redo, undo });
    redo();
  }

  put(c: number, r: number, cell: Cell | undefined, { cells } = this.step.sheet, follows = false): void {
    const { actions } = this.step;
    let puts = actions.at(-1);
    if (!(puts instanceof Puts) || puts.cells !== cells || puts.follows !== follows) actions.push((puts = new Puts(cells, follows)));
    (puts as Puts).put(c, r, cell);
  }

  insertRow(at: number): void {
    this.moveLine({ axis: 'r', at, by: 1 });
    const { cells } = this.step.sheet;
    const above = cells.rows()[cells.rowFrom(at - 1)];
    if (above?.r === at - 1) for (const c of [...above.cols]) this.put(c, at, lookBetween(above.cell(c), cells.at(c, at + 1)));
  }

  insertCol(at: number): void {
    this.moveLine({ axis: 'c', at, by: 1 });
    for (const row of this.step.sheet.cells.rows()) {
      const before = at ? row.cell(at - 1) : undefined;
      if (before) this.put(at, row.r, lookBetween(before, row.cell(at + 1)));
    }
  }

  deleteRow(at: number): void {
    const { cells } = this.step.sheet;
    const row = cells.rows()[cells.rowFrom(at)];
    const cols = row?.r === at ? [...row.cols] : [];
    for (const c of cols) this.put(c, at, undefined);
    this.moveLine({ axis: 'r', at, by: -1 }, cols.length > 0, row?.r === at ? row.file : undefined);
  }

  deleteCol(at: number): void {
    const { cells } = this.step.sheet;
    const rows = cells.rows().filter((row) => row.cell(at));
    for (const { r } of rows) this.put(at, r, undefined);
    this.moveLine({ axis: 'c', at, by: -1 }, rows.length > 0);
  }

  /** Sorts rows: the former row `order[i]` becomes row `first + i`. */
  reorderRows(first: number, order: readonly number[]): void {
    const { cells } = this.step.sheet;
    const move = rowOrder(first, order);
    const back: number[] = [];
    for (const [i, r] of order.entries()) back[r - first] = first + i;
    this.move(
      move,
      () => cells.moveRows(move),
      () => cells.moveRows(rowOrder(first, back)),
    );
  }

  /** `lost`: whether a removed line had any content. `row`: what the file had for that row. */
  private moveLine(move: LineMove, lost = false, row?: RowInFile): void {
    const { sheet } = this.step;
    const { cells } = sheet;
    const { axis, at, by } = move;
    const back: LineMove = { ...move, by: by > 0 ? -1 : 1 };
    const width = by < 0 && axis === 'c' ? sheet.colW.get(at) : undefined;
    this.move(
      move,
      () => {
        cells.moveLine(move);
        if (axis === 'c') sheet.colW = movedColumns(sheet.colW, move);
      },
      () => {
        cells.moveLine(back);
        if (axis === 'c') sheet.colW = movedColumns(sheet.colW, back);
        if (width !== undefined) sheet.colW.set(at, width);
        if (row) cells.begin(at, row);
      },
      lost,
    );
  }

  /** Moves rows or columns, with everything that lies on them or refers to them. */
  private move(move: LineMove | RowOrder, redo: () => void, undo: () => void, lost = false): void {
    const { sheet } = this.step;
    const { merges, hiddenColumns } = sheet;
    const { edits } = sheet.cells;
    this.do(
      () => {
        redo();
        sheet.moves.push(move);
        if ('axis' in move && move.axis === 'c') sheet.hiddenColumns = movedColumns(hiddenColumns, move);
        sheet.merges = merges.map((area) => movedArea(area, move)).filter((area) => area !== null);
      },
      () => {
        undo();
        sheet.moves.pop();
        Object.assign(sheet, { merges, hiddenColumns });
        sheet.cells.edits = edits;
      },
    );
    const name = sheet.name.toLowerCase();
    this.rewrite((cell, other, row) => {
      const isOwn = other === sheet;
      const follow = 'axis' in move ? byLine(move, lost) : byOrder(move, isOwn ? row : -1);
      const concerns = (reference: Reference) => (reference.sheet === null ? isOwn : reference.sheet.toLowerCase() === name);
      const ifConcerned: Follow = (reference) => (concerns(reference) ? follow(reference) : { to: reference, isChanged: false });
      return afterMove(cell, ifConcerned, lost || 'order' in move);
    });
  }

  /**
   * Moves cells, perhaps from another sheet, with everything that belongs to them or refers to them. Returns a text for the user when that
   * isn't possible.
   */
  moveCells(from: BookSheet, cut: Area, place: CellPlace): string | undefined {
    const { sheet: to } = this.step;
    const steps = { c: place.c - cut.from.c, r: place.r - cut.from.r };
    const pasted = shifted(cut, steps);
    const isFar = from !== to;
    if (!isFar && !steps.c && !steps.r) return undefined;
    if (pasted.to.c >= MOST_COLUMNS || pasted.to.r >= MOST_ROWS) return 'Здесь не хватит места';
    const isTable = (area: Area) => {
      const now = areaAfter(area, from.moves);
      return now && covers(cut, now);
    };
    if (isFar && from.part?.tables.some(isTable)) return 'Умную таблицу можно перенести только внутри её листа';
    if (isFar) this.step.other = from;
    const { edits } = from.cells;
    const passage = {
      ...{ from, cut, to, pasted, steps },
      sheetOf: (name: string) => this.sheets.find((sheet) => sheet.name.toLowerCase() === name.toLowerCase()),
      isEdited: (area: Area) => !!edits?.within(area.from, area.to),
    };

    const taken = cellsIn(from.cells, cut);
    for (const { c, r } of cellsIn(to.cells, pasted)) this.put(c, r, undefined, to, true);
    for (const { c, r } of taken) this.put(c, r, undefined, from, true);
    for (const { c, r, cell } of taken) {
      const array = cell.fileArray && readArea(cell.fileArray);
      // A part of an array formula becomes an array formula of its own. `at` is a place in the part of the cell's former sheet.
      const next = { ...cell, fileArray: array && !covers(cut, array) ? addr(c, r) : cell.fileArray, at: isFar ? undefined : cell.at };
      this.put(c + steps.c, r + steps.r, next, to, true);
    }
    if (isFar) {
      this.moveWith(from, { steps, cut, into: { sheet: to, since: to.moves.length + 1 } }, () =>
        from.merges.filter((area) => !covers(cut, area)),
      );
      const arrived = from.merges.filter((area) => covers(cut, area)).map((area) => shifted(area, steps));
      this.moveWith(to, { steps, pasted }, () => [...to.merges.filter((area) => !isTorn(area, pasted)), ...arrived]);
    } else {
      const move = { steps, cut, pasted };
      this.moveWith(to, move, () =>
        to.merges
          .filter((area) => covers(cut, area) || !isTorn(area, pasted))
          .map((area) => movedArea(area, move))
          .filter((area) => area !== null),
      );
    }
    this.rewrite((cell, now, r, c) => {
      const isThere = now === to && covers(pasted, { from: { c, r }, to: { c, r } });
      return afterMove(cell, byCells(passage, isThere ? from : now, now), true);
    });
  }

  /** Notes the move of cells in a sheet, and its merged cells afterwards. */
  private moveWith(sheet: BookSheet, move: CellMove, mergesAfter: () => BookSheet['merges']): void {
    const { merges } = sheet;
    const { edits } = sheet.cells;
    const after = mergesAfter();
    this.do(
      () => {
        sheet.moves.push(move);
        sheet.merges = after;
        if (edits) sheet.cells.edits = edits.moved(move);
        // A new sheet counts changes from here on: results from the file may depend on its cells.
        else sheet.cells.settle();
      },
      () => {
        sheet.moves.pop();
        sheet.merges = merges;
        sheet.cells.edits = edits;
      },
    );
  }

  /** Renames a sheet, in all formulas too. */
  rename(sheet: BookSheet, name: string): void {
    const before = sheet.name;
    this.do(
      () => {
        sheet.name = name;
      },
      () => {
        sheet.name = before;
      },
    );
    const change = (reference: Reference) =>
      reference.sheet?.toLowerCase() === before.toLowerCase() ? { ...reference, sheet: name } : reference;
    this.rewrite((cell) => {
      const f = withReferences(cell.f!, change);
      return f === cell.f ? cell : { ...cell, f, fileF: cell.fileF && withReferences(cell.fileF, change) };
    });
  }

  /** Replaces formulas by others with the same meaning. */
  private rewrite(change: (cell: Cell, sheet: BookSheet, r: number, c: number) => Cell): void {
    for (const sheet of this.sheets) {
      for (const { r, cols, cells } of sheet.cells.rows()) {
        for (const [i, cell] of cells.entries()) {
          const next = cell.f ? change(cell, sheet, r, cols[i]) : cell;
          if (next !== cell) this.put(cols[i], r, next, sheet, next.old === cell.old);
        }
      }
    }
  }

  /** Undoes the last step on one of these sheets, and returns it. */
  undo(sheets: readonly BookSheet[]): Step | undefined {
    const step = takeLast(this.past, sheets);
    if (!step) return undefined;
    for (const action of step.actions.toReversed()) action.undo();
    this.future.push(step);
    return step;
  }

  redo(sheets: readonly BookSheet[]): Step | undefined {
    const step = takeLast(this.future, sheets);
    if (!step) return undefined;
    for (const action of step.actions) action.redo();
    this.past.push(step);
    return step;
  }
}

/** A new cell gets the style of the cell before it, unless that is in the head of a table. */
const lookBetween = (before: Cell | undefined, next: Cell | undefined): Cell => lookOf(before?.b && !next?.b ? next : before);

function takeLast(steps: Step[], sheets: readonly BookSheet[]): Step | undefined {
  const at = steps.findLastIndex(({ sheet }) => sheets.includes(sheet));
  // Undoing would move cells back to a deleted sheet.
  if (at < 0 || (steps[at].other && !sheets.includes(steps[at].other))) return undefined;
  return steps.splice(at, 1)[0];
}
