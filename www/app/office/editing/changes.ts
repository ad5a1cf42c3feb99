import {
  type Area,
  addr,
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

/** What one command of the user's has done, and where. */
interface Step {
  sheet: BookSheet;
  place: CellPlace;
  actions: Action[];
  /** Another sheet that it has changed as well. */
  other?: BookSheet;
}

/** With more changed cells than this, the oldest steps are forgotten. */
const MOST_CELLS = 300_000;

/** All ways to change the cells of sheets, and the way back. */
export class Changes {
  private past: Step[] = [];
  private future: Step[] = [];
  private step!: Step;

  constructor(private readonly sheets: readonly BookSheet[]) {}

  /** What follows is one step, and belongs to this sheet. */
  begin(sheet: BookSheet, place: CellPlace): void {
    this.step = { sheet, place, actions: [] };
  }

  /** Ends the step. Tells whether anything has changed in it. */
  end(): boolean {
    if (!this.step.actions.length) return false;
    this.past.push(this.step);
    this.future = [];
    let count = 0;
    const tooMany = this.past.findLastIndex(({ actions }) => {
      for (const { size = 1 } of actions) count += size;
      return count > MOST_CELLS;
    });
    // However large the last one is, there is a way back.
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

  /** Puts what was row `order[i]` into row `first + i`. */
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

  /** `lost` tells whether a line that goes held anything, `row` what its file said of it. */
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

  /** Moves rows or columns, with all that lies on them or refers to them. */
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
   * Takes cells, perhaps from another sheet, and lays them down from `place` on, with all that belongs to them or names them.
   * Where that can't be done, it answers a text that says why.
   */
  moveCells(from: BookSheet, cut: Area, place: CellPlace): string | undefined {
    const { sheet: to } = this.step;
    const steps = { c: place.c - cut.from.c, r: place.r - cut.from.r };
    const pasted = shifted(cut, steps);
    const isFar = from !== to;
    if (!isFar && !steps.c && !steps.r) return undefined;
    if (pasted.to.c >= MOST_COLUMNS || pasted.to.r >= MOST_ROWS) return 'Здесь не хватит места';
    const isTable = (area: Area) => {
      const now = from.moves.reduce<Area | null>((now, move) => now && movedArea(now, move), area);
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
      // A part of an array formula is one of its own. Only within its sheet a cell's place in the file says what it holds.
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

  /** Notes the move of cells in a sheet, and which of its cells are merged then. */
  private moveWith(sheet: BookSheet, move: CellMove, mergesAfter: () => BookSheet['merges']): void {
    const { merges } = sheet;
    const { edits } = sheet.cells;
    const after = mergesAfter();
    this.do(
      () => {
        sheet.moves.push(move);
        sheet.merges = after;
        if (edits) sheet.cells.edits = edits.moved(move);
        // A new sheet begins to count what changes: from now on, results of the file may hang on it.
        else sheet.cells.settle();
      },
      () => {
        sheet.moves.pop();
        sheet.merges = merges;
        sheet.cells.edits = edits;
      },
    );
  }

  /** Gives a sheet another name, in all formulas too. */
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

  /** Gives cells with a formula another one that means the same. */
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

  /** Takes the last step in one of these sheets back, and answers it. */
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

/** A new cell looks like the one before it, unless that belongs to a head of the table. */
const lookBetween = (before: Cell | undefined, next: Cell | undefined): Cell => lookOf(before?.b && !next?.b ? next : before);

function takeLast(steps: Step[], sheets: readonly BookSheet[]): Step | undefined {
  const at = steps.findLastIndex(({ sheet }) => sheets.includes(sheet));
  // What came from a sheet that is gone would go there again.
  if (at < 0 || (steps[at].other && !sheets.includes(steps[at].other))) return undefined;
  return steps.splice(at, 1)[0];
}
