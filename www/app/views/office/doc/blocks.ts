import { $$ } from '#kit/html';
import { boxAt, dropBlock, emptyLine, isBlock, isEmpty, isList, LINE, lineAt, putCaret, settleLines } from './lines';

/**
 * Inserts blocks at the caret and puts the caret after them. The line there is split. A paragraph at the beginning of
 * `blocks` joins the first half, and one at their end joins the second half, unless `withEnd` is set. After a table
 * there is always a paragraph to type in.
 */
export function insertBlocks(surface: HTMLElement, blocks: readonly HTMLElement[], withEnd = true): void {
  settleLines(surface);
  const place = getSelection()!.getRangeAt(0);
  place.deleteContents();
  const last = blocks.at(-1)!;
  const end = lastLine(last)?.appendChild(new Text());
  const line = lineAt(surface, place.startContainer);
  if (line?.localName === 'li' && blocks.every(isList)) insertEntries(line, place, blocks);
  else insertBetween(surface, place, blocks, line, withEnd);
  if (!last.nextElementSibling && last.matches('table, hr')) last.after(emptyLine());
  if (!end) return putCaret(last.nextElementSibling ?? last);
  const caret = document.createRange();
  caret.setStartBefore(end);
  getSelection()!.collapse(caret.startContainer, caret.startOffset);
  end.remove();
}

function insertBetween(
  surface: HTMLElement,
  place: Range,
  blocks: readonly HTMLElement[],
  line: HTMLElement | null,
  withEnd: boolean,
): void {
  const top = topAt(boxAt(surface, place.startContainer), place.startContainer);
  if (!top) {
    for (const block of blocks.toReversed()) place.insertNode(block);
    return;
  }
  place.setEndAfter(top);
  const rest = place.extractContents().firstElementChild as HTMLElement | null;
  top.after(...blocks, ...(rest ? [rest] : []));
  dropEmpty(top, 'lastElementChild');
  if (top instanceof HTMLOListElement && rest instanceof HTMLOListElement) rest.start = top.start + top.children.length;
  if (rest) dropEmpty(rest, 'firstElementChild');
  const [first] = blocks;
  if (first.localName === 'p' && line?.isConnected) {
    goOn(line, first);
    first.remove();
  }
  const last = blocks.at(-1)!;
  const after = rest?.isConnected && (rest.matches(LINE) ? rest : rest.querySelector(LINE));
  if (after && last.localName === 'p' && last.isConnected && !withEnd) {
    after.prepend(...last.childNodes);
    last.remove();
  }
}

/** List items that are inserted into a list become part of it. */
function insertEntries(entry: HTMLElement, place: Range, lists: readonly HTMLElement[]): void {
  const entries = lists.flatMap((list) => [...list.children] as HTMLElement[]);
  // Items from another list continue the numbers of this one.
  const listOf = (one: HTMLElement) => one.dataset.number?.split('.')[0];
  for (const one of entries.flatMap((top) => [top, ...$$('li', top)])) if (listOf(one) !== listOf(entry)) delete one.dataset.number;
  const rest = entry.cloneNode() as HTMLElement;
  if (entry.lastChild) place.setEndAfter(entry.lastChild);
  rest.append(place.extractContents());
  const inner = [...rest.children].filter(isList);
  entry.after(...entries);
  // If no text is left of the old item, its sublists move to the last new item.
  if (isEmpty(textOf(rest))) entries.at(-1)!.append(...inner);
  else entries.at(-1)!.after(rest);
  if (isEmpty(entry)) entry.remove();
}

/** A copy of a list item or line without its sublists. */
function textOf(line: HTMLElement): HTMLElement {
  const text = line.cloneNode(true) as HTMLElement;
  for (const list of [...text.children].filter(isList)) list.remove();
  return text;
}

/** Appends the text of one line to another. */
function goOn(line: HTMLElement, next: HTMLElement): void {
  if (line.lastChild instanceof HTMLBRElement) line.lastChild.remove();
  line.append(...next.childNodes);
}

const lastLine = (block: HTMLElement): HTMLElement | undefined =>
  block.matches('table, hr') ? undefined : [block, ...$$(LINE, block)].findLast((line) => line.matches(LINE));

/** The top-level block of `box` that contains `place`. */
function topAt(box: Element, place: Node): Element | null {
  if (place === box) return null;
  return place.parentNode === box ? (place as Element) : topAt(box, place.parentNode!);
}

/** Removes an empty line that the split has left at one end of a block. */
function dropEmpty(block: Element, side: 'firstElementChild' | 'lastElementChild'): void {
  let line = block;
  for (let next = line[side]; isBlock(next); next = line[side]) line = next;
  if (isEmpty(line)) dropBlock(line);
}
