import { child, property } from '../read/xml';
import type { Context, Item } from '../write/blocks';
import { textIndent } from '../write/numbering';
import type { OpenedPackage } from './package';
import { elementsOf, propertiesOf, removeProperties, setProperty } from './xml';

const listOf = ({ item }: Context): string => (item && !item.labelled ? `${item.numbered} ${item.level}` : '');
const indentOf = ({ item, indent = 0 }: Context): number => (item?.labelled ? indent + textIndent(item.level) : indent);

export const sameContext = (one: Context, other: Context): boolean =>
  one.style === other.style && one.alignment === other.alignment && indentOf(one) === indentOf(other) && listOf(one) === listOf(other);

/** Changes what the user changed about a paragraph; all else that the file says of it stays. */
export function settle(paragraph: Element, before: Context, after: Context, file: OpenedPackage): void {
  if (sameContext(before, after)) return;
  const properties = propertiesOf(paragraph);
  const set = (xml: string) => setProperty(properties, elementsOf(xml, properties)[0]);
  const { item } = after;
  const numbering = child(properties, 'numPr');
  if (before.style !== after.style) {
    removeProperties(properties, 'pStyle');
    if (after.style) set(`<w:pStyle w:val="${file.style(after.style)}"/>`);
  }
  if (before.alignment !== after.alignment) set(`<w:jc w:val="${after.alignment ?? 'left'}"/>`);
  if (listOf(before) !== listOf(after)) {
    // The list's own indentation is the right one for its entries.
    removeProperties(properties, 'numPr', 'ind');
    if (item && !item.labelled) set(numberingXml(item, before.item, numbering, file));
  }
  if (indentOf(before) === indentOf(after)) return;
  const indentation = child(properties, 'ind') ?? elementsOf('<w:ind/>', properties)[0];
  for (const { name, localName } of [...indentation.attributes]) if (/^(?:left|start)/.test(localName)) indentation.removeAttribute(name);
  indentation.setAttributeNS(properties.namespaceURI, 'w:left', String(indentOf(after)));
  setProperty(properties, indentation);
}

/** An entry that only moves to another level stays in its list. */
function numberingXml(item: Item, before: Item | undefined, numbering: Element | undefined, file: OpenedPackage): string {
  const list = before?.numbered === item.numbered ? property(numbering, 'numId') : undefined;
  return `<w:numPr><w:ilvl w:val="${item.level}"/><w:numId w:val="${list ?? item.numbering(file)}"/></w:numPr>`;
}
