import { addr, type CellPlace } from '#office/book';

/** A rectangle of cells, including `right` and `bottom`. */
export interface Area {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export const areaBetween = (a: CellPlace, b: CellPlace): Area => ({
  left: Math.min(a.c, b.c),
  top: Math.min(a.r, b.r),
  right: Math.max(a.c, b.c),
  bottom: Math.max(a.r, b.r),
});

/** The selected cells: the rectangle between the active cell and `corner`. */
export class Selection {
  active: CellPlace = { c: 0, r: 0 };
  /** The opposite corner; null when only the active cell is selected. */
  corner: CellPlace | null = null;

  get area(): Area {
    return areaBetween(this.active, this.corner ?? this.active);
  }

  /** Makes a cell active. With `extend`, the selection grows to it from where it began. */
  select(active: CellPlace, extend = false): void {
    this.corner = extend ? (this.corner ?? this.active) : null;
    this.active = active;
  }

  selectBetween(active: CellPlace, corner: CellPlace): void {
    this.active = active;
    this.corner = corner;
  }
}

export const isSingle = ({ left, top, right, bottom }: Area): boolean => left === right && top === bottom;

/** "B2" or "B2:D9" */
export function areaName(area: Area): string {
  const first = addr(area.left, area.top);
  return isSingle(area) ? first : `${first}:${addr(area.right, area.bottom)}`;
}
