import { readZip } from '#common/zip';
import { boxAround } from '../read/boxes';
import { markedElements } from '../read/marks';
import { readSource, type Source } from '../read/source';
import { child, contents, descendants, property } from '../read/xml';
import { type Block, blocksIn, blockXml, type Context, contentXml } from '../write/blocks';
import { MIME } from '../write/package';
import type { Picture } from '../write/pictures';
import { increasing } from './increasing';
import { sameFormat } from './looks';
import { OpenedPackage } from './package';
import { sameContext, settle } from './properties';
import { type Group, groupsOf, textOf } from './signs';
import { another, changeText, type Shown } from './text';
import { unseenIn } from './unseen';
import { elementsOf, removeProperties, shell } from './xml';

/** A file that was opened, and the markup that the sheet had from it. */
export interface Opened {
  bytes: Uint8Array<ArrayBuffer>;
  markup: string;
  /** Gets what the user deleted without seeing it, in words. */
  lost: Set<string>;
}

const PLAIN: Context = { format: {} };

/** What was read from the file, by the names that it got there. Of several with one name the first is the one, the others are copies. */
function marked(root: HTMLElement, elements = new Map<string, HTMLElement>()): Map<string, HTMLElement> {
  const add = (element: Element | null) => {
    const mark = (element as HTMLElement | null)?.dataset.from;
    if (mark && !elements.has(mark)) elements.set(mark, element as HTMLElement);
  };
  for (const { kind, within } of blocksIn(root, PLAIN)) {
    if (kind !== 'table') {
      add(kind === 'line' ? within.closest('[data-from]') : within);
      continue;
    }
    const rows = rowsOf(within);
    if (rows.length) add(within);
    for (const row of rows) {
      add(row);
      for (const cell of row.cells) {
        add(cell);
        marked(cell, elements);
      }
    }
  }
  return elements;
}

/** The rows of a table that have cells: the format knows no others. */
const rowsOf = (table: HTMLTableElement): HTMLTableRowElement[] => [...table.rows].filter(({ cells }) => cells.length);

/** Compares the sheet with what it was at the beginning, and changes in the file only what was changed there. */
export class Change {
  private before: HTMLElement;
  private old: Map<string, HTMLElement>;
  private now: Map<string, HTMLElement>;
  /** What all names of this document begin with. */
  private key?: string;
  private source!: Source;
  private file!: OpenedPackage;
  private elements!: Map<string, Element>;
  private names!: Map<Element, string>;
  /** Elements of the file that a paragraph or table was taken out of. They may have none left, and need one. */
  private robbed = new Set<Element>();

  constructor(
    private sheet: HTMLElement,
    private opened: Opened,
  ) {
    this.before = sheet.cloneNode() as HTMLElement;
    this.before.innerHTML = opened.markup;
    this.old = marked(this.before);
    // Pieces that were pasted from another document bring its marks along. Here they are new.
    for (const element of sheet.querySelectorAll<HTMLElement>('[data-from]'))
      if (!this.old.has(element.dataset.from!)) delete element.dataset.from;
    this.now = marked(sheet);
    this.key = [...this.old.keys()][0]?.split('-')[0];
  }

  /** Whether an element of the sheet is as the file has it, and no copy. */
  isOld(element: Element): boolean {
    const around = element.closest<HTMLElement>('[data-from]');
    const mark = around?.dataset.from ?? '';
    return !!around && this.now.get(mark) === around && this.old.get(mark)!.isEqualNode(around);
  }

  async save(pictures: Map<Element, Picture>): Promise<Blob> {
    this.opened.lost.clear();
    if (this.isNothing()) return new Blob([this.opened.bytes], { type: MIME });
    const files = readZip(this.opened.bytes);
    this.source = await readSource(files, async () => 'data:');
    const { body } = this.source;
    this.elements = markedElements(body);
    this.names = new Map([...this.elements].map(([name, element]) => [element, name]));
    this.file = await OpenedPackage.open(files, body, pictures);
    this.fill(body, this.before, this.sheet);
    this.mendRobbed();
    return this.file.save(body.ownerDocument);
  }

  /** Whether all is as it was. The sheet has a line below a last table. */
  private isNothing(): boolean {
    const old = this.before.childNodes;
    const [filler, ...more] = [...this.sheet.childNodes].slice(old.length);
    return (
      !more.length &&
      (!filler || (filler as Element).outerHTML === '<p><br></p>') &&
      [...old].every((node, i) => node.isEqualNode(this.sheet.childNodes[i] ?? null))
    );
  }

  private markOf = (element: Element): string => `${this.key}-${this.names.get(element)}`;

  private elementOf(mark: string): Element {
    return this.elements.get(mark.slice(mark.indexOf('-') + 1))!;
  }

  /** Makes the content of the body or of a cell what it is on the sheet. */
  private fill(home: Element, before: HTMLElement, after: HTMLElement): void {
    const old = groupsOf(blocksIn(before, PLAIN)).filter(({ mark }) => mark);
    const now = groupsOf(blocksIn(after, PLAIN)).filter(({ blocks: [{ within }] }) => !isTable(within) || rowsOf(within).length);
    const places = new Map(old.map(({ mark }, i) => [mark, i]));
    const own = now.filter((group) => this.isOwn(group));
    const staying = new Set(
      increasing(
        own.filter(({ mark }) => places.has(mark)),
        ({ mark }) => places.get(mark)!,
      ),
    );
    const joined = this.joined(old, staying);

    const stays = [...staying].map(({ mark }) => this.elementOf(mark!));
    let last: Element | undefined;
    const put = (element: Element) => {
      // The last paragraph may be the last one of a text box. What follows on the sheet stands behind the box.
      const box = last && boxAround(last);
      if (box && (!stays[0] || boxAround(stays[0]) !== box)) last = box.closest('p')!;
      if (last) outermost(last, 'nextElementSibling').after(element);
      else if (stays[0]) outermost(stays[0], 'previousElementSibling').before(element);
      else home.insertBefore(element, [...home.children].find(({ localName }) => localName !== 'tcPr') ?? null);
      last = element;
    };
    for (const group of now) {
      const { mark } = group;
      if (staying.has(group)) stays.shift();
      if (!mark || !this.isOwn(group)) {
        if (group === now.at(-1) && last && isFiller(group, last)) continue;
        for (const element of mark ? this.copied(group) : this.written(group.blocks)) put(element);
        continue;
      }
      const element = this.elementOf(mark);
      // A paragraph can't be put into its own text box.
      if (!staying.has(group) && !(last && element.contains(last))) {
        this.take(element);
        put(element);
      }
      last = element;
      const [{ within }] = group.blocks;
      if (isTable(within)) {
        if (!this.old.get(mark)!.isEqualNode(within)) this.changeTable(element, within);
      } else {
        const was = old[places.get(mark)!] ?? this.groupOf(mark);
        for (const next of this.changed(element, was, group, joined.get(mark) ?? [])) {
          last.after(next);
          last = next;
        }
      }
    }
  }

  private isOwn({ mark, blocks: [{ kind, within }] }: Group): boolean {
    return !!mark && this.now.get(mark) === (kind === 'line' ? within.closest('[data-from]') : within);
  }

  /** A paragraph that was in another cell before. */
  private groupOf(mark: string): Group {
    const cell = this.old.get(mark)!.closest('td') ?? this.before;
    return groupsOf(blocksIn(cell, PLAIN)).find((group) => group.mark === mark)!;
  }

  /**
   * Paragraphs that are gone from the sheet, by those that may have taken their text: what is left of them goes there too. Tables
   * are gone as a whole.
   */
  private joined(old: readonly Group[], staying: Set<Group>): Map<string, Shown[]> {
    const left = new Set([...staying].map(({ mark }) => mark));
    const joined = new Map<string, Shown[]>();
    const texts = old.filter(({ mark, blocks }) => left.has(mark) && blocks[0].kind !== 'table');
    // Text moves only between paragraphs of the same text box, or of none.
    const takers = new Map(texts.toReversed().map(({ mark }) => [boxAround(this.elementOf(mark!)), mark!]));
    const isText = new Set(texts);
    for (const [i, group] of old.entries()) {
      const mark = group.mark!;
      const paragraph = this.elementOf(mark);
      if (isText.has(group)) takers.set(boxAround(paragraph), mark);
      if (this.now.has(mark)) continue;
      if (group.blocks[0].kind === 'table') {
        this.lose(paragraph);
        continue;
      }
      // Only the text at the ends of what was deleted can stand in another line now.
      const isAmidst = [old[i - 1], old[i + 1]].every((one) => one && !this.now.has(one.mark!));
      if (isAmidst && isPlain(paragraph)) {
        this.take(paragraph);
        continue;
      }
      const { signs } = textOf(group);
      // An empty line may carry things that the sheet doesn't show. Whoever deletes the line doesn't mean those.
      if (!signs.length && unseenIn(paragraph, this.source).length) continue;
      const taker = takers.get(boxAround(paragraph));
      const others = joined.get(taker ?? '');
      if (others) others.push({ paragraph, signs });
      else if (taker) joined.set(taker, [{ paragraph, signs }]);
      else this.lose(paragraph);
    }
    return joined;
  }

  /** Changes a paragraph, and gives those that now come after it. */
  private changed(paragraph: Element, was: Group, now: Group, joined: Shown[]): Element[] {
    if (!joined.length && sameBlocks(was.blocks, now.blocks)) return [];
    const [old, text] = [textOf(was), textOf(now)];
    const result = changeText([{ paragraph, signs: old.signs }, ...joined], text.signs, {
      source: this.source,
      file: this.file,
      lost: this.opened.lost,
      holdsShown: (element) => descendants(element, 'p').some((inner) => this.isShown(inner)),
    });
    for (const { paragraph: gone } of joined) this.take(gone);
    // Old programs have another copy of a text box, which would tell the old text.
    child(paragraph.closest('AlternateContent') ?? undefined, 'Fallback')?.remove();
    const contexts = [...text.contexts];
    return result.flatMap((one, i) => {
      if (Array.isArray(one)) return this.written(one);
      const context = contexts.shift();
      if (old.contexts[0] && context) settle(one, old.contexts[0], this.inList(context), this.file);
      return i ? [one] : [];
    });
  }

  private isShown(paragraph: Element): boolean {
    return this.now.has(this.markOf(paragraph));
  }

  /** A second paragraph or table like one of the file's: what the sheet doesn't show belongs to the first alone. */
  private copied(group: Group): Element[] {
    const [{ within }] = group.blocks;
    if (isTable(within)) {
      const table = shell(this.elementOf(group.mark!));
      this.changeTable(table, within);
      return [table];
    }
    const { signs, contexts } = textOf(group);
    const copy = another(this.elementOf(group.mark!));
    const result = changeText([{ paragraph: copy, signs: [] }], signs, {
      source: this.source,
      file: this.file,
      lost: this.opened.lost,
      holdsShown: () => false,
    });
    const was = textOf(this.groupOf(group.mark!)).contexts[0];
    if (was && contexts[0]) settle(copy, was, this.inList(contexts[0]), this.file);
    return result.flatMap((one) => (Array.isArray(one) ? this.written(one) : [one]));
  }

  /** New blocks, as any new document would have them. */
  private written(blocks: readonly Block[]): Element[] {
    const elements = blocks.flatMap((block) =>
      elementsOf(blockXml({ ...block, context: this.inList(block.context) } as Block, this.file), this.source.body),
    );
    for (const element of elements)
      for (const style of [...descendants(element, 'pStyle'), ...descendants(element, 'tblStyle')])
        style.setAttributeNS(element.namespaceURI, 'w:val', this.file.style(property(style.parentElement!, style.localName)!));
    return elements;
  }

  /** A new entry of a list that the file has belongs to that list. */
  private inList(context: Context): Context {
    const { item } = context;
    for (const entry of item?.list.children ?? []) {
      const mark = (entry as HTMLElement).dataset.from;
      const was = mark && this.old.get(mark)!.parentElement;
      const numbering = was && was.localName === item!.list.localName && child(child(this.elementOf(mark), 'pPr'), 'numPr');
      if (numbering) return { ...context, item: { ...item!, numbering: () => Number(property(numbering, 'numId')) } };
    }
    return context;
  }

  private changeTable(table: Element, now: HTMLTableElement): void {
    let above: Element | undefined;
    for (const [row, element] of this.arrange(table, rowsOf(now), (_, before) => newRow(before ?? elementsOf('<w:tr/>', table)[0]))) {
      const like = above ? cellsOf(above) : [];
      const make = (cell: HTMLTableCellElement) => this.newCell(cell, like.length === row.cells.length ? like[cell.cellIndex] : undefined);
      for (const [cell, content, isOld] of this.arrange(element, [...row.cells], make)) {
        const before = isOld && this.old.get(cell.dataset.from!);
        if (before && !before.isEqualNode(cell)) this.fill(content, before, cell);
      }
      above = element;
    }
  }

  /** Gives a table the rows of the sheet, or a row its cells. Those that are old stay as they are. */
  private *arrange<T extends HTMLElement>(
    parent: Element,
    now: readonly T[],
    make: (one: T, before?: Element) => Element,
  ): Generator<[one: T, element: Element, isOld: boolean]> {
    const names = new Set(now.map((one) => one.dataset.from));
    const parts = [...contents(parent)].filter(({ localName }) => /^t[rc]$/.test(localName));
    for (const part of parts) if (this.old.has(this.markOf(part)) && !names.has(this.markOf(part))) this.lose(part);
    let last: Element | undefined;
    for (const one of now) {
      const isOld = this.now.get(one.dataset.from ?? '') === one;
      const element = isOld ? this.elementOf(one.dataset.from!) : make(one, last);
      if (last && !parent.contains(element)) last.after(element);
      else if (!parent.contains(element)) parent.insertBefore(element, parts.find((part) => parent.contains(part)) ?? null);
      last = element;
      yield [one, element, isOld];
    }
  }

  private newCell(cell: HTMLTableCellElement, like: Element | undefined): Element {
    const [made] = elementsOf(`<w:tc>${contentXml(blocksIn(cell, PLAIN), this.file)}</w:tc>`, this.source.body);
    const format = child(like, 'tcPr')?.cloneNode(true) as Element | undefined;
    if (!format) return made;
    removeProperties(format, 'vMerge');
    made.prepend(format);
    return made;
  }

  private lose(element: Element): void {
    for (const words of unseenIn(element, this.source)) this.opened.lost.add(words);
    this.take(element);
  }

  private take(element: Element): void {
    if (element.parentElement) this.robbed.add(element.parentElement);
    element.remove();
  }

  /** Puts an empty paragraph where the format demands one: at the end of cells and text boxes, and in empty content controls. */
  private mendRobbed(): void {
    for (const parent of this.robbed) {
      const { localName, lastElementChild } = parent;
      if (/^(?:tc|txbxContent)$/.test(localName) && lastElementChild?.localName !== 'p') parent.append(...elementsOf('<w:p/>', parent));
      if (localName === 'sdtContent' && !parent.childElementCount && parent.parentElement) this.take(parent.parentElement);
    }
  }
}

/** Whether a paragraph has nothing but text. */
const isPlain = (paragraph: Element): boolean =>
  [...paragraph.children].every((one) =>
    one.localName === 'pPr'
      ? !child(one, 'sectPr')
      : one.localName === 'r' && [...one.children].every(({ localName }) => /^(?:rPr|t|tab|br)$/.test(localName)),
  );

/** At the edge of a content control one is outside: some, as that of a table of contents, are filled anew by other programs. */
function outermost(element: Element, side: 'nextElementSibling' | 'previousElementSibling'): Element {
  const parent = element.parentElement;
  return parent?.localName === 'sdtContent' && !element[side] ? outermost(parent.parentElement!, side) : element;
}

/** The sheet has a line below a last table, so that one can go on there. */
const isFiller = ({ blocks: [block] }: Group, last: Element): boolean =>
  last.localName === 'tbl' && block.kind === 'line' && !block.within.textContent!.trim() && !block.within.querySelector('img');

const cellsOf = (row: Element): Element[] => [...contents(row)].filter(({ localName }) => localName === 'tc');

/** A new row in the look of the one above it. */
function newRow(above: Element): Element {
  const row = shell(above);
  for (const said of row.children) removeProperties(said, 'tblHeader', 'ins', 'del', 'trPrChange');
  return row;
}

const isTable = (element: HTMLElement): element is HTMLTableElement => element.localName === 'table';

function sameBlocks(one: readonly Block[], other: readonly Block[]): boolean {
  return (
    one.length === other.length &&
    one.every((block, i) => {
      const now = other[i];
      if (block.kind !== now.kind || !sameContext(block.context, now.context) || !sameFormat(block.context.format, now.context.format))
        return false;
      if (block.kind !== 'line' || now.kind !== 'line') return block.within.className === now.within.className;
      return block.nodes.length === now.nodes.length && block.nodes.every((node, at) => node.isEqualNode(now.nodes[at]));
    })
  );
}
