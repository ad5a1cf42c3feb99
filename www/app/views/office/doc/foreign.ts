import { $$ } from '#kit/html';
import { isBlock, retag, wrapLoose } from './lines';

/** The attributes and styles that a document may have. All others are removed from pasted content. */
const ATTRIBUTES = new Set(['href', 'src', 'colspan', 'rowspan', 'start', 'style', 'data-from', 'data-number']);
const STYLES = new Set(
  'font-weight font-style text-decoration text-decoration-line color background-color font-size font-family text-align margin-left'.split(
    ' ',
  ),
);

/** Browsers add a font size to copied headings, which already have the one of their level. */
const HEADING = 'h1, h2, h3, h4, h5, h6';

/** The brightness of a colour, from 0 (black) to 1. */
function brightness(colour: string): number {
  const [red = 0, green = 0, blue = 0] = (colour.match(/[\d.]+/g) ?? []).map(Number);
  return (0.3 * red + 0.59 * green + 0.11 * blue) / 255;
}

function cleanStyle(element: HTMLElement, usualFont: string): void {
  const { style } = element;
  for (const name of [...style]) if (!STYLES.has(name)) style.removeProperty(name);
  // Browsers add the computed style in pixels to copied text. A size that somebody has chosen is in points.
  if (!style.fontSize.endsWith('pt') || element.matches(HEADING)) style.fontSize = '';
  if (style.fontFamily === usualFont) style.fontFamily = '';
  if (style.fontWeight === 'normal' || style.fontWeight === '400') style.fontWeight = '';
  if (style.fontStyle === 'normal') style.fontStyle = '';
  if (style.textAlign === 'start') style.textAlign = '';
  // Text copied from a dark page would be white on white here.
  const text = brightness(style.color);
  if (text === 0 || text > 0.8) style.color = '';
  if (brightness(style.backgroundColor) < 0.3) style.backgroundColor = '';
}

/** Programs put comments and line breaks around copied content. Pasted, they would add a last line in which the caret behaves oddly. */
function dropFrame(body: HTMLElement): void {
  const comments = document.createNodeIterator(body, NodeFilter.SHOW_COMMENT);
  for (let comment = comments.nextNode(); comment; comment = comments.nextNode()) (comment as Comment).remove();
  body.normalize();
  for (const end of [body.firstChild, body.lastChild]) if (end instanceof Text && /^\s*\n\s*$/.test(end.data)) end.remove();
}

/** Elements that can contain blocks. */
const BOXES = 'li, ul, ol, table, thead, tbody, tfoot, tr, td, th, blockquote, body';

export interface Pasted {
  /** Either blocks only, or a part of a line. */
  nodes: ChildNode[];
  /** Whether the last line was copied as a whole, with its line break. */
  withEnd: boolean;
}

/** Cleans the HTML of another program or page, so that it can be pasted into the document. */
export function cleanPasted(markup: string, sheet: HTMLElement): Pasted {
  const { fontFamily } = getComputedStyle(sheet);
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  dropFrame(body);
  const withEnd = !!body.lastElementChild?.matches('.Apple-interchange-newline');
  for (const unseen of body.querySelectorAll('script, style, meta, link, title, template, iframe, object, svg, .Apple-interchange-newline'))
    unseen.remove();
  const keyOf = (one: HTMLElement | null) => one?.dataset.from?.split('-')[0];
  const own = keyOf(sheet.querySelector('[data-from]'));
  for (const element of $$('*', body)) {
    // Placeholders only mean something in their own document. Copied words aren't a tracked insertion.
    if (element.dataset.for) {
      if (element.dataset.for.split('-')[0] !== own) element.remove();
      continue;
    }
    const isTracked = element.role === 'insertion' && keyOf(element.closest('[data-from]')) === own;
    // The pasted text doesn't belong to the numbering of this document: the numbers of its headings become text.
    if (element.dataset.number && keyOf(element) !== own) {
      delete element.dataset.number;
      if (element.matches(HEADING)) element.prepend(`${element.dataset.label ?? ''} `);
    }
    const kept = element.matches('hr.pb, ol.multilevel') ? ['class'] : isTracked ? ['role', 'title'] : [];
    for (const { name } of [...element.attributes]) if (!ATTRIBUTES.has(name) && !kept.includes(name)) element.removeAttribute(name);
    cleanStyle(element, fontFamily);
    if (!element.getAttribute('style')) element.removeAttribute('style');
  }
  for (const element of [...$$('*', body).reverse(), body]) {
    if (![...element.childNodes].some(isBlock)) {
      if (element.matches('div, section, article')) retag(element, 'p');
      else if (element.matches('span:not([style], [role], [data-for])')) element.replaceWith(...element.childNodes);
    } else if (element.matches('li')) {
      if (element.children.length === 1 && element.firstElementChild!.localName === 'p')
        element.replaceChildren(...element.firstElementChild!.childNodes);
    } else if (!element.matches('ul, ol, table, thead, tbody, tfoot, tr')) {
      wrapLoose(element);
      if (!element.matches(BOXES)) element.replaceWith(...element.childNodes);
    }
  }
  return { nodes: [...body.childNodes], withEnd };
}
