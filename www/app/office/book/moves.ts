import { type CellPlace, MOST_COLUMNS, MOST_ROWS } from './address';
import type { BookSheet } from './book';

/** A row or column that comes in at `at`, or with −1 the one there that goes. */
export interface LineMove {
  axis: 'r' | 'c';
  at: number;
  by: 1 | -1;
}

/** Rows that have changed places: what was row `order[i]` is now row `first + i`. `order` names every row from `first` on once. */
export interface RowOrder {
  first: number;
  order: readonly number[];
  /** The new number of each of them. */
  places: ReadonlyMap<number, number>;
}

export const rowOrder = (first: number, order: readonly number[]): RowOrder => ({
  first,
  order,
  places: new Map(order.map((r, i) => [r, first + i])),
});

/** Cells that somebody has cut out and put elsewhere. Between two sheets, each of them has its half of the move. */
export interface CellMove {
  /** By how many columns and rows they went. */
  steps: CellPlace;
  /** Where they were, unless they come from another sheet. */
  cut?: Area;
  /** Where they are, unless they went to another sheet. */
  pasted?: Area;
  /** The other sheet that they went to, and how many moves it had seen by then. Without a sheet, it has gone. */
  into?: { sheet?: BookSheet; since: number };
}

export type Move = LineMove | RowOrder | CellMove;

type Span = readonly [first: number, last: number];

/** Where rows or columns are after a move of that axis; null when nothing is left of them. */
export function movedSpan([first, last]: Span, { axis, at, by }: LineMove): Span | null {
  const most = axis === 'r' ? MOST_ROWS : MOST_COLUMNS;
  if (by < 0) return first === at && last === at ? null : [first > at ? first - 1 : first, last >= at ? last - 1 : last];
  const start = first >= at ? first + 1 : first;
  return start < most ? [start, Math.min(last >= at ? last + 1 : last, most - 1)] : null;
}

/** Where something is that lies over rows or columns. On one that goes, it comes to the next one. */
export function spanAfter(span: Span, axis: LineMove['axis'], moves: readonly Move[]): Span {
  let now = span;
  for (const move of moves) if ('axis' in move && move.axis === axis) now = movedSpan(now, move) ?? now;
  return now;
}

/** A rectangle of cells. */
export interface Area {
  from: CellPlace;
  to: CellPlace;
}

/** Whether all cells of the second area belong to the first one. */
export const covers = (area: Area | undefined, { from, to }: Area): boolean =>
  !!area && from.c >= area.from.c && to.c <= area.to.c && from.r >= area.from.r && to.r <= area.to.r;

export const overlap = (a: Area, b: Area): boolean => a.from.c <= b.to.c && a.to.c >= b.from.c && a.from.r <= b.to.r && a.to.r >= b.from.r;

const stepped = ({ c, r }: CellPlace, steps: CellPlace): CellPlace => ({ c: c + steps.c, r: r + steps.r });

export const shifted = ({ from, to }: Area, steps: CellPlace): Area => ({ from: stepped(from, steps), to: stepped(to, steps) });

/**
 * Where what lies on these cells is after a move: what lies in one row goes along with it, and on cells that are cut with them.
 * What lay where they come to is gone, and what lay on cells that go to another sheet stays behind.
 */
export function movedArea({ from, to }: Area, move: Move): Area | null {
  if ('steps' in move) {
    if (covers(move.cut, { from, to })) return move.into ? { from, to } : shifted({ from, to }, move.steps);
    return covers(move.pasted, { from, to }) ? null : { from, to };
  }
  if ('order' in move) {
    const r = from.r === to.r ? (move.places.get(from.r) ?? from.r) : null;
    return r === null ? { from, to } : { from: { c: from.c, r }, to: { c: to.c, r } };
  }
  const { axis } = move;
  const span = movedSpan([from[axis], to[axis]], move);
  return span && { from: { ...from, [axis]: span[0] }, to: { ...to, [axis]: span[1] } };
}

/** What is known for some of the columns, after a move. */
export function movedColumns<T>(columns: ReadonlyMap<number, T>, { at, by }: Pick<LineMove, 'at' | 'by'>): Map<number, T> {
  const moved = new Map<number, T>();
  for (const [c, one] of columns) if (by > 0 || c !== at) moved.set(c >= at ? c + by : c, one);
  return moved;
}
