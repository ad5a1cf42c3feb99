import type { Source } from './source';
import { descendants } from './xml';

/** What of the text can be found again by its mark: paragraphs, tables, their rows and their cells. */
const KINDS = ['p', 'tbl', 'tr', 'tc'];

/** The elements of the text by their marks. Each reading of the same text gives the same. */
export const markedElements = (body: Element): Map<string, Element> =>
  new Map(KINDS.flatMap((kind) => descendants(body, kind).map((element, i): [string, Element] => [`${kind}${i}`, element])));

/** Has what stands on the sheet remember the element that it was read from. */
export const markOf = (element: Element, { marks }: Source): string => ` data-from="${marks.get(element)}"`;
