import { descendants } from '../read/xml';
import { removeProperties, shell } from './xml';

/** What others refer to, or belongs to one place: notes, comments, bookmarks, text boxes. */
const ONCE =
  /^(?:footnoteReference|endnoteReference|commentReference|txbxContent|(?:bookmark|commentRange|perm|moveFromRange|moveToRange|custom\w+Range)(?:Start|End))$/;

/** A second piece like one of the file: a paragraph with its text, a table, row or cell without its content. */
export function likeness(original: Element): Element {
  if (original.localName !== 'p') return withoutIds(shell(original));
  const copy = withoutIds(original.cloneNode(true) as Element);
  for (const one of descendants(copy, '*')) {
    if (!ONCE.test(one.localName)) continue;
    // A run has little more than the mark of a note, and a drawing little more than its text box.
    (one.closest('r > *') ?? one).remove();
  }
  for (const properties of descendants(copy, 'pPr')) removeProperties(properties, 'sectPr', 'pPrChange');
  for (const properties of descendants(copy, 'sdtPr')) removeProperties(properties, 'id');
  return copy;
}

function withoutIds(element: Element): Element {
  for (const { name, localName } of [...element.attributes]) if (/^(?:para|text)Id$/.test(localName)) element.removeAttribute(name);
  return element;
}
