/**
 * The document of an XML text; none if it is broken. Put into an empty root as a fragment, a long text takes
 * the browser a fifth of the time that it needs for a whole document.
 */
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

/** An attribute of the format itself, which stands in the namespace of its element. */
export const attribute = (element: Element | undefined, name: string): string | undefined =>
  element?.getAttributeNS(element.namespaceURI, name) ?? element?.getAttribute(`w:${name}`) ?? undefined;

/** `<name w:val="…"/>` is how the format writes most properties. */
export const property = (parent: Element | undefined, name: string): string | undefined => attribute(child(parent, name), 'val');

/** A property that is on or off; one without a value is on. */
export function toggle(parent: Element | undefined, name: string): boolean {
  const element = child(parent, name);
  return !!element && !['0', 'false', 'off'].includes(attribute(element, 'val') ?? '');
}

/** The id of a relationship: the standard has two namespaces for these. */
export const relationId = (element: Element | undefined, name: string): string | undefined =>
  [...(element?.attributes ?? [])].find(
    (at) => at.name === `r:${name}` || (at.localName === name && at.namespaceURI?.endsWith('/relationships')),
  )?.value;

/**
 * What only marks its content: insertions and texts moved here, content controls, tags and fields, and
 * the newer of two ways to write the same thing.
 */
const WRAPPERS = new Set('ins moveTo sdt sdtContent customXml smartTag fldSimple dir bdo AlternateContent Choice'.split(' '));

/** The children that matter, with those of the wrappers in their places. Deletions and texts moved away are for the caller to pass over. */
export function* contents(parent: Element): Generator<Element> {
  for (let at = parent.firstElementChild; at; at = at.nextElementSibling) {
    if (WRAPPERS.has(at.localName)) yield* contents(at);
    else yield at;
  }
}
