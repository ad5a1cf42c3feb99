import { boxAt, dropBlock, elementOf, isBlock, isEmpty, isList, lineAt, putCaret } from './lines';

/**
 * Deletes a text that goes over the end of a line, and joins what is left into one line that looks as the first did. The
 * browser would have the second part keep its look, in styles that nobody asked for. False where it has to do it all the same.
 */
export function deleteAcross(surface: HTMLElement, range: AbstractRange): boolean {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  const [first, last] = [lineAt(surface, startContainer), lineAt(surface, endContainer)];
  if (!first || !last || last.contains(first) || boxAt(surface, startContainer) !== boxAt(surface, endContainer)) return false;
  const gone = document.createRange();
  gone.setStart(startContainer, startOffset);
  gone.setEnd(endContainer, endOffset);
  gone.deleteContents();

  // A first line that is deleted as a whole doesn't hand on its look.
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
  // An entry leaves the entries below it to its neighbour.
  if (last.childElementCount) first.append(...last.children);
  dropBlock(last);
  if (isEmpty(first) && !first.querySelector('br')) first.prepend(document.createElement('br'));
  const at = document.createRange();
  at.setStartBefore(end);
  getSelection()!.collapse(at.startContainer, at.startOffset);
  end.remove();
  return true;
}

/** Enter in an empty entry or quotation ends it. The browser leaves broken lists behind, and never leaves a quotation. */
export function isOnEmptyLine(surface: HTMLElement): HTMLElement | null {
  const { anchorNode, isCollapsed } = getSelection()!;
  const line = anchorNode && isCollapsed ? lineAt(surface, anchorNode) : null;
  return line && isEmpty(line) && elementOf(line).closest('li, blockquote') ? line : null;
}
