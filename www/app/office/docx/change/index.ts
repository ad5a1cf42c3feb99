import { readZip } from '#common/zip';
import { settlePlaces } from '../places';
import { boxAround } from '../read/boxes';
import { markedElements } from '../read/marks';
import { readSource, type Source } from '../read/source';
import { child, contents, descendants, property } from '../read/xml';
import { type Block, blockXml } from '../write/blocks';
import { MIME } from '../write/package';
import type { Picture } from '../write/pictures';
import { tableXml } from '../write/tables';
import { dropBoxedNotes } from './boxednotes';
import { likeness, newCell, newRow } from './copies';
import { dropHalves, halvesIn } from './fields';
import { increasing } from './increasing';
import { OpenedPackage } from './package';
import { Placing } from './placing';
import { inFile, sameBlocks, settle } from './properties';
import { nameOf, rowsOf, Sheet } from './sheet';
import { type Group, isTable, textOf } from './signs';
import { changeText, type Shown } from './text';
import { unseenIn } from './unseen';
import { elementsOf, removeProperties } from './xml';

/** An opened file, and the markup that the editor had from it. */
export interface Opened {
  bytes: Uint8Array<ArrayBuffer>;
  markup: string;
  /** Gets the names of invisible things that the user has deleted along with a text. */
  lost: Set<string>;
}

/** Compares the sheet with its first state, and changes in the file only what the user has changed. */
export class Change {
  private before: Sheet;
  private now: Sheet;
  /** The common beginning of all `data-from` marks of this document. */
  private key?: string;
  private source!: Source;
  private file!: OpenedPackage;
  private elements!: Map<string, Element>;
  /** The elements before all changes, to be copied. */
  private originals!: Map<string, Element>;
  private names!: Map<Element, string>;
  /** The text boxes of paragraphs and tables, by mark. The sheet shows the content of a box behind the paragraph that has it. */
  private boxes = new Map<string, Element>();
  private filled = new Set<Element>();
  /** Elements from which a paragraph or table was removed. Some need at least one. */
  private robbed = new Set<Element>();
  /** Elements that are no longer on the sheet. They are removed at the end, since they may contain others that have moved elsewhere. */
  private gone: Element[] = [];

  constructor(
    private sheet: HTMLElement,
    private opened: Opened,
  ) {
    const before = sheet.cloneNode() as HTMLElement;
    before.innerHTML = opened.markup;
    this.key = before.querySelector<HTMLElement>('[data-from]')?.dataset.from?.split('-')[0];
    for (const one of [before, sheet]) {
      settlePlaces(one);
      this.settlePlaceholders(one);
    }
    this.before = new Sheet(before);
    // Text pasted from another document has that one's marks. Here it counts as new.
    for (const element of sheet.querySelectorAll<HTMLElement>('[data-from]'))
      if (!this.before.has(element.dataset.from!)) delete element.dataset.from;
    this.now = new Sheet(sheet);
  }

  /** Removes placeholders of other documents, and second ones of a note: a file refers to each note once. */
  private settlePlaceholders(sheet: HTMLElement): void {
    const notes = new Set<string>();
    for (const element of sheet.querySelectorAll<HTMLElement>('[data-for]')) {
      const [key, name] = element.dataset.for!.split('-');
      if (key !== this.key || notes.has(name)) element.remove();
      if (name.includes('note')) notes.add(name);
      element.dataset.for = name;
    }
  }

  /** Whether an element of the sheet is unchanged, and no copy. */
  isOld(element: Element): boolean {
    const around = element.closest<HTMLElement>('[data-from]');
    const mark = around?.dataset.from;
    return !!mark && this.now.element(mark) === around && this.before.element(mark).isEqualNode(around);
  }

  async save(pictures: Map<Element, Picture>): Promise<Blob> {
    this.opened.lost.clear();
    if (this.isNothing()) return new Blob([this.opened.bytes], { type: MIME });
    const files = readZip(this.opened.bytes);
    this.source = await readSource(files, async () => 'data:');
    const { body } = this.source;
    this.elements = markedElements(body);
    this.originals = markedElements(body.cloneNode(true) as Element);
    this.names = new Map([...this.elements].map(([name, element]) => [element, name]));
    this.file = await OpenedPackage.open(files, body, pictures);
    for (const [cell, groups] of this.before.contents) {
      const around = cell.dataset.from ? boxAround(this.elementOf(cell.dataset.from)) : null;
      for (const { mark } of groups) {
        const box = mark ? boxAround(this.elementOf(mark)) : null;
        if (box && box !== around) this.boxes.set(mark!, box);
      }
    }
    const hadHalves = halvesIn(body).length;
    this.fill(body, this.before.in(this.before.root), this.now.in(this.sheet));
    for (const box of new Set(this.boxes.values())) if (!this.filled.has(box)) this.fillBox(box, []);
    for (const element of this.gone) for (const words of unseenIn(element, this.source)) this.opened.lost.add(words);
    this.mendRobbed();
    if (!hadHalves) dropHalves(body);
    if (dropBoxedNotes(body)) this.opened.lost.add('сноски в рамках');
    return this.file.save(body.ownerDocument);
  }

  /** Whether nothing has changed. The sheet has an empty line below a table at the end. */
  private isNothing(): boolean {
    const old = this.before.root.childNodes;
    const [filler, ...more] = [...this.sheet.childNodes].slice(old.length);
    return (
      !more.length &&
      (!filler || (filler as Element).outerHTML === '<p><br></p>') &&
      [...old].every((node, i) => node.isEqualNode(this.sheet.childNodes[i] ?? null))
    );
  }

  private markOf = (element: Element): string => `${this.key}-${this.names.get(element)}`;

  private elementOf = (mark: string): Element => this.elements.get(mark.slice(mark.indexOf('-') + 1))!;
  private originalOf = (mark: string): Element => this.originals.get(mark.slice(mark.indexOf('-') + 1))!;

  /** Gives the body, a cell or a text box the content that the sheet shows. */
  private fill(home: Element, before: readonly Group[], after: readonly Group[]): void {
    const old = before.filter(({ mark }) => mark && !this.boxOf(mark));
    const staying = this.staying(
      old.map(({ mark }) => mark!),
      after,
    );
    const joined = this.joined(old, staying);
    const placing = new Placing(
      home,
      [...staying].map(({ mark }) => this.elementOf(mark!)),
    );
    /** The last paragraph or table so far that comes from the file. */
    let owner: Element | undefined;
    for (let i = 0; i < after.length; i++) {
      const group = after[i];
      const mark = group.mark!;
      if (!this.now.isOwn(group)) {
        if (i === after.length - 1 && placing.last && isFiller(group, placing.last)) continue;
        for (const element of this.made(group)) placing.put(element);
        continue;
      }
      const box = this.boxOf(mark);
      if (box && placing.last?.localName === 'p' && this.isBehind(box, owner)) {
        const end = this.endOfBox(box, after, i);
        // The box belongs to the paragraph in front of its text, which may be another one by now.
        const run = box.closest('r')!;
        if (run.closest('p') !== placing.last) placing.last.append(run);
        this.fillBox(box, after.slice(i, end));
        i = end - 1;
        continue;
      }
      const element = this.elementOf(mark);
      owner = element;
      if (staying.has(group)) placing.pass(element);
      else {
        this.take(element);
        placing.put(element);
      }
      const [{ within }] = group.blocks;
      if (isTable(within)) this.changeTable(element, within);
      else for (const next of this.changed(element, group, joined.get(mark))) placing.put(next);
    }
  }

  /** The text box of a paragraph or table, until that box is filled. */
  private boxOf(mark: string): Element | undefined {
    const box = this.boxes.get(mark);
    return box && !this.filled.has(box) ? box : undefined;
  }

  private fillBox(box: Element, after: readonly Group[]): void {
    this.filled.add(box);
    const before = [...this.boxes].filter(([, around]) => around === box).map(([mark]) => this.before.group(mark));
    this.fill(box, before, after);
    this.robbed.add(box);
  }

  /** New paragraphs between two of a box belong to the box, too. */
  private endOfBox(box: Element, after: readonly Group[], start: number): number {
    let end = start;
    for (let i = start; i < after.length; i++) {
      const group = after[i];
      if (!this.now.isOwn(group)) continue;
      if (!box.contains(this.boxOf(group.mark!) ?? null)) break;
      end = i;
    }
    return end + 1;
  }

  /** Whether the text still follows the paragraph that has its box, or that paragraph is gone. Otherwise it was moved out of the box. */
  private isBehind(box: Element, owner: Element | undefined): boolean {
    const paragraph = box.closest('r')!.closest('p')!;
    return paragraph === owner || !this.isShown(paragraph);
  }

  /** The items that have kept their order. All others have moved. */
  private staying<T extends Group | HTMLElement>(before: readonly string[], after: readonly T[]): Set<T> {
    const places = new Map(before.map((mark, i) => [mark, i]));
    const placeOf = (one: T) => (this.now.isOwn(one) ? places.get(nameOf(one)!) : undefined);
    return new Set(
      increasing(
        after.filter((one) => placeOf(one) !== undefined),
        (one) => placeOf(one)!,
      ),
    );
  }

  /** Deleted paragraphs, by the paragraph that may have taken over the rest of their text. Deleted tables leave nothing. */
  private joined(old: readonly Group[], staying: Set<Group>): Map<string, Shown[]> {
    const left = new Set([...staying].map(({ mark }) => mark));
    const joined = new Map<string, Shown[]>();
    const isText = ({ mark, blocks }: Group) => left.has(mark) && blocks[0].kind !== 'table';
    let taker = old.find(isText)?.mark;
    for (const [i, group] of old.entries()) {
      const mark = group.mark!;
      const paragraph = this.elementOf(mark);
      if (isText(group)) taker = mark;
      if (this.now.has(mark)) continue;
      if (group.blocks[0].kind === 'table') {
        this.lose(paragraph);
        continue;
      }
      // Only the first and the last deleted paragraph can have text left in another line.
      const isAmidst = [old[i - 1], old[i + 1]].every((one) => one && !this.now.has(one.mark!));
      if (isAmidst && isPlain(paragraph)) {
        this.take(paragraph);
        continue;
      }
      const { signs } = textOf(group);
      // An empty line may contain invisible things, which whoever deletes the line doesn't mean to delete.
      if (!signs.length && unseenIn(paragraph, this.source).length) continue;
      const others = joined.get(taker ?? '');
      if (others) others.push({ paragraph, signs });
      else if (taker) joined.set(taker, [{ paragraph, signs }]);
      else this.lose(paragraph);
    }
    return joined;
  }

  /** Changes a paragraph, and returns new ones that follow it. */
  private changed(paragraph: Element, now: Group, joined: readonly Shown[] = []): Element[] {
    const was = this.before.group(now.mark!);
    const isCopy = !this.now.isOwn(now);
    if (!joined.length && !now.between.size && sameBlocks(was.blocks, now.blocks)) return [];
    const [old, text] = [textOf(was), textOf(now)];
    const result = changeText([{ paragraph, signs: old.signs }, ...joined], text.signs, {
      source: this.source,
      file: this.file,
      lost: isCopy ? new Set() : this.opened.lost,
      original: this.originalOf,
      holdsShown: (element) => descendants(element, 'p').some((inner) => this.isShown(inner)),
    });
    for (const { paragraph: gone } of joined) this.take(gone);
    // Old programs read another copy of a text box, which would have the old text.
    child(paragraph.closest('AlternateContent') ?? undefined, 'Fallback')?.remove();
    const contexts = [...text.contexts];
    return result.flatMap((one, i) => {
      if (!(one instanceof Element)) return one.flatMap((group) => this.made(group));
      const context = contexts.shift();
      if (old.contexts[0] && context) settle(one, old.contexts[0], context, this.file);
      return i ? [one] : [];
    });
  }

  private isShown(paragraph: Element): boolean {
    return this.now.has(this.markOf(paragraph));
  }

  /** The elements of new blocks, and of copies. */
  private made(group: Group): Element[] {
    const { mark, blocks } = group;
    if (!mark) return blocks.flatMap((block) => this.written(block));
    const copy = likeness(this.originalOf(mark));
    const [{ within }] = blocks;
    if (!isTable(within)) return [copy, ...this.changed(copy, group)];
    this.changeTable(copy, within);
    return [copy];
  }

  /** The elements of a new block, as in any new document. */
  private written(block: Block): Element[] {
    const isNewTable = block.kind === 'table';
    const { item } = block.context;
    const xml = isNewTable
      ? tableXml(block.within, () => '')
      : blockXml({ ...block, context: { ...block.context, item: item && inFile(item) } }, this.file);
    const elements = elementsOf(xml, this.source.body);
    for (const element of elements)
      for (const style of [...descendants(element, 'pStyle'), ...descendants(element, 'tblStyle')])
        style.setAttributeNS(element.namespaceURI, 'w:val', this.file.style(property(style.parentElement!, style.localName)!));
    if (isNewTable) {
      const cells = descendants(elements[0], 'tc').filter((cell) => !child(cell, 'p'));
      for (const [i, cell] of rowsOf(block.within)
        .flatMap((row) => [...row.cells])
        .entries())
        this.fillCell(cells[i], cell);
    }
    return elements;
  }

  private changeTable(table: Element, now: HTMLTableElement): void {
    let above: Element[] = [];
    for (const [row, element] of this.arrange(table, rowsOf(now), newRow)) {
      const isLike = above.length === row.cells.length;
      const cells = this.arrange(element, [...row.cells], (_, cell) => newCell(element, isLike ? above[cell.cellIndex] : undefined));
      for (const [cell, content] of cells) this.fillCell(content, cell);
      above = [...contents(element)].filter(({ localName }) => localName === 'tc');
    }
  }

  /** Gives a table its rows, or a row its cells. Those from the file stay. */
  private *arrange<T extends HTMLElement>(
    parent: Element,
    now: readonly T[],
    make: (before: Element, one: T) => Element,
  ): Generator<[one: T, element: Element]> {
    const parts = [...contents(parent)].filter(({ localName }) => /^t[rc]$/.test(localName)).map(this.markOf);
    const staying = this.staying(parts, now);
    const placing = new Placing(
      parent,
      [...staying].map(({ dataset }) => this.elementOf(dataset.from!)),
    );
    for (const mark of parts) if (this.before.has(mark) && !this.now.has(mark)) this.lose(this.elementOf(mark));
    for (const one of now) {
      const mark = one.dataset.from;
      if (staying.has(one)) placing.pass(this.elementOf(mark!));
      else if (this.now.isOwn(one)) {
        this.take(this.elementOf(mark!));
        placing.put(this.elementOf(mark!));
      } else placing.put(mark ? likeness(this.originalOf(mark)) : make(placing.last ?? parent, one));
      yield [one, placing.last!];
    }
  }

  private fillCell(content: Element, cell: HTMLTableCellElement): void {
    const format = child(content, 'tcPr');
    // A cell that continues the one above it shows nothing.
    if (format && cell.textContent!.trim() && property(format, 'vMerge') !== 'restart') removeProperties(format, 'vMerge');
    this.fill(content, this.now.isOwn(cell) ? this.before.in(this.before.element(cell.dataset.from!)) : [], this.now.in(cell));
    this.robbed.add(content);
  }

  private lose(element: Element): void {
    this.gone.push(element);
    this.take(element);
  }

  private take(element: Element): void {
    if (element.parentElement) this.robbed.add(element.parentElement);
    element.remove();
  }

  /** Adds an empty paragraph where Word needs one: at the end of cells and text boxes, and in empty content controls. */
  private mendRobbed(): void {
    for (const parent of this.robbed) {
      const { localName, lastElementChild } = parent;
      if (/^(?:tc|txbxContent)$/.test(localName) && lastElementChild?.localName !== 'p') parent.append(...elementsOf('<w:p/>', parent));
      if (localName === 'sdtContent' && !parent.childElementCount && parent.parentElement) this.take(parent.parentElement);
    }
  }
}

const isPlain = (paragraph: Element): boolean =>
  [...paragraph.children].every((one) =>
    one.localName === 'pPr'
      ? !child(one, 'sectPr')
      : one.localName === 'r' && [...one.children].every(({ localName }) => /^(?:rPr|t|tab|br)$/.test(localName)),
  );

/** Whether this is the empty line below a table at the end, which lets the user go on writing there. */
const isFiller = ({ blocks: [block, ...more] }: Group, last: Element): boolean =>
  !more.length &&
  last.localName === 'tbl' &&
  block.kind === 'line' &&
  !block.within.textContent!.trim() &&
  !block.within.querySelector('img, [data-for]');
