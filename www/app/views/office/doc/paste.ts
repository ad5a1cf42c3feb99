import { insertPicture } from './insert';
import { isBlock, isEmpty, lineAt, retag } from './lines';
import type { Surface } from './surface';

/** What a document can carry: all else of a foreign page stays behind. */
const ATTRIBUTES = new Set(['href', 'src', 'colspan', 'rowspan', 'start', 'style', 'data-from']);
const STYLES = new Set(
  'font-weight font-style text-decoration text-decoration-line color background-color font-size font-family text-align margin-left'.split(
    ' ',
  ),
);

/** It is as large as its level: browsers write that out as well. */
const HEADING = 'h1, h2, h3, h4, h5, h6';

/** From 0, black, to 1. */
function brightness(colour: string): number {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map(Number);
  return (0.3 * red + 0.59 * green + 0.11 * blue) / 255;
}

function cleanStyle(element: HTMLElement): void {
  const { style } = element;
  for (const name of [...style]) if (!STYLES.has(name)) style.removeProperty(name);
  // Browsers write out how the text looked where it was copied, in pixels. What somebody chose is in points.
  if (!style.fontSize.endsWith('pt') || element.matches(HEADING)) style.fontSize = '';
  if (style.fontFamily.includes('Carlito')) style.fontFamily = '';
  if (style.fontWeight === 'normal' || style.fontWeight === '400') style.fontWeight = '';
  if (style.fontStyle === 'normal') style.fontStyle = '';
  if (style.textAlign === 'start') style.textAlign = '';
  // What was copied from a dark page would be white on white here.
  const text = brightness(style.color);
  if (text === 0 || text > 0.8) style.color = '';
  if (brightness(style.backgroundColor) < 0.3) style.backgroundColor = '';
}

/**
 * Programs put comments and line breaks around what was copied. Inserted with it, they would be a last line of their own,
 * where the caret goes astray.
 */
function dropFrame(body: HTMLElement): void {
  const comments = document.createNodeIterator(body, NodeFilter.SHOW_COMMENT);
  for (let comment = comments.nextNode(); comment; comment = comments.nextNode()) (comment as Comment).remove();
  body.normalize();
  for (const end of [body.firstChild, body.lastChild]) if (end instanceof Text && /^\s*\n\s*$/.test(end.data)) end.remove();
}

/** The markup of another program or page, as our document would have it. */
function cleanPasted(markup: string): HTMLElement {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  dropFrame(body);
  for (const unseen of body.querySelectorAll('script, style, meta, link, title, template, iframe, object, svg, .Apple-interchange-newline'))
    unseen.remove();
  for (const element of body.querySelectorAll<HTMLElement>('*')) {
    for (const { name } of [...element.attributes]) if (!ATTRIBUTES.has(name)) element.removeAttribute(name);
    cleanStyle(element);
    if (!element.getAttribute('style')) element.removeAttribute('style');
    if (element.localName === 'div' && ![...element.childNodes].some(isBlock)) retag(element, 'p');
  }
  return body;
}

/** Words out of a line look like those around them, and bring no line of their own along. Only an empty line becomes as theirs was. */
function insertMarkup(surface: Surface, markup: string): void {
  surface.edit(({ startContainer, collapsed }) => {
    const pasted = cleanPasted(markup);
    const only = pasted.childNodes.length === 1 && pasted.querySelector(`:scope > :is(p, ${HEADING})`);
    const line = lineAt(surface.el, startContainer);
    const isNew = collapsed && line && isEmpty(line);
    surface.format('insertHTML', (isNew || !only ? pasted : only).innerHTML);
  });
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

/** Text that is dragged to another place, or comes from elsewhere. What it leaves behind is the browser's business. */
export function onTextDropped(event: InputEvent, surface: Surface): void {
  const markup = event.dataTransfer?.getData('text/html');
  const [place] = event.getTargetRanges();
  if (!markup || !place) return;
  event.preventDefault();
  getSelection()!.collapse(place.startContainer, place.startOffset);
  insertMarkup(surface, markup);
}

/** A picture that is dropped stands where it fell. */
export function onDrop(event: DragEvent, surface: Surface): void {
  const picture = pictureIn(event.dataTransfer);
  if (!picture) return;
  event.preventDefault();
  // Not every browser tells the place; the caret's has to do then.
  const place = document.caretRangeFromPoint?.(event.clientX, event.clientY);
  if (place) getSelection()!.collapse(place.startContainer, place.startOffset);
  void insertPicture(surface, picture);
}
