import { OPEN_XML, RELATIONS } from '../write/names';

/** Short pieces of XML that a large change needs again and again. */
const known = new WeakMap<Document, Map<string, Element[]>>();
const LONGEST_KNOWN = 200;

/** Parses XML with the prefixes of our own writer into elements for another document. */
export function elementsOf(xml: string, into: Element): Element[] {
  if (xml.length > LONGEST_KNOWN) return parsed(xml, into);
  const there = known.get(into.ownerDocument) ?? new Map<string, Element[]>();
  known.set(into.ownerDocument, there);
  const elements = there.get(xml) ?? parsed(xml, into);
  there.set(xml, elements);
  return elements.map((element) => element.cloneNode(true) as Element);
}

function parsed(xml: string, into: Element): Element[] {
  // The format has two sets of namespaces, and a file uses one of them.
  const word = into.namespaceURI;
  const text = `<x xmlns="${word}" xmlns:w="${word}" xmlns:r="${RELATIONS}" xmlns:wp="${OPEN_XML}/drawingml/2006/wordprocessingDrawing" \
xmlns:a="${OPEN_XML}/drawingml/2006/main" xmlns:pic="${OPEN_XML}/drawingml/2006/picture">${xml}</x>`;
  const { documentElement } = new DOMParser().parseFromString(text, 'application/xml');
  return [...documentElement.children].map((element) => into.ownerDocument.importNode(element, true));
}

/** The order that the format demands. Some programs refuse a file with another one. */
const PARAGRAPH =
  'pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku ' +
  'wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents ' +
  'suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange';
const RUN =
  'rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish webHidden color ' +
  'spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath rPrChange';
const ORDERS: Record<string, string[]> = { pPr: PARAGRAPH.split(' '), rPr: RUN.split(' ') };

/** Sets a property, at the place that the format demands. */
export function setProperty(properties: Element, property: Element): void {
  removeProperties(properties, property.localName);
  const order = ORDERS[properties.localName] ?? [];
  const later = order.slice(order.indexOf(property.localName) + 1);
  properties.insertBefore(property, [...properties.children].find(({ localName }) => later.includes(localName)) ?? null);
}

export function removeProperties(properties: Element, ...names: string[]): void {
  for (const property of [...properties.children]) if (names.includes(property.localName)) property.remove();
}

/** The properties of a paragraph or run, which must be its first child. */
export function propertiesOf(element: Element): Element {
  const name = `${element.localName}Pr`;
  const [first] = element.children;
  if (first?.localName === name) return first;
  const [made] = elementsOf(`<w:${name}/>`, element);
  element.prepend(made);
  return made;
}

/** Elements that describe the one around them. */
const DESCRIBES = /Pr$|^(?:fldData|tblGrid)$/;

/** A copy of an element with its properties, but without its content. */
export function shell(old: Element): Element {
  const made = old.cloneNode() as Element;
  for (const one of old.children) if (DESCRIBES.test(one.localName)) made.append(one.cloneNode(true));
  return made;
}

/** Removes a part of a run, and the run if nothing else was in it. */
export function dropPart(part: Element): void {
  const run = part.parentElement!;
  part.remove();
  if ([...run.children].every(({ localName }) => localName === 'rPr')) run.remove();
}
