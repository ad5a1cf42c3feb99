/*
 * Compares paragraphs of the editor by their contexts, and carries differences over to the
 * properties of a paragraph in the file. The comparisons reduce a context to style, alignment,
 * effective indentation and list, so different routes to the same look count as equal. The same
 * reductions decide in `settle` which properties are written, and its list step must precede the
 * indentation step, because it removes `ind`.
 */
import { child } from '../read/xml';
import type { Block, Context, Item } from '../write/blocks';
import { textIndent } from '../write/numbering';
import { sameFormat } from './looks';
import type { OpenedPackage } from './package';
import { elementsOf, propertiesOf, removeProperties, setProperty } from './xml';

/**
 * An entry with a `number` is known by it, such as "5.2", others by `numbered` and `level`.
 * Labelled items don't count as entries and fall back to the number of the context.
 */
const listOf = ({ item, number = '' }: Context): string =>
  item && !item.labelled ? (item.number ?? `${item.numbered} ${item.level}`) : number;
const indentOf = ({ item, indent = 0 }: Context): number => (item?.labelled ? indent + textIndent(item.level) : indent);

/**
 * Leaves out the character format, which callers must compare themselves.
 */
export const sameContext = (one: Context, other: Context): boolean =>
  one.style === other.style && one.alignment === other.alignment && indentOf(one) === indentOf(other) && listOf(one) === listOf(other);

/** Whether two groups of blocks have the same content in the same form. */
export function sameBlocks(one: readonly Block[], other: readonly Block[]): boolean {
  return (
    one.length === other.length &&
    one.every((block, i) => {
      const now = other[i];
      if (block.kind !== now.kind || !sameContext(block.context, now.context) || !sameFormat(block.context.format, now.context.format))
        return false;
      // Tables and other blocks without lines are compared by class alone, so changed cells make
      // no difference here.
      if (block.kind !== 'line' || now.kind !== 'line') return block.within.className === now.within.className;
      return block.nodes.length === now.nodes.length && block.nodes.every((node, at) => node.isEqualNode(now.nodes[at]));
    })
  );
}

/** Changes only those properties of a paragraph that the user has changed. */
export function settle(paragraph: Element, before: Context, after: Context, file: OpenedPackage): void {
  if (sameContext(before, after)) return;
  const properties = propertiesOf(paragraph);
  const set = (xml: string) => setProperty(properties, elementsOf(xml, properties)[0]);
  const { item } = after;
  if (before.style !== after.style) {
    removeProperties(properties, 'pStyle');
    if (after.style) set(`<w:pStyle w:val="${file.style(after.style)}"/>`);
  }
  // A missing alignment is written out as left, since the style could otherwise impose its own.
  if (before.alignment !== after.alignment) set(`<w:jc w:val="${after.alignment ?? 'left'}"/>`);
  if (listOf(before) !== listOf(after)) {
    // List entries get their indentation from the list.
    removeProperties(properties, 'numPr', 'ind');
    if (item && !item.labelled) set(numberingXml(item, file));
    // The style of a heading may number it.
    else if (before.number) set('<w:numPr><w:numId w:val="0"/></w:numPr>');
  }
  if (indentOf(before) === indentOf(after)) return;
  // Reusing the element keeps its other attributes, such as a hanging indent.
  const indentation = child(properties, 'ind') ?? elementsOf('<w:ind/>', properties)[0];
  // Variants such as `leftChars` go too, as they could override the new value. The attributes are
  // copied first because the list shrinks during removal.
  for (const { name, localName } of [...indentation.attributes]) if (/^(?:left|start)/.test(localName)) indentation.removeAttribute(name);
  indentation.setAttributeNS(properties.namespaceURI, 'w:left', String(indentOf(after)));
  setProperty(properties, indentation);
}

function numberingXml(item: Item, file: OpenedPackage): string {
  const { level, numbering } = inFile(item);
  return `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${numbering(file)}"/></w:numPr>`;
}

/** The list entry with its list and level in the file. */
export function inFile(item: Item): Item {
  // "5.2" gives list 5 and level 2, and `numbering` then returns 5 without consulting the package.
  const [list, level] = item.number?.split('.').map(Number) ?? [];
  return list === undefined ? item : { ...item, level, numbering: () => list };
}
