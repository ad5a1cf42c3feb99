import type { Cell, LineMove, Move, RowOrder } from '../book';
import { fromFileFormula } from './fileform';
import { followed, type Reference, withReferences } from './references';

interface Moved {
  move: Move;
  /** Whether a reference names the sheet in which something has moved. */
  concerns: (reference: Reference) => boolean;
  /** The row that the formula has come to, if it is in that sheet; −1 in others. */
  row: number;
  /** Whether something stood in the row or column that was deleted. */
  lost: boolean;
}

type Follow = (reference: Reference) => { to: Reference | null; isChanged: boolean };

/** Rows or columns that come or go. */
function byLine(move: LineMove, lost: boolean): Follow {
  const { axis, at } = move;
  return (reference) => {
    const [a, b] = [reference.from[axis], reference.to[axis]];
    const covers = a === null || b === null || (at >= Math.min(a, b) && at <= Math.max(a, b));
    return { to: followed(reference, move), isChanged: lost && covers };
  };
}

/** Sorted rows: what a formula names among them goes along with its own row, as if it had been copied there. */
function byOrder({ first, order }: RowOrder, row: number): Follow {
  const isSorted = (r: number | null): r is number => r !== null && r >= first && r < first + order.length;
  const before = isSorted(row) ? order[row - first] : row;
  const carry = (corner: Reference['from']) => {
    const r = corner.holdsR || !isSorted(corner.r) ? null : corner.r + row - before;
    return isSorted(r) ? { ...corner, r } : corner;
  };
  return (reference) => {
    const { from, to } = reference;
    const isOwn = from.r === before && to.r === before && !from.holdsR && !to.holdsR;
    const touches = Math.max(from.r ?? first, to.r ?? first) >= first && Math.min(from.r ?? first, to.r ?? first) < first + order.length;
    const moves = row !== before && touches;
    return { to: moves ? { ...reference, from: carry(from), to: carry(to) } : reference, isChanged: touches && !isOwn };
  };
}

/**
 * The cell after rows or columns have moved: its formula names the same cells at their new places. When the values in them aren't
 * the same any more, the result that came with the file counts as an old one.
 */
export function afterMove(cell: Cell, { move, concerns, row, lost }: Moved): Cell {
  const follow = 'order' in move ? byOrder(move, row) : byLine(move, lost);
  let isChanged = false;
  const change = (reference: Reference): Reference | null => {
    if (!concerns(reference)) return reference;
    const followed = follow(reference);
    isChanged ||= followed.isChanged;
    return followed.to;
  };
  const { f = '', fileF, fileArray } = cell;
  const formula = withReferences(fileF ?? f, change);
  const array = fileArray && withReferences(fileArray, change);
  const old = isChanged ? 1 : cell.old;
  if (formula === (fileF ?? f) && array === fileArray && old === cell.old) return cell;
  return fileF === undefined ? { ...cell, f: formula } : { ...cell, old, f: fromFileFormula(formula), fileF: formula, fileArray: array };
}
