import { EDGE, elementOf } from './lines';

/** A style that is on or off. Files have it as an element, the browser and this editor as CSS. */
interface Toggle {
  tags: string;
  property: string;
  on: string;
  off?: string;
}

const TOGGLES: Record<string, Toggle | undefined> = {
  bold: { tags: 'b, strong', property: 'font-weight', on: 'bold', off: 'normal' },
  italic: { tags: 'i, em', property: 'font-style', on: 'italic', off: 'normal' },
  underline: { tags: 'u, ins', property: 'text-decoration-line', on: 'underline' },
  strikeThrough: { tags: 's, strike, del', property: 'text-decoration-line', on: 'line-through' },
};

const STYLES: Record<string, string> = { foreColor: 'color', hiliteColor: 'background-color', fontSize: 'font-size' };

/** The text nodes of the selection, split at its ends. */
function selectedTexts(range: Range): Text[] {
  const { startContainer, startOffset, endContainer, endOffset } = range;
  if (endContainer instanceof Text && endOffset < endContainer.length) endContainer.splitText(endOffset);
  if (startContainer instanceof Text && startOffset > 0) startContainer.splitText(startOffset);
  const texts: Text[] = [];
  const walker = document.createTreeWalker(elementOf(range.commonAncestorContainer), NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const isInside = (text: Text) => text.length > 0 && range.comparePoint(text, 0) === 0 && range.comparePoint(text, text.length) === 0;
  return texts
    .slice(texts.findIndex(isInside), texts.findLastIndex(isInside) + 1)
    .filter((text) => text.length && !text.parentElement!.matches('ul, ol, table, tbody, tr'));
}

/** The inline elements around a text node, the outermost first. */
function looksAround(text: Text): HTMLElement[] {
  const around: HTMLElement[] = [];
  for (let at = text.parentElement; at && !at.matches(EDGE); at = at.parentElement) around.unshift(at);
  return around;
}

/** Splits an element so that it contains only this text node. */
function isolate(text: Text, element: HTMLElement): void {
  for (let at: Node = text; at !== element; at = at.parentNode!) {
    const parent = at.parentNode as HTMLElement;
    for (const [side, move] of [
      ['previousSibling', 'before'],
      ['nextSibling', 'after'],
    ] as const) {
      if (!at[side]) continue;
      const rest = parent.cloneNode() as HTMLElement;
      parent[move](rest);
      while (at[side]) rest[side === 'nextSibling' ? 'append' : 'prepend'](at[side]);
    }
  }
}

const unwrap = (element: Element): void => element.replaceWith(...element.childNodes);

/** The `<span>` that contains only this text node, created if necessary. */
function ownSpan(text: Text): HTMLElement {
  const parent = text.parentElement!;
  if (parent.localName === 'span' && parent.childNodes.length === 1) return parent;
  const span = document.createElement('span');
  text.replaceWith(span);
  span.append(text);
  return span;
}

const gives = ({ tags, property, on }: Toggle, element: HTMLElement): boolean => {
  const value = element.style.getPropertyValue(property);
  return value ? value.includes(on) || Number(value) >= 600 : element.matches(tags);
};

function takeOff(text: Text, toggle: Toggle): void {
  for (const element of looksAround(text).filter((around) => gives(toggle, around))) {
    isolate(text, element);
    const { property, on } = toggle;
    const left = element.style.getPropertyValue(property).replace(on, '').trim();
    element.style.setProperty(property, /[a-z]/.test(left) ? left : '');
    if (!element.getAttribute('style')) element.removeAttribute('style');
    if (element.matches(toggle.tags) || !element.attributes.length) unwrap(element);
  }
}

function putOn(text: Text, toggle: Toggle): void {
  const { tags, property, on, off } = toggle;
  const around = looksAround(text).filter((element) => element.style.getPropertyValue(property) || element.matches(tags));
  // Text decorations of nested elements add up. For other styles, the innermost element decides.
  if ((off ? around.slice(-1) : around).some((element) => gives(toggle, element))) return;
  const { style } = ownSpan(text);
  // A text may be underlined and struck through at once.
  const others = property === 'text-decoration-line' ? style.getPropertyValue(property) : '';
  style.setProperty(property, `${others} ${on}`.trim());
}

/** Removes a style that comes from the block: headings are bold by default, quotations italic. */
function thinOut(texts: readonly Text[], { property, off }: Toggle): void {
  if (!off) return;
  const look = (text: Text) => getComputedStyle(text.parentElement!).getPropertyValue(property);
  for (const text of texts.filter((one) => /^(?:italic|[6-9]00)$/.test(look(one)))) ownSpan(text).style.setProperty(property, off);
}

function clear(text: Text): void {
  for (const element of looksAround(text)) {
    if (element.localName === 'a' || element.role) continue;
    isolate(text, element);
    unwrap(element);
  }
}

export const isLook = (command: string): boolean => command in TOGGLES || command in STYLES || command === 'removeFormat';

/**
 * Changes the style of the selected text and returns the new selection. `document.execCommand` causes a layout of the
 * whole document for each text node, which takes minutes for a long one.
 */
export function dress(range: Range, command: string, value = ''): Range {
  const toggle = TOGGLES[command];
  const off = toggle && document.queryCommandState(command);
  const texts = selectedTexts(range);
  if (!texts.length) return range;
  if (off) {
    for (const text of texts) takeOff(text, toggle);
    thinOut(texts, toggle);
  } else if (toggle) for (const text of texts) putOn(text, toggle);
  else if (command in STYLES) for (const text of texts) ownSpan(text).style.setProperty(STYLES[command], value);
  else for (const text of texts) clear(text);
  const selection = document.createRange();
  const last = texts.at(-1)!;
  selection.setStart(texts[0], 0);
  selection.setEnd(last, last.length);
  return selection;
}
