import { textOfPart } from '../read/runs';
import type { Source } from '../read/source';
import { descendants } from '../read/xml';

/** What a text may hold that the sheet doesn't show, in words for the user. */
const CONTENT: Record<string, string> = {
  footnoteReference: 'сноски',
  endnoteReference: 'сноски',
  commentReference: 'примечания',
  oMath: 'формулы',
  drawing: 'рисунки и диаграммы',
  pict: 'рисунки и диаграммы',
  object: 'рисунки и диаграммы',
  sym: 'значки',
  t: 'скрытый текст',
};

/** What somebody would miss of an element, and can't see on the sheet. */
export function unseenIn(element: Element, source: Source): string[] {
  const isUnseen = (one: Element) => (one.localName !== 't' || !!one.textContent) && !textOfPart(one, one.closest('r') ?? one, source);
  const named = (name: string) => [...(element.localName === name ? [element] : []), ...descendants(element, name)];
  return Object.keys(CONTENT)
    .filter((name) => named(name).some(isUnseen))
    .map((name) => CONTENT[name]);
}
