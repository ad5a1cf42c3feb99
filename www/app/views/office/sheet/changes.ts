import type { BookSheet, Cell, CellPlace } from '#office/book';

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

  put(c: number, r: number, cell: Cell | undefined): void {
    const { cells } = this.step.sheet;
    const before = cells.at(c, r);
    this.do(
      () => cells.put(c, r, cell),
      () => cells.put(c, r, before),
    );
  }

  insertRow(r: number): void {
    const { cells } = this.step.sheet;
    this.do(
      () => cells.insertRow(r),
      () => cells.deleteRow(r),
    );
  }

  insertCol(c: number): void {
    const { cells } = this.step.sheet;
    this.do(
      () => cells.insertCol(c),
      () => cells.deleteCol(c),
    );
  }

  deleteRow(r: number): void {
    const { cells } = this.step.sheet;
    const row = cells.rows()[cells.rowFrom(r)];
    if (row?.r === r) for (const c of [...row.cols]) this.put(c, r, undefined);
    this.do(
      () => cells.deleteRow(r),
      () => cells.insertRow(r),
    );
  }

  deleteCol(c: number): void {
    const { cells } = this.step.sheet;
    for (const { r } of cells.rows()) if (cells.at(c, r)) this.put(c, r, undefined);
    this.do(
      () => cells.deleteCol(c),
      () => cells.insertCol(c),
    );
  }

  /** Puts what was row `order[i]` into row `first + i`. */
  reorderRows(first: number, order: readonly number[]): void {
    const { cells } = this.step.sheet;
    const back: number[] = [];
    for (const [i, r] of order.entries()) back[r - first] = first + i;
    this.do(
      () => cells.reorderRows(first, order),
      () => cells.reorderRows(first, back),
    );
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

function takeLast(steps: Step[], sheets: readonly BookSheet[]): Step | undefined {
  const at = steps.findLastIndex(({ sheet }) => sheets.includes(sheet));
  return at < 0 ? undefined : steps.splice(at, 1)[0];
}
