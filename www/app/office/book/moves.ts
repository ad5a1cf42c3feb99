import { type CellPlace, MOST_COLUMNS, MOST_ROWS } from './address';
import type { BookSheet } from './book';

/** A row or column inserted at `at`, or with −1 removed from there. */
export interface LineMove {
  axis: 'r' | 'c';
  at: number;
  by: 1 | -1;
}

/** Sorted rows: the former row `order[i]` is now row `first + i`. `order` has every row from `first` on once. */
export interface RowOrder {
  first: number;
  order: readonly number[];
  places: ReadonlyMap<number, number>;
}

export const rowOrder = (first: number, order: readonly number[]): RowOrder => ({
  first,
  order,
  places: new Map(order.map((r, i) => [r, first + i])),
});

/** Cells that were cut and pasted. Between two sheets, each sheet has its half of the move. */
export interface CellMove {
  /** By how many columns and rows they moved. */
  steps: CellPlace;
  /** Their former place, unless they came from another sheet. */
  cut?: Area;
  /** Their new place, unless they went to another sheet. */
  pasted?: Area;
  /** The sheet to which they went, and how many moves it had at that time. `sheet` is missing when it was deleted. */
  into?: { sheet?: BookSheet; since: number };
}

export type Move = LineMove | RowOrder | CellMove;

type Span = readonly [first: number, last: number];

/** The place of rows or columns after a move on that axis. Null when all of them were removed. */
export function movedSpan([first, last]: Span, { axis, at, by }: LineMove): Span | null {
  const most = axis === 'r' ? MOST_ROWS : MOST_COLUMNS;
  if (by < 0) return first === at && last === at ? null : [first > at ? first - 1 : first, last >= at ? last - 1 : last];
  const start = first >= at ? first + 1 : first;
  return start < most ? [start, Math.min(last >= at ? last + 1 : last, most - 1)] : null;
}

/** The place of something that lies over rows or columns. If they were removed, it lies on the next ones. */
export function spanAfter(span: Span, axis: LineMove['axis'], moves: readonly Move[]): Span {
  let now = span;
  for (const move of moves) if ('axis' in move && move.axis === axis) now = movedSpan(now, move) ?? now;
  return now;
}

export interface Area {
  from: CellPlace;
  to: CellPlace;
}

/** Whether the second area lies completely in the first one. */
export const covers = (area: Area | undefined, { from, to }: Area): boolean =>
  !!area && from.c >= area.from.c && to.c <= area.to.c && from.r >= area.from.r && to.r <= area.to.r;

export const overlap = (a: Area, b: Area): boolean => a.from.c <= b.to.c && a.to.c >= b.from.c && a.from.r <= b.to.r && a.to.r >= b.from.r;

const stepped = ({ c, r }: CellPlace, steps: CellPlace): CellPlace => ({ c: c + steps.c, r: r + steps.r });

export const shifted = ({ from, to }: Area, steps: CellPlace): Area => ({ from: stepped(from, steps), to: stepped(to, steps) });

/**
 * The place of an area after a move. It goes along with cells that are cut if all of it lies on them, and is gone where cells are pasted
 * over it. If its cells go to another sheet, it stays.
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

/** The present place of some cells of the file. */
export const areaAfter = (area: Area | null, moves: readonly Move[]): Area | null =>
  moves.reduce<Area | null>((now, move) => now && movedArea(now, move), area);

/** Moves a map of columns after one was inserted or removed. */
export function movedColumns<T>(columns: ReadonlyMap<number, T>, { at, by }: Pick<LineMove, 'at' | 'by'>): Map<number, T> {
  const moved = new Map<number, T>();
  for (const [c, one] of columns) if (by > 0 || c !== at) moved.set(c >= at ? c + by : c, one);
  return moved;
}
