import { PICTURE } from '../read/runs';
import type { Block, Context } from '../write/blocks';
import { type Format, formatInside } from '../write/format';
import { addressOf, tidy } from '../write/runs';
import { sameContext } from './properties';

/** One letter, break or picture of a text, as it stands on the sheet. */
export interface Sign {
  /** What it is compared by. */
  text: string;
  format: Format;
  /** The address of the link that it is in. */
  link: string;
  picture?: HTMLElement;
  /** At the end of a paragraph that another of the same origin follows: what stands between them. */
  between?: readonly Group[];
}

export const LINE_BREAK = '\n';
export const PAGE_BREAK = '\f';
export const PARAGRAPH = '\r';

/** The blocks that came out of one paragraph of the file, or one table. */
export interface Group {
  /** The name of the paragraph or table that they were read from; none for new ones. */
  mark?: string;
  blocks: Block[];
  /** What somebody has put between two of them, by the second one. */
  between: Map<Block, Group[]>;
}

export const isTable = (element: HTMLElement): element is HTMLTableElement => element.localName === 'table';

/** The element that has the name of what the block was read from, if any has. */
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
    // The format knows no table without cells.
    else if (block.kind !== 'table' || block.within.rows.length) groups.push({ mark, blocks: [block], between: new Map() });
  }
  return groups;
}

/** Joins the halves of lines that were cut in two, where only something new or copied stands between them. */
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

/** The text of a group, and what its paragraphs are. */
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
    // A page may break within a paragraph or an entry, but not between two.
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
    // The last break of a line only holds an empty line open in the browser.
    if (line.at(-1)?.text === LINE_BREAK) line.pop();
    signs.push(...line);
    ended = true;
  }
  return { signs, contexts };
}

const isPageBreak = ({ kind, within }: Block): boolean => kind === 'rule' && within.classList.contains('pb');

function* signsIn(nodes: Iterable<Node>, format: Format, link: string): Generator<Sign> {
  for (const node of nodes) {
    if (node.nodeType === Node.TEXT_NODE) {
      const text = node.textContent!;
      for (const letter of text.includes('\n') ? tidy(text, false) : text) yield { text: letter, format, link };
    } else if (node.nodeType === Node.ELEMENT_NODE) {
      const element = node as HTMLElement;
      if (element.tagName === 'BR') yield { text: LINE_BREAK, format, link };
      else if (element.tagName === 'IMG') yield { text: PICTURE + element.getAttribute('src'), format, link, picture: element };
      else yield* signsIn(element.childNodes, formatInside(element, format), addressOf(element) || link);
    }
  }
}
