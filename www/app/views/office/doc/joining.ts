import { boxAt, dropBlock, elementOf, isBlock, isEmpty, isList, lineAt, putCaret } from './lines';

/**
 * Deletes a selection across several lines and joins the rest into one line with the style of the first. The browser
 * would keep the style of the second part in inline styles. Returns false when the browser has to do it anyway.
 */
export function deleteAcross(surface: HTMLElement, range: AbstractRange): boolean {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const [first, last] = [lineAt(surface, startContainer), lineAt(surface, endContainer)];
  if (!first || !last || last.contains(first) || boxAt(surface, startContainer) !== boxAt(surface, endContainer)) return false;
  const gone = document.createRange();
  gone.setStart(startContainer, startOffset);
  gone.setEnd(endContainer, endOffset);
  gone.deleteContents();

  // If the whole first line is deleted, the remaining text keeps its own style.
  if (isEmpty(first) && !first.contains(last)) {
    dropBlock(first);
    if (isEmpty(last)) last.replaceChildren(document.createElement('br'));
    putCaret(last);
    return true;
  }
  const inner = [...first.children].find(isList) ?? null;
  if (first.lastChild instanceof HTMLBRElement) first.lastChild.remove();
  const end = document.createTextNode('');
  first.insertBefore(end, inner);
  for (const node of [...last.childNodes]) {
    if (isBlock(node)) break;
    first.insertBefore(node, inner);
  }
  // Sublists of the deleted item move to the previous one.
  if (last.childElementCount) first.append(...last.children);
  dropBlock(last);
  if (isEmpty(first) && !first.querySelector('br')) first.prepend(document.createElement('br'));
  const at = document.createRange();
  at.setStartBefore(end);
  getSelection()!.collapse(at.startContainer, at.startOffset);
  end.remove();
  return true;
}

/**
 * The empty line of a list or quotation with the caret, which Enter ends. The browser would leave invalid lists
 * behind, and stay in a quotation.
 */
export function isOnEmptyLine(surface: HTMLElement): HTMLElement | null {
  const { anchorNode, isCollapsed } = getSelection()!;
  const line = anchorNode && isCollapsed ? lineAt(surface, anchorNode) : null;
  return line && isEmpty(line) && elementOf(line).closest('li, blockquote') ? line : null;
}
