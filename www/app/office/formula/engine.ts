import { type BookSheet, type Cell, type CellPlace, type Cells, parseAddr } from '../book';
import { ERRORS, Failure, fail, isUnknown } from './errors';
import { evaluate, type Inputs } from './evaluate';
import { simplified } from './foreign';
import { AS_IN_FILE, CHANGED, type Difference, type Formula, OPEN, TIMELY } from './formula';
import { first } from './lists';
import { type Origins, withoutNames } from './origins';
import { type Node, type Parsed, parse } from './parser';
import { PerCell } from './percell';
import { Range, type RangeSource } from './range';
import { RangeIndex } from './rangeindex';
import { type Scalar, tidy } from './values';

/** Computes the values of a sheet. After a change of its cells, only those that depend on them are computed again. */
export interface SheetEngine {
  /** The value at an address such as "B2". */
  value(address: string): Scalar;
  /** The value by column and row, both from 0. */
  at(c: number, r: number): Scalar;
  /** Like `at`, but returns undefined if it isn't ready by `deadline` (of `performance.now()`). The next call goes on from there. */
  atBy(deadline: number, c: number, r: number): Scalar | undefined;
  /** Whether the value is another program's result, which can't be computed here. */
  isFromFile(c: number, r: number): boolean;
  /** Whether the value depends on something that only other programs can compute, and must compute again. */
  isOpen(c: number, r: number): boolean;
  /** Forgets all results. */
  reset(): void;
}

/** `sheets` are all sheets of the book, which formulas may refer to. */
export const makeEngine = (sheet: BookSheet, sheets: readonly BookSheet[] = [sheet]): SheetEngine => new Engines(sheets).of(sheet);

/** Computes the sheets of a book, each when it is first needed. After a sheet was added, removed or renamed, make new engines. */
export class Engines {
  /** The formulas that must be computed before the present one. */
  wanted: Formula[] = [];
  /** Whether any cell differs from the file. */
  hasEdits = false;
  private readonly engines = new Map<BookSheet, Engine>();
  private readonly origins: Origins;
  private seen = -1;

  constructor(
    private readonly sheets: readonly BookSheet[],
    private readonly names: ReadonlyMap<string, string> = new Map(),
  ) {
    this.origins = new Map(sheets.map((sheet) => [(sheet.part?.name ?? sheet.name).toLowerCase(), sheet]));
  }

  /** A formula with cell addresses in place of the file's names. */
  plain({ text, r }: Formula): string {
    return this.names.size ? withoutNames(text, r, this.names, this.origins) : text;
  }

  of(sheet: BookSheet): Engine {
    let engine = this.engines.get(sheet);
    if (!engine) this.engines.set(sheet, (engine = new Engine(sheet.cells, this)));
    return engine;
  }

  named(name: string): Engine | undefined {
    const sheet = this.sheets.find((sheet) => sheet.name.toLowerCase() === name.toLowerCase());
    return sheet && this.of(sheet);
  }

  get isTimely(): boolean {
    for (const { timely } of this.engines.values()) if (timely.size) return true;
    return false;
  }

  /** Updates all sheets after changes. */
  catchUp(): void {
    let versions = 0;
    for (const { cells } of this.sheets) versions += cells.version;
    if (versions === this.seen) return;
    this.seen = versions;
    this.hasEdits = this.sheets.some(({ cells }) => cells.edits?.any());
    for (const engine of this.engines.values()) engine.catchUp();
  }

  reset(): void {
    for (const engine of this.engines.values()) engine.clear();
  }

  forgetResults(): void {
    for (const engine of this.engines.values()) engine.forgetResults();
  }
}

const UNKNOWN: Node = { kind: 'fail', error: ERRORS.name };

/** Thrown when a formula needs the results of others first. */
const WAIT = { reason: 'The formulas in `wanted` come first' };

/** The most formulas that one waits for at a time. */
const MAX_WANTED = 64;

/** If a change affects more cells than this, all results are forgotten: that is faster than finding them. */
const MAX_TOUCHED = 20_000;

/** Reading the clock takes time, so it is read only after so many steps. */
const STEPS_BETWEEN_LOOKS = 64;

/** The result in the file. */
const storedIn = ({ v }: Cell): Scalar | undefined => (v === 'TRUE' || v === 'FALSE' ? v === 'TRUE' : v);

/** Interrupts a computation. Other cells may need the same formulas meanwhile, so they no longer count as running. */
function pause(asked: Formula, waiting: Formula[]): undefined {
  asked.paused = { waiting, running: waiting.filter(({ running }) => running) };
  for (const formula of waiting) formula.running = false;
}

/** The formulas of an interrupted computation. Each waits for those behind it. */
function resume(asked: Formula): Formula[] {
  const { waiting, running } = asked.paused ?? { waiting: [asked], running: [] };
  asked.paused = undefined;
  for (const formula of running) formula.running = formula.result === undefined;
  return waiting;
}

export class Engine implements SheetEngine, Inputs, RangeSource {
  private formulas = new PerCell<Formula>();
  /** The formulas that refer to a single cell. Those that refer to a range are in `Range.users`. */
  private users = new PerCell<Formula[]>();
  private ranges = new Map<string, Range>();
  private index = new RangeIndex();
  /** Formulas whose results change with time. */
  readonly timely = new Set<Formula>();
  private seen: number;

  constructor(
    readonly cells: Cells,
    private readonly book: Engines,
  ) {
    this.seen = cells.version;
  }

  value(address: string): Scalar {
    const place = parseAddr(address);
    return place ? this.at(place.c, place.r) : '';
  }

  at(c: number, r: number): Scalar {
    return this.atBy(Infinity, c, r)!;
  }

  atBy(deadline: number, c: number, r: number): Scalar | undefined {
    this.book.catchUp();
    const cell = this.cells.at(c, r);
    if (!cell?.f) return cell?.v ?? '';
    const formula = this.formulaAt(c, r, cell.f);
    return formula.result ?? this.compute(formula, deadline);
  }

  isFromFile(c: number, r: number): boolean {
    return !!this.formulas.get(c, r)?.isFromFile;
  }

  isOpen(c: number, r: number): boolean {
    return !!((this.formulas.get(c, r)?.differs ?? AS_IN_FILE) & OPEN);
  }

  reset(): void {
    this.book.reset();
  }

  clear(): void {
    this.formulas = new PerCell();
    this.users = new PerCell();
    this.ranges.clear();
    this.index = new RangeIndex();
    this.timely.clear();
  }

  private formulaAt(c: number, r: number, text: string): Formula {
    let formula = this.formulas.get(c, r);
    if (formula?.text !== text) {
      formula = { home: this, c, r, text, result: undefined, running: false };
      this.formulas.set(c, r, formula);
    }
    return formula;
  }

  /** Waiting formulas are kept in a list instead of the call stack, so that a chain of any length works. */
  private compute(asked: Formula, deadline: number): Scalar | undefined {
    const waiting = resume(asked);
    const { wanted } = this.book;
    for (let steps = 1; waiting.length; steps++) {
      if (steps % STEPS_BETWEEN_LOOKS === 0 && performance.now() > deadline) return pause(asked, waiting);
      const formula = waiting[waiting.length - 1];
      if (formula.result === undefined) {
        formula.running = true;
        formula.result = formula.home.attempt(formula);
        if (formula.result === undefined) {
          while (wanted.length) waiting.push(wanted.pop()!);
          continue;
        }
        formula.running = false;
      }
      waiting.pop();
    }
    return asked.result;
  }

  /** The result of a formula, or undefined when it must wait for those in `wanted`. */
  private attempt(formula: Formula): Scalar | undefined {
    this.book.wanted.length = 0;
    formula.isFromFile = false;
    try {
      const parsed = formula.parsed === undefined ? this.read(formula) : formula.parsed;
      const kept = this.resultInFile(formula, parsed);
      if (kept !== undefined && !formula.differs) return kept;
      const cell = this.cells.at(formula.c, formula.r);
      const isForeign = cell?.fileF !== undefined;
      const result = this.evaluate(isForeign && parsed?.perCell ? null : parsed);
      formula.isFromFile = kept !== undefined && isUnknown(result);
      if (formula.isFromFile) return kept;
      formula.differs = this.difference(parsed, !!cell?.old) | (isForeign && isUnknown(result) ? OPEN : AS_IN_FILE);
      // An outdated result is better than none.
      return isForeign && isUnknown(result) && result !== ERRORS.value ? (storedIn(cell) ?? result) : result;
    } catch (reason) {
      if (reason === WAIT) return undefined;
      throw reason;
    }
  }

  private evaluate(parsed: Parsed | null): Scalar {
    try {
      const value = evaluate(parsed?.tree ?? UNKNOWN, this);
      return typeof value === 'number' ? tidy(value) : first(value);
    } catch (reason) {
      if (reason === WAIT) throw reason;
      return reason instanceof Failure ? reason.text : ERRORS.syntax;
    }
  }

  /**
   * The result in the file, perhaps of functions that only other programs know. Undefined once anything has changed that the formula
   * depends on.
   */
  private resultInFile(formula: Formula, parsed: Parsed | null): Scalar | undefined {
    const cell = this.cells.at(formula.c, formula.r);
    if (cell?.fileF === undefined) return undefined;
    if (parsed) this.await(parsed);
    formula.differs = this.difference(parsed, !!cell.old);
    if (formula.differs & CHANGED || cell.v === undefined) return undefined;
    formula.isFromFile = formula.differs === AS_IN_FILE;
    return storedIn(cell);
  }

  /** Computes everything that a formula refers to. Only then does it notice changes. */
  private await({ cells, ranges }: Parsed): void {
    try {
      for (const { c, r, of } of cells) (of ?? this).cell(c, r);
      for (const range of ranges) range.source.prepare(range);
    } catch (reason) {
      // A formula may refer to its own cell, as in ROW(A1).
      if (reason === WAIT) throw reason;
    }
  }

  /** What has changed since the file was saved, among everything that a formula depends on. Its references must have been computed. */
  private difference(parsed: Parsed | null, old = false): Difference {
    const { hasEdits, isTimely } = this.book;
    if (!hasEdits && !isTimely && !old) return AS_IN_FILE;
    if (!parsed || parsed.isPart) return hasEdits || old ? CHANGED : AS_IN_FILE;
    let difference = (parsed.timely ? TIMELY : AS_IN_FILE) | (old ? CHANGED : AS_IN_FILE);
    for (const place of parsed.cells) difference |= (place.of ?? this).differenceAt(place);
    for (const range of parsed.ranges) difference |= range.source.differenceIn(range);
    return difference;
  }

  private differenceAt(place: CellPlace): Difference {
    return this.cells.edits?.at(place) ? CHANGED : (this.formulas.get(place.c, place.r)?.differs ?? AS_IN_FILE);
  }

  differenceIn(range: Range): Difference {
    if (range.differs !== undefined) return range.differs;
    const { from, to } = range;
    // In a column of running totals, the range without its last row is known already.
    const shorter = to.r > from.r ? this.knownRange(from, { c: to.c, r: to.r - 1 })?.differs : undefined;
    let difference = (shorter ?? AS_IN_FILE) | (this.cells.edits?.within(from, to) ? CHANGED : AS_IN_FILE);
    range.findCell(
      (cell, c, r) => {
        if (cell.f) difference |= this.formulas.get(c, r)?.differs ?? AS_IN_FILE;
        return difference === (CHANGED | TIMELY | OPEN);
      },
      shorter === undefined ? from.r : to.r,
    );
    range.differs = difference;
    return difference;
  }

  /** Null when the formula can't be parsed. */
  private parse(formula: Formula): Parsed | null {
    const readable = simplified(this.book.plain(formula));
    try {
      const parsed = parse(readable.text, {
        range: (a, b, of) => (of ?? this).rangeBetween(a, b),
        sheet: (name) => this.book.named(name),
      });
      return readable.whole ? parsed : { ...parsed, tree: UNKNOWN, isPart: readable.lacks };
    } catch {
      return null;
    }
  }

  private read(formula: Formula): Parsed | null {
    const parsed = this.parse(formula);
    formula.parsed = parsed;
    if (!parsed) {
      // A formula that can't be parsed may depend on anything, so it is computed after every change.
      this.timely.add(formula);
      return null;
    }
    const { cells, ranges, timely } = parsed;
    for (const { c, r, of } of cells) {
      const all = (of ?? this).users;
      const users = all.get(c, r);
      if (users) users.push(formula);
      else all.set(c, r, [formula]);
    }
    for (const range of ranges) range.users.push(formula);
    if (timely) this.timely.add(formula);
    return parsed;
  }

  // Used by formulas while they are computed

  cell(c: number, r: number): Scalar {
    const cell = this.cells.at(c, r);
    if (!cell?.f) return cell?.v ?? '';
    const formula = this.formulaAt(c, r, cell.f);
    if (formula.result !== undefined) return formula.result;
    if (formula.running) return fail('cycle');
    this.book.wanted.push(formula);
    throw WAIT;
  }

  isEmpty(c: number, r: number): boolean {
    return !this.cells.at(c, r)?.f;
  }

  prepare(range: Range): void {
    if (!range.used) range.use();
    if (range.readyTo > range.to.r) return;
    const { wanted } = this.book;
    range.findCell((cell, c, r) => {
      const formula = cell.f ? this.formulaAt(c, r, cell.f) : null;
      if (!formula || formula.result !== undefined) return false;
      if (formula.running) fail('cycle');
      if (!wanted.length) range.readyTo = r;
      return wanted.push(formula) === MAX_WANTED;
    }, range.readyTo);
    if (wanted.length) throw WAIT;
    range.readyTo = range.to.r + 1;
  }

  valueOf(cell: Cell | undefined, c: number, r: number): Scalar {
    return cell?.f ? this.formulaAt(c, r, cell.f).result! : (cell?.v ?? '');
  }

  knownRange(from: CellPlace, to: CellPlace): Range | undefined {
    return this.ranges.get(`${from.c},${from.r},${to.c},${to.r}`);
  }

  private rangeBetween(a: CellPlace, b: CellPlace): Range {
    const from = { c: Math.min(a.c, b.c), r: Math.min(a.r, b.r) };
    const to = { c: Math.max(a.c, b.c), r: Math.max(a.r, b.r) };
    const known = this.knownRange(from, to);
    if (known) return known;
    const range = new Range(from, to, this);
    this.ranges.set(`${from.c},${from.r},${to.c},${to.r}`, range);
    this.index.add(range);
    return range;
  }

  // After changes of the sheet

  catchUp(): void {
    if (this.seen === this.cells.version) return;
    const changed = this.cells.changedSince(this.seen);
    this.seen = this.cells.version;
    if (!changed) return this.reset();
    const touched = [...changed];
    for (const formula of this.timely) this.outdate(formula, touched);
    this.spread(touched);
  }

  /** Forgets all results that depend on the cells in `touched` (column, row, column, row …). */
  private spread(touched: number[]): void {
    let steps = 0;
    for (let i = 0; i < touched.length; i += 2) {
      const [c, r] = [touched[i], touched[i + 1]];
      for (const formula of this.users.get(c, r) ?? []) this.outdate(formula, touched);
      const ranges = this.index.covering(c, r);
      for (const range of ranges) {
        if (!range.used) continue;
        range.forget();
        for (const formula of range.users) this.outdate(formula, touched);
      }
      steps += ranges.length + 1;
      if (Math.max(steps, touched.length) > MAX_TOUCHED) return this.book.forgetResults();
    }
  }

  private outdate(formula: Formula, touched: number[]): void {
    if (formula.result === undefined) return;
    formula.result = undefined;
    if (formula.home === this) touched.push(formula.c, formula.r);
    else formula.home.spread([formula.c, formula.r]);
  }

  forgetResults(): void {
    this.formulas.forEach((formula) => {
      formula.result = undefined;
    });
    for (const range of this.ranges.values()) range.forget();
  }
}
