import { type Area, type BookSheet, type Cell, type CellPlace, covers, type LineMove, overlap, type RowOrder } from '../book';
import { fromFileFormula } from './fileform';
import { areaOf, followed, hasNames, type Reference, stepped, withReferences } from './references';

/** Returns where a reference leads after a move, and whether the values there have changed. */
export type Follow = (reference: Reference) => { to: Reference | null; isChanged: boolean };

/** For inserted or removed rows and columns. `lost`: whether a removed one had any content. */
export function byLine(move: LineMove, lost: boolean): Follow {
  const { axis, at, by } = move;
  return (reference) => {
    const [a, b] = [reference.from[axis], reference.to[axis]];
    const covers = a === null || b === null || (at >= Math.min(a, b) && at <= Math.max(a, b));
    // Functions such as VLOOKUP count the columns of their range.
    const isWider = axis === 'c' && by > 0 && a !== null && b !== null && covers && at > Math.min(a, b);
    return { to: followed(reference, move), isChanged: isWider || (lost && covers) };
  };
}

/**
 * For sorted rows: references to them keep their distance to the formula's own row, as if it had been copied. `row` is the formula's new
 * row, or −1 on other sheets.
 */
export function byOrder({ first, order }: RowOrder, row: number): Follow {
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

/** Cells that were cut and pasted, perhaps on another sheet. */
export interface Passage {
  from: BookSheet;
  cut: Area;
  to: BookSheet;
  pasted: Area;
  steps: CellPlace;
  sheetOf: (name: string) => BookSheet | undefined;
  /** Whether some of the cells differ from the file. */
  isEdited: (area: Area) => boolean;
}

/** For moved cells: references follow them, ranges only as a whole. `home` is the former sheet of the formula, `now` the present one. */
export function byCells({ from, cut, to, pasted, steps, sheetOf, isEdited }: Passage, home: BookSheet, now: BookSheet): Follow {
  return (reference) => {
    const meant = reference.sheet === null ? home : sheetOf(reference.sheet);
    if (!meant) return { to: reference, isChanged: false };
    const area = areaOf(reference);
    const goes = meant === from && covers(cut, area);
    const sheet = goes ? to : meant;
    const isFar = reference.sheet !== null || sheet !== now;
    const next = goes ? stepped(reference, steps) : reference;
    return {
      to: isFar && sheet.name !== reference.sheet ? { ...next, sheet: sheet.name } : next,
      isChanged: goes ? isEdited(area) : (meant === from && overlap(area, cut)) || (meant === to && overlap(area, pasted)),
    };
  };
}

/**
 * A cell after a move, with its references updated. If the values behind them have changed, the result from the file counts as old.
 * `touches`: whether values were added or removed at all, since named areas may have lost some.
 */
export function afterMove(cell: Cell, follow: Follow, touches: boolean): Cell {
  const { f = '', fileF, fileArray } = cell;
  let isChanged = touches && fileF !== undefined && hasNames(fileF);
  const change = (reference: Reference): Reference | null => {
    const followed = follow(reference);
    isChanged ||= followed.isChanged;
    return followed.to;
  };
  const formula = withReferences(fileF ?? f, change);
  const array = fileArray && withReferences(fileArray, change);
  const old = isChanged ? 1 : cell.old;
  if (formula === (fileF ?? f) && array === fileArray && old === cell.old) return cell;
  return fileF === undefined ? { ...cell, f: formula } : { ...cell, old, f: fromFileFormula(formula), fileF: formula, fileArray: array };
}
