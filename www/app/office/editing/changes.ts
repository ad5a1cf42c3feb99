import {
  type BookSheet,
  type Cell,
  type CellPlace,
  type LineMove,
  lookOf,
  type Move,
  movedArea,
  movedColumns,
  type RowInFile,
  rowOrder,
} from '../book';
import { afterMove, type Reference, withReferences } from '../formula';

interface Action {
  redo(): void;
  undo(): void;
}

/** What one command of the user's has done, and where. */
interface Step {
  sheet: BookSheet;
  place: CellPlace;
  actions: Action[];
}

/** Each action takes room, and there is one for every cell. Beyond this number the oldest steps are forgotten. */
const MOST_ACTIONS = 300_000;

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
    const tooMany = this.past.findLastIndex(({ actions }) => (count += actions.length) > MOST_ACTIONS);
    this.past.splice(0, tooMany + 1);
    return true;
  }

  private do(redo: () => void, undo: () => void): void {
    this.step.actions.push({ redo, undo });
    redo();
  }

  put(c: number, r: number, cell: Cell | undefined, { cells } = this.step.sheet, follows = false): void {
    const before = cells.at(c, r);
    this.do(
      () => cells.put(c, r, cell, follows),
      () => cells.put(c, r, before, follows),
    );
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
  private move(move: Move, redo: () => void, undo: () => void, lost = false): void {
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
      const concerns = (reference: Reference) => (reference.sheet === null ? isOwn : reference.sheet.toLowerCase() === name);
      return afterMove(cell, { move, concerns, row: isOwn ? row : -1, lost });
    });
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
  private rewrite(change: (cell: Cell, sheet: BookSheet, r: number) => Cell): void {
    for (const sheet of this.sheets) {
      for (const { r, cols, cells } of sheet.cells.rows()) {
        for (const [i, cell] of cells.entries()) {
          const next = cell.f ? change(cell, sheet, r) : cell;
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
  return at < 0 ? undefined : steps.splice(at, 1)[0];
}
