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
  between?: Block[];
}

export const LINE_BREAK = '\n';
export const PAGE_BREAK = '\f';
export const PARAGRAPH = '\r';

/** One after another, the blocks that came out of one paragraph of the file. New ones may stand between them. */
export interface Group {
  /** The name of the paragraph or table that they were read from; none for new ones. */
  mark?: string;
  blocks: Block[];
}

export function markOf({ kind, within }: Block): string | undefined {
  const mark = (kind === 'line' ? within.closest('[data-from]') : within)?.getAttribute('data-from') ?? undefined;
  return kind === 'line' && /-t[rc]\d+$/.test(mark ?? '') ? undefined : mark;
}

export function groupsOf(blocks: Iterable<Block>): Group[] {
  const groups: Group[] = [];
  for (const block of blocks) {
    const mark = markOf(block);
    let at = groups.length - 1;
    // A line that was cut in two may have new ones between its halves.
    while (mark && groups[at] && !groups[at].mark) at--;
    if (mark && block.kind !== 'table' && groups[at]?.mark === mark) {
      groups[at].blocks.push(...groups.splice(at + 1).flatMap((group) => group.blocks), block);
    } else groups.push({ mark, blocks: [block] });
  }
  return groups;
}

/** The text of a group, and what its paragraphs are. */
export function textOf({ mark, blocks }: Group): { signs: Sign[]; contexts: (Context | undefined)[] } {
  const signs: Sign[] = [];
  const contexts: (Context | undefined)[] = [undefined];
  let between: Block[] = [];
  let ended = false;
  for (const block of blocks) {
    if (block.kind === 'rule' && block.within.classList.contains('pb') && !between.length) {
      signs.push({ text: PAGE_BREAK, format: {}, link: '' });
      ended = false;
    } else if (block.kind === 'line' && markOf(block) === mark) {
      const before = contexts.at(-1);
      // A page may break within a paragraph or an entry, but not between two.
      const isNext = block.context.item ? !block.context.item.labelled : before && !sameContext(before, block.context);
      if (ended || between.length || (before && isNext)) {
        signs.push({ text: PARAGRAPH, format: {}, link: '', between });
        contexts.push(undefined);
        between = [];
      }
      contexts[contexts.length - 1] ??= block.context;
      const line = [...signsIn(block.nodes, block.context.format, '')];
      // The last break of a line only holds an empty line open in the browser.
      if (line.at(-1)?.text === LINE_BREAK) line.pop();
      signs.push(...line);
      ended = true;
    } else if (!(block.kind === 'rule' && markOf(block) === mark)) between.push(block);
  }
  return { signs, contexts };
}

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
