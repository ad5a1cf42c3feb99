import { placeholderText } from '../read/placeholders';
import { PICTURE } from '../read/runs';
import type { Block, Context } from '../write/blocks';
import { type Format, formatInside } from '../write/format';
import { addressOf, tidy } from '../write/runs';
import { sameContext } from './properties';

/** A letter, break or picture on the sheet. */
export interface Sign {
  /** The text by which signs are compared. */
  text: string;
  format: Format;
  /** The address of the link around it. */
  link: string;
  /** Whether it is in a tracked insertion. */
  inserted?: boolean;
  picture?: HTMLElement;
  /** For the end of a paragraph that was split: the blocks between its two halves. */
  between?: readonly Group[];
}

export const LINE_BREAK = '\n';
export const PAGE_BREAK = '\f';
export const PARAGRAPH = '\r';

/** The blocks that come from one paragraph or table of the file. */
export interface Group {
  /** The mark of that paragraph or table. New blocks have none. */
  mark?: string;
  blocks: Block[];
  /** Blocks that were inserted between two of them, by the second one. */
  between: Map<Block, Group[]>;
}

export const isTable = (element: HTMLElement): element is HTMLTableElement => element.localName === 'table';

/** The element with the mark of the block. */
export const elementOf = ({ kind, within }: Block): HTMLElement =>
  (kind === 'line' && within.closest<HTMLElement>('[data-from]')) || within;

function markOf(block: Block): string | undefined {
  const mark = elementOf(block).dataset.from;
  return block.kind === 'line' && /-t\w+$/.test(mark ?? '') ? undefined : mark;
}

export function groupsOf(blocks: Iterable<Block>): Group[] {
  const groups: Group[] = [];
  for (const block of blocks) {
    const mark = markOf(block);
    const last = groups.at(-1);
    if (mark && block.kind !== 'table' && last?.mark === mark) last.blocks.push(block);
    // Tables without cells don't exist in Word files.
    else if (block.kind !== 'table' || block.within.rows.length) groups.push({ mark, blocks: [block], between: new Map() });
  }
  return groups;
}

/** Joins the halves of split lines if only new or copied blocks lie between them. */
export function joinHalves(groups: readonly Group[], isOwn: (group: Group) => boolean): Group[] {
  const joined: Group[] = [];
  for (const group of groups) {
    const at = joined.findLastIndex(isOwn);
    const first = joined[at];
    if (first && group.mark === first.mark && group.blocks[0].kind !== 'table') {
      first.between.set(group.blocks[0], joined.splice(at + 1));
      first.blocks.push(...group.blocks);
    } else joined.push(group);
  }
  return joined;
}

/** The signs of a group, and the properties of its paragraphs. */
export function textOf({ blocks, between }: Group): { signs: Sign[]; contexts: (Context | undefined)[] } {
  const signs: Sign[] = [];
  const contexts: (Context | undefined)[] = [undefined];
  let ended = false;
  const breakPage = () => {
    signs.push({ text: PAGE_BREAK, format: {}, link: '' });
    ended = false;
  };
  for (const block of blocks) {
    const put = [...(between.get(block) ?? [])];
    while (put[0] && isPageBreak(put[0].blocks[0]) && put[0].blocks.length === 1) {
      put.shift();
      breakPage();
    }
    const before = contexts.at(-1);
    const isLine = block.kind === 'line';
    // A page break may be inside a paragraph or list entry, but not between two.
    const isNext = block.context.item
      ? !block.context.item.labelled
      : before && !sameContext({ ...before, number: undefined }, block.context);
    if (put.length || (isLine && (ended || (before && isNext)))) {
      signs.push({ text: PARAGRAPH, format: {}, link: '', between: put });
      contexts.push(undefined);
    }
    if (!isLine) {
      if (isPageBreak(block)) breakPage();
      continue;
    }
    contexts[contexts.length - 1] ??= block.context;
    const line = [...signsIn(block.nodes, block.context.format, '')];
    // Browsers need a line break to show an empty line.
    if (line.at(-1)?.text === LINE_BREAK) line.pop();
    signs.push(...line);
    ended = true;
  }
  return { signs, contexts };
}

const isPageBreak = ({ kind, within }: Block): boolean => kind === 'rule' && within.classList.contains('pb');

function* signsIn(nodes: Iterable<Node>, format: Format, link: string, inserted = false): Generator<Sign> {
  for (const node of nodes) {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = node.textContent!;
      for (const letter of text.includes('\n') ? tidy(text, false) : text) yield { text: letter, format, link, inserted };
    } else if (node.nodeType === Node.ELEMENT_NODE) {
      const element = node as HTMLElement;
      if (element.tagName === 'BR') yield { text: LINE_BREAK, format, link };
      else if (element.dataset.for) yield { text: placeholderText(element.dataset.for), format, link };
      else if (element.tagName === 'IMG') yield { text: PICTURE + element.getAttribute('src'), format, link, picture: element };
      else {
        const isInserted = inserted || element.role === 'insertion';
        yield* signsIn(element.childNodes, formatInside(element, format), addressOf(element) || link, isInserted);
      }
    }
  }
}
