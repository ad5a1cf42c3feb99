/** Parses XML. Undefined if it is broken. Parsing a long text as a fragment inside an empty root takes the browser a fifth of the time. */
export function parseXml(text: string): Document | undefined {
  const [start = '', name] = /<([\w:]+)(?:\s[^<>]*)?>/.exec(text) ?? [];
  const end = text.lastIndexOf(`</${name}>`);
  if (end < 0) return parseWhole(text);
  const document = parseWhole(`${start}</${name}>`);
  if (!document) return undefined;
  const range = document.createRange();
  range.selectNodeContents(document.documentElement);
  try {
    range.insertNode(range.createContextualFragment(text.slice(text.indexOf(start) + start.length, end)));
    return document;
  } catch {
    return parseWhole(text);
  }
}

function parseWhole(text: string): Document | undefined {
  const document = new DOMParser().parseFromString(text, 'application/xml');
  return document.querySelector('parsererror') ? undefined : document;
}

export const descendants = (root: Document | Element | undefined, name: string): Element[] =>
  root ? [...root.getElementsByTagNameNS('*', name)] : [];

export function child(parent: Element | undefined, name: string): Element | undefined {
  for (let at = parent?.firstElementChild; at; at = at.nextElementSibling) if (at.localName === name) return at;
}

/** An attribute in the namespace of its element. */
export const attribute = (element: Element | undefined, name: string): string | undefined =>
  element?.getAttributeNS(element.namespaceURI, name) ?? element?.getAttribute(`w:${name}`) ?? undefined;

/** The format writes most properties as `<name w:val="…"/>`. */
export const property = (parent: Element | undefined, name: string): string | undefined => attribute(child(parent, name), 'val');

/** A property that is on or off. Without a value, it is on. */
export function toggle(parent: Element | undefined, name: string): boolean {
  const element = child(parent, name);
  return !!element && !['0', 'false', 'off'].includes(attribute(element, 'val') ?? '');
}

/** The id of a relationship, which may be in either of two namespaces. */
export const relationId = (element: Element | undefined, name: string): string | undefined =>
  [...(element?.attributes ?? [])].find(
    (at) => at.name === `r:${name}` || (at.localName === name && at.namespaceURI?.endsWith('/relationships')),
  )?.value;

/** Elements that only mark their content: insertions, moved text, content controls, tags and fields, and the newer of two alternatives. */
const WRAPPERS = new Set('ins moveTo sdt sdtContent customXml smartTag fldSimple dir bdo AlternateContent Choice'.split(' '));

/** The children of an element, with those of wrappers in their places. Callers must skip deletions and moved text. */
export function* contents(parent: Element): Generator<Element> {
  for (let at = parent.firstElementChild; at; at = at.nextElementSibling) {
    if (WRAPPERS.has(at.localName)) yield* contents(at);
    else yield at;
  }
}
