import { blocksIn, type Context, contextInside } from '../write/blocks';
import { elementOf, type Group, groupsOf, isTable, joinHalves, textOf } from './signs';

/**
 * What stands on a sheet, and for each piece of the file the one place that is this piece. Whatever else bears its name, as after
 * copying, is only like it.
 */
export class Sheet {
  /** What the whole sheet and each of its cells holds. */
  readonly contents = new Map<HTMLElement, readonly Group[]>();
  private owners = new Map<string, Group | HTMLElement>();

  constructor(readonly root: HTMLElement) {
    this.read(root, { format: {} });
    for (const [box, groups] of this.contents) this.contents.set(box, joinHalves(groups, this.isOwn));
  }

  /** What all names of one document begin with. */
  get key(): string | undefined {
    const [name] = this.owners.keys();
    return name?.split('-')[0];
  }

  in(box: HTMLElement): readonly Group[] {
    return this.contents.get(box)!;
  }

  has(mark: string): boolean {
    return this.owners.has(mark);
  }

  group(mark: string): Group {
    return this.owners.get(mark) as Group;
  }

  element(mark: string): HTMLElement {
    const owner = this.owners.get(mark)!;
    return owner instanceof Element ? owner : elementOf(owner.blocks[0]);
  }

  isOwn = (one: Group | HTMLElement): boolean => {
    const mark = nameOf(one);
    return !!mark && this.owners.get(mark) === one;
  };

  private read(box: HTMLElement, context: Context): void {
    const groups = groupsOf(blocksIn(box, context));
    this.contents.set(box, groups);
    for (const group of groups) {
      this.claim(group.mark, group);
      const [{ within, context: around }] = group.blocks;
      if (!isTable(within)) continue;
      for (const row of rowsOf(within)) {
        // What is in a new table is new, but for the texts in its cells.
        if (group.mark) this.claim(row.dataset.from, row);
        for (const cell of row.cells) {
          if (group.mark) this.claim(cell.dataset.from, cell);
          this.read(cell, contextInside(cell, around));
        }
      }
    }
  }

  /** The first one is the piece itself, unless it is only what was left of it when somebody cut its text out. */
  private claim(mark: string | undefined, one: Group | HTMLElement): void {
    if (!mark) return;
    const owner = this.owners.get(mark);
    if (!owner || (isBlank(owner) && !isBlank(one))) this.owners.set(mark, one);
  }
}

export const nameOf = (one: Group | HTMLElement): string | undefined => (one instanceof Element ? one.dataset.from : one.mark);

const isBlank = (one: Group | HTMLElement): boolean =>
  one instanceof Element
    ? !one.textContent!.trim() && !one.querySelector('img')
    : !isTable(one.blocks[0].within) && !textOf(one).signs.length;

/** The rows of a table that have cells: the format knows no others. */
export const rowsOf = (table: HTMLTableElement): HTMLTableRowElement[] => [...table.rows].filter(({ cells }) => cells.length);
