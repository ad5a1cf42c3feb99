import { descendants } from '../read/xml';
import { dropHalves } from './fields';
import { elementsOf, removeProperties, shell } from './xml';

/** Elements that must not be copied, since each may exist only once: notes, comments, bookmarks, text boxes. */
const ONCE =
  /^(?:footnoteReference|endnoteReference|commentReference|txbxContent|(?:bookmark|commentRange|perm|moveFromRange|moveToRange|custom\w+Range)(?:Start|End))$/;

/** A copy of a paragraph with its text, or of a table, row or cell without its content. */
export function likeness(original: Element): Element {
  if (original.localName !== 'p') return withoutIds(shell(original));
  const copy = withoutIds(original.cloneNode(true) as Element);
  for (const one of descendants(copy, '*')) {
    if (!ONCE.test(one.localName)) continue;
    // A run with a note has little more than its mark, and a drawing with a text box little more than the box.
    (one.closest('r > *') ?? one).remove();
  }
  dropHalves(copy);
  for (const properties of descendants(copy, 'pPr')) removeProperties(properties, 'sectPr', 'pPrChange');
  for (const properties of descendants(copy, 'sdtPr')) removeProperties(properties, 'id');
  return copy;
}

function withoutIds(element: Element): Element {
  for (const { name, localName } of [...element.attributes]) if (/^(?:para|text)Id$/.test(localName)) element.removeAttribute(name);
  return element;
}

/** A new row with the style of the one above it. */
export function newRow(above: Element): Element {
  if (above.localName !== 'tr') return elementsOf('<w:tr/>', above)[0];
  const row = shell(above);
  for (const one of row.children) removeProperties(one, 'tblHeader', 'ins', 'del', 'trPrChange');
  return row;
}

/** A new cell with the style of the one above it. */
export function newCell(row: Element, above: Element | undefined): Element {
  if (!above) return elementsOf('<w:tc/>', row)[0];
  const cell = shell(above);
  for (const one of cell.children) removeProperties(one, 'vMerge');
  return cell;
}
