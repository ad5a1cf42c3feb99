import { insertBlocks } from './blocks';
import { cleanPasted } from './foreign';
import { insertPicture } from './insert';
import { isBlock, isEmpty, isLineStart, lineAt } from './lines';
import type { Surface } from './surface';

/** Blocks with a single line of text. */
const TEXT = 'p, h1, h2, h3, h4, h5, h6';

/** Inserts pasted HTML. A part of a line takes the style of the text around it; only an empty line takes the copied line's style. */
function insertMarkup(surface: Surface, markup: string): void {
  surface.edit((place) => {
    if (!place.collapsed) surface.format('delete');
    const { startContainer, startOffset } = getSelection()!.getRangeAt(0);
    const line = lineAt(surface.el, startContainer);
    const { nodes, withEnd } = cleanPasted(markup, surface.el);
    const blocks = nodes.filter(isBlock);
    const [only] = blocks;
    const isWord =
      blocks.length === 1 && only.matches(TEXT) && line && !isEmpty(line) && !(withEnd && isLineStart(line, startContainer, startOffset));
    if (blocks.length && !isWord) return insertBlocks(surface.el, blocks, withEnd);
    insertWords(isWord ? [...only.childNodes] : nodes);
  });
}

/** Inserts text and inline elements. The browser's `insertHTML` would add the document's whole style to each of them. */
function insertWords(nodes: ChildNode[]): void {
  if (!nodes.length) return;
  const place = getSelection()!.getRangeAt(0);
  const words = document.createDocumentFragment();
  words.append(...nodes);
  place.insertNode(words);
  place.setStartAfter(nodes.at(-1)!);
  getSelection()!.collapse(place.startContainer, place.startOffset);
}

const pictureIn = (data: DataTransfer | null): File | undefined => [...(data?.files ?? [])].find(({ type }) => type.startsWith('image/'));

export function onPaste(event: ClipboardEvent, surface: Surface): void {
  const data = event.clipboardData;
  const markup = data?.getData('text/html');
  const picture = pictureIn(data);
  event.preventDefault();
  if (markup) insertMarkup(surface, markup);
  else if (picture) void insertPicture(surface, picture);
  else surface.format('insertText', data?.getData('text/plain'));
}

/** Handles text that is dragged here. If it comes from this document, the browser removes the old text. */
export function onTextDropped(event: InputEvent, surface: Surface): void {
  const markup = event.dataTransfer?.getData('text/html');
  const [place] = event.getTargetRanges();
  if (!markup || !place) return;
  event.preventDefault();
  getSelection()!.collapse(place.startContainer, place.startOffset);
  insertMarkup(surface, markup);
}

/** Inserts a dropped picture where it was dropped. */
export function onDrop(event: DragEvent, surface: Surface): void {
  const picture = pictureIn(event.dataTransfer);
  if (!picture) return;
  event.preventDefault();
  // Some browsers lack `caretRangeFromPoint`: the picture goes to the caret there.
  const place = document.caretRangeFromPoint?.(event.clientX, event.clientY);
  if (place) getSelection()!.collapse(place.startContainer, place.startOffset);
  void insertPicture(surface, picture);
}
