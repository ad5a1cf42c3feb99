import { type Format, formatInside, MONOSPACED } from './format';
import { textIndent } from './numbering';
import type { References } from './package';
import { lineXml } from './runs';
import { tableXml } from './tables';

/** A line of text, a horizontal rule or a table on the sheet. */
export type Block =
  | { kind: 'line'; nodes: Node[]; context: Context; within: HTMLElement }
  | { kind: 'rule'; context: Context; within: HTMLElement }
  | { kind: 'table'; context: Context; within: HTMLTableElement };

/** What a text gets from the blocks around it. */
export interface Context {
  style?: string;
  format: Format;
  alignment?: string;
  /** In twips. */
  indent?: number;
  item?: Item;
  /** The place of a numbered heading in the lists of an opened file. */
  number?: string;
}

/** The list entry around a text. */
export interface Item {
  numbered: boolean;
  /** Its place in the lists of an opened file. */
  number?: string;
  /** Returns the number of the list in the file, and adds the list first if needed. */
  numbering: (file: References) => number;
  level: number;
  /** Whether the first paragraph, which has the bullet or number, was written. */
  labelled: boolean;
  /** Whether a list inside it continues its numbering on the next level. */
  continued?: boolean;
}

const BLOCKS =
  'address,article,aside,blockquote,caption,center,dd,details,dialog,div,dl,dt,fieldset,figcaption,figure,footer,form,' +
  'h1,h2,h3,h4,h5,h6,header,hr,li,main,nav,ol,p,pre,section,summary,table,tbody,td,tfoot,th,thead,tr,ul';

const HEADINGS: Record<string, string> = { H1: 'Heading1', H2: 'Heading2', H3: 'Heading3', H4: 'Heading3', H5: 'Heading3', H6: 'Heading3' };
const ALIGNMENTS: Record<string, string> = { center: 'center', right: 'right', end: 'right', justify: 'both' };
/** Blocks that are a line even when they are empty. */
const LINES = /^(P|DIV|LI|H\d)$/;
const DEEPEST_LEVEL = 8;
const TWIPS_PER_PIXEL = 15;

const PAGE_BREAK = '<w:p><w:r><w:br w:type="page"/></w:r></w:p>';
const RULE = '<w:p><w:pPr><w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="A6A6A6"/></w:pBdr></w:pPr></w:p>';
const EMPTY = '<w:p/>';

/** The content of the body or of a cell. It must end with a paragraph, and two tables need a paragraph between them. */
export function contentXml(blocks: Iterable<Block>, file: References): string {
  let xml = '';
  let last = '';
  for (const block of blocks) {
    const next = blockXml(block, file);
    if (!next) continue;
    if (isTable(last) && isTable(next)) xml += EMPTY;
    xml += last = next;
  }
  return !last || isTable(last) ? xml + EMPTY : xml;
}

const isTable = (block: string): boolean => block.startsWith('<w:tbl>');

export function blockXml(block: Block, file: References): string {
  const { kind, context, within } = block;
  if (kind === 'line') return paragraphXml(lineXml(block.nodes, context.format, file), context, file);
  if (kind === 'rule') return isPageBreak(within) ? PAGE_BREAK : RULE;
  return tableXml(within, (cell) => contentXml(blocksIn(cell, contextInside(cell, context)), file));
}

export const isPageBreak = (rule: HTMLElement): boolean => rule.classList.contains('pb');

/** The blocks in an element. Text between them is a line, too. */
export function* blocksIn(parent: HTMLElement, context: Context): Generator<Block> {
  let line: Node[] = [];
  for (const node of parent.childNodes) {
    if (isBlock(node)) {
      if (line.length) yield lineOf(line, context, parent);
      line = [];
      yield* blocksOf(node, context);
    } else if (line.length || !isBlank(node)) line.push(node);
  }
  if (line.length) yield lineOf(line, context, parent);
}

/** The first line of a list entry has its bullet or number. */
function lineOf(nodes: Node[], context: Context, within: HTMLElement): Block {
  const { item } = context;
  const line: Block = { kind: 'line', nodes, context: item ? { ...context, item: { ...item } } : context, within };
  if (item) item.labelled = true;
  return line;
}

const isBlock = (node: Node): node is HTMLElement =>
  node.nodeType === Node.ELEMENT_NODE && ((node as Element).matches(BLOCKS) || !!(node as Element).querySelector(BLOCKS));

const isBlank = (node: Node): boolean =>
  node.nodeType !== Node.ELEMENT_NODE && !(node.nodeType === Node.TEXT_NODE && node.textContent!.trim());

function* blocksOf(block: HTMLElement, around: Context): Generator<Block> {
  const context = contextInside(block, around);
  switch (block.tagName) {
    case 'TABLE': {
      const table = block as HTMLTableElement;
      if (table.caption) yield* blocksIn(table.caption, context);
      return yield { kind: 'table', context, within: table };
    }
    case 'HR':
      return yield { kind: 'rule', context, within: block };
    case 'PRE':
      for (const line of linesOf(block))
        yield lineOf([new Text(line)], { ...context, style: 'Code', format: { font: MONOSPACED, keepsBlanks: true } }, block);
      return;
    case 'UL':
    case 'OL':
      return yield* blocksIn(block, { ...context, item: listItem(block, around.item) });
  }
  let empty = true;
  for (const inner of blocksIn(block, context)) {
    empty = false;
    yield inner;
  }
  if (empty && LINES.test(block.tagName)) yield lineOf([], context, block);
}

export function contextInside(block: HTMLElement, around: Context): Context {
  const { tagName } = block;
  const context = {
    ...around,
    style: HEADINGS[tagName] ?? (tagName === 'BLOCKQUOTE' ? 'Quote' : around.style),
    // The background of a block doesn't apply to its text.
    format: { ...formatInside(block, around.format), background: around.format.background },
    alignment: alignmentOf(block.style.textAlign) ?? around.alignment,
    indent: LINES.test(tagName) ? indentOf(block.style) || around.indent : undefined,
    number: tagName === 'LI' ? undefined : block.dataset.number,
  };
  if (tagName === 'TABLE') context.item = undefined;
  if (tagName !== 'LI' || !around.item) return context;
  return {
    ...context,
    style: 'ListParagraph',
    indent: undefined,
    item: { ...around.item, labelled: false, continued: false, number: block.dataset.number },
  };
}

/** Undefined for the default alignment. */
const alignmentOf = (align: string): string | undefined => (align && align !== 'start' ? (ALIGNMENTS[align] ?? 'left') : undefined);

const indentOf = (style: CSSStyleDeclaration): number => Number.parseInt(style.marginLeft || style.paddingLeft, 10) * TWIPS_PER_PIXEL;

/** A numbered list inside an entry continues the numbering of the list around it, on the next level. Other numbered lists begin at 1. */
function listItem(list: HTMLElement, outer: Item | undefined): Item {
  const level = Math.min((outer?.level ?? -1) + 1, DEEPEST_LEVEL);
  const item = { numbered: list.tagName === 'OL', level, labelled: true };
  if (!item.numbered) return { ...item, numbering: (file) => file.bullets };
  const start = Number.parseInt(list.getAttribute('start') ?? '1', 10) || 1;
  if (outer?.numbered && outer.labelled && !outer.continued && outer.level < level && start === 1) {
    outer.continued = true;
    return { ...item, numbering: outer.numbering };
  }
  let number = 0;
  return { ...item, numbering: (file) => (number ||= file.addList({ level, start, multilevel: !!list.closest('ol.multilevel') })) };
}

function linesOf(block: HTMLElement): string[] {
  for (const lineBreak of block.querySelectorAll('br')) lineBreak.replaceWith('\n');
  return block.textContent!.split('\n');
}

function paragraphXml(line: string, context: Context, file: References): string {
  const { style, alignment, item } = context;
  let { indent = 0 } = context;
  let numbering = '';
  if (item?.labelled) indent += textIndent(item.level);
  else if (item) numbering = `<w:numPr><w:ilvl w:val="${item.level}"/><w:numId w:val="${item.numbering(file)}"/></w:numPr>`;
  const properties =
    (style ? `<w:pStyle w:val="${style}"/>` : '') +
    numbering +
    (indent > 0 && !numbering ? `<w:ind w:left="${indent}"/>` : '') +
    (alignment ? `<w:jc w:val="${alignment}"/>` : '');
  return `<w:p>${properties && `<w:pPr>${properties}</w:pPr>`}${line}</w:p>`;
}
