import { $$ } from '#kit/html';

/** Blocks that contain text. The text of a list item stands directly in it, or in a paragraph. */
export const LINE = 'p, h1, h2, h3, h4, h5, h6, pre, li';
const BLOCK = `${LINE}, ul, ol, table, hr, blockquote, div, section, article`;
/** The elements at which inline elements end. */
export const EDGE = `${BLOCK}, td, th, article`;
/** Elements that contain blocks. Text directly in one of these gets a paragraph before a command changes it. */
const BOX = 'td, th, blockquote, div, section, article';

export const isList = (node: Node | null | undefined): node is HTMLElement => node instanceof HTMLElement && node.matches('ul, ol');
export const isBlock = (node: Node | null | undefined): node is HTMLElement => node instanceof HTMLElement && node.matches(BLOCK);
/** Whether a block has text of its own. List items with paragraphs, or with only a sublist, don't. */
const isLine = (element: Element): boolean =>
  !element.querySelector(':scope > :is(p, h1, h2, h3, h4, h5, h6, pre, div)') &&
  !isList([...element.childNodes].find((node) => node instanceof Element || node.textContent!.trim()));

export const elementOf = (node: Node): Element => (node instanceof Element ? node : node.parentElement!);

/** The line that contains a node. */
export const lineAt = (surface: HTMLElement, node: Node): HTMLElement | null => {
  const line = elementOf(node).closest<HTMLElement>(LINE);
  return line && surface.contains(line) && line !== surface ? line : null;
};

/** The table cell that contains a node, otherwise the whole document. */
export const boxAt = (surface: HTMLElement, node: Node): HTMLElement => {
  const cell = elementOf(node).closest<HTMLElement>('td, th');
  return cell && surface.contains(cell) ? cell : surface;
};

export const emptyLine = (): HTMLElement => {
  const line = document.createElement('p');
  line.append(document.createElement('br'));
  return line;
};

/** Visible elements without text. `data-for` is on placeholders. */
const VISIBLE = 'img, hr, table, [data-for]';

/** Whether an element shows nothing. */
export const isEmpty = (node: Node): boolean =>
  !node.textContent!.trim() && !(node instanceof Element && (node.matches(VISIBLE) || node.querySelector(VISIBLE)));

/** Removes an empty block, and the lists and quotations that become empty with it. */
export function dropBlock(block: Element): void {
  const around = block.parentElement!;
  block.remove();
  if (!around.childElementCount && around.matches('ul, ol, li, blockquote')) dropBlock(around);
}

/** Puts text that stands directly in a box into paragraphs. */
export function wrapLoose(box: Element): void {
  let line: HTMLElement | null = null;
  for (const node of [...box.childNodes]) {
    if (isBlock(node)) line = null;
    else if (line) line.append(node);
    else if (node instanceof Element || node.textContent!.trim()) {
      line = document.createElement('p');
      node.replaceWith(line);
      line.append(node);
    }
  }
}

const part = (line: Element): Range => {
  const own = document.createRange();
  own.selectNodeContents(line);
  const inner = [...line.children].find(isList);
  if (inner) own.setEndBefore(inner);
  return own;
};

/** Whether a position is at the beginning of the line. */
export function isLineStart(line: Element, node: Node, offset: number): boolean {
  const before = part(line);
  before.setEnd(node, offset);
  return !before.toString() && !before.cloneContents().querySelector('img, br, [data-for]');
}

/** Puts all text in the selection into paragraphs, since the commands for lines need them. */
export function settleLines(surface: HTMLElement): void {
  const range = getSelection()!.getRangeAt(0);
  const boxes = [surface, ...$$(BOX, surface)].filter((box) => range.intersectsNode(box));
  keepSelection(() => boxes.forEach(wrapLoose));
}

/** The selected lines in their order. */
export function linesIn(surface: HTMLElement, range: Range): HTMLElement[] {
  const lines = $$(LINE, surface).filter((line) => {
    if (!isLine(line) || !range.intersectsNode(line)) return false;
    const own = part(line);
    return range.compareBoundaryPoints(Range.END_TO_START, own) <= 0 && range.compareBoundaryPoints(Range.START_TO_END, own) >= 0;
  });
  // A triple click selects up to the beginning of the next line, which isn't meant.
  if (lines.length > 1 && isLineStart(lines.at(-1)!, range.endContainer, range.endOffset)) lines.pop();
  return lines;
}

/** Copies to a new element what the line has to keep: its alignment and its reference to the file. */
export function inherit(next: Element, line: Element): void {
  for (const name of ['style', 'data-from']) {
    const value = line.getAttribute(name);
    if (value) next.setAttribute(name, value);
  }
}

/** Changes the element of a line, as from paragraph to heading. */
export function retag(line: HTMLElement, tag: string): HTMLElement {
  if (line.localName === tag) return line;
  const next = document.createElement(tag);
  inherit(next, line);
  // A heading keeps its number when it changes to another level or to a paragraph.
  if (line.dataset.number && !`${tag} ${line.localName}`.includes('li')) next.dataset.number = line.dataset.number;
  next.append(...line.childNodes);
  line.replaceWith(next);
  return next;
}

/** Remembers a position that stays valid while the blocks around it are replaced. The returned function gives its new place. */
function pin(node: Node, offset: number): () => [Node, number] {
  const after = node.childNodes[offset] ? 0 : 1;
  let child = node.childNodes[offset - after];
  if (!child) return () => [node, offset];
  for (let inner: Node | null = child; inner; inner = after ? inner.lastChild : inner.firstChild) child = inner as ChildNode;
  return () => (child.parentNode ? [child.parentNode, [...child.parentNode.childNodes].indexOf(child) + after] : [child, 0]);
}

/** Runs `change`, which may replace blocks, and restores the selection. */
export function keepSelection(change: () => void): void {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!;
  if (!anchorNode || !focusNode) return change();
  const [from, to] = [pin(anchorNode, anchorOffset), pin(focusNode, focusOffset)];
  change();
  if (from()[0].isConnected && to()[0].isConnected) getSelection()!.setBaseAndExtent(...from(), ...to());
}

export const putCaret = (node: Node, atEnd = false): void => {
  getSelection()!.selectAllChildren(node);
  if (atEnd) getSelection()!.collapseToEnd();
  else getSelection()!.collapseToStart();
};
