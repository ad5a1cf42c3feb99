import type { Source } from './source';
import { descendants } from './xml';

/** Elements that the sheet can't show as they are. It has placeholders for them. */
export const WITH_PLACEHOLDER = ['del', 'moveFrom', 'oMath', 'drawing', 'pict', 'object', 'sym', 'footnoteReference', 'endnoteReference'];

/** The elements that get a mark: paragraphs, tables, rows, cells, and those with placeholders. */
const KINDS = ['p', 'tbl', 'tr', 'tc', ...WITH_PLACEHOLDER];

/** The elements by mark. Reading the same document again gives the same marks. */
export const markedElements = (body: Element): Map<string, Element> =>
  new Map(KINDS.flatMap((kind) => descendants(body, kind).map((element, i): [string, Element] => [`${kind}${i}`, element])));

/** The attribute with the mark of an element, for its copy on the sheet or for its placeholder. */
export const markOf = (element: Element, { marks }: Source, as: 'from' | 'for' = 'from'): string => ` data-${as}="${marks.get(element)}"`;
