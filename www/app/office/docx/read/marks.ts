import type { Source } from './source';
import { descendants } from './xml';

/** The elements that get a mark: paragraphs, tables, rows and cells. */
const KINDS = ['p', 'tbl', 'tr', 'tc'];

/** The elements by mark. Reading the same document again gives the same marks. */
export const markedElements = (body: Element): Map<string, Element> =>
  new Map(KINDS.flatMap((kind) => descendants(body, kind).map((element, i): [string, Element] => [`${kind}${i}`, element])));

/** The attribute with the mark of an element. */
export const markOf = (element: Element, { marks }: Source): string => ` data-from="${marks.get(element)}"`;
