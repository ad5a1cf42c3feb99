import { blocksIn, type Context, contextInside } from '../write/blocks';
import { elementOf, type Group, groupsOf, isTable, joinHalves, textOf } from './signs';

/**
 * The content of the editor, by the marks (`data-from`) of the file's elements. After copying, several elements have the same mark: one of
 * them owns it, the others count as copies.
 */
export class Sheet {
  /** The blocks of the whole sheet, and of each cell. */
  readonly contents = new Map<HTMLElement, readonly Group[]>();
  private owners = new Map<string, Group | HTMLElement>();

  constructor(readonly root: HTMLElement) {
    this.read(root, { format: {} });
    for (const [box, groups] of this.contents) this.contents.set(box, joinHalves(groups, this.isOwn));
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
        // A new table has new rows and cells, but the texts in them may come from the file.
        if (group.mark) this.claim(row.dataset.from, row);
        for (const cell of row.cells) {
          if (group.mark) this.claim(cell.dataset.from, cell);
          this.read(cell, contextInside(cell, around));
        }
      }
    }
  }

  /** The first element with a mark owns it, unless it is empty because its text was cut out. */
  private claim(mark: string | undefined, one: Group | HTMLElement): void {
    if (!mark) return;
    const owner = this.owners.get(mark);
    if (!owner || (isBlank(owner) && !isBlank(one))) this.owners.set(mark, one);
  }
}

export const nameOf = (one: Group | HTMLElement): string | undefined => (one instanceof Element ? one.dataset.from : one.mark);

const isBlank = (one: Group | HTMLElement): boolean =>
  one instanceof Element
    ? !one.textContent!.trim() && !one.querySelector('img, [data-for]')
    : !isTable(one.blocks[0].within) && !textOf(one).signs.length;

/** Rows without cells don't exist in Word files. */
export const rowsOf = (table: HTMLTableElement): HTMLTableRowElement[] => [...table.rows].filter(({ cells }) => cells.length);
