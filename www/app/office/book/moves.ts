import { type CellPlace, MOST_COLUMNS, MOST_ROWS } from './address';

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

export type Move = LineMove | RowOrder;

type Span = readonly [first: number, last: number];

/** Where rows or columns are after a move of that axis; null when nothing is left of them. */
export function movedSpan([first, last]: Span, { axis, at, by }: LineMove): Span | null {
  const most = axis === 'r' ? MOST_ROWS : MOST_COLUMNS;
  if (by < 0) return first === at && last === at ? null : [first > at ? first - 1 : first, last >= at ? last - 1 : last];
  const start = first >= at ? first + 1 : first;
  return start < most ? [start, Math.min(last >= at ? last + 1 : last, most - 1)] : null;
}

/** A rectangle of cells. */
export interface Area {
  from: CellPlace;
  to: CellPlace;
}

/** Where what lies on these cells is after a move: what lies in one row goes along with it. */
export function movedArea({ from, to }: Area, move: Move): Area | null {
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
