import { textOfPart } from '../read/runs';
import type { Source } from '../read/source';
import { descendants } from '../read/xml';

/** Invisible elements that the user would miss, with their names in Russian. */
const CONTENT: Record<string, string> = {
  commentReference: 'примечания',
  drawing: 'рисунки и диаграммы',
  pict: 'рисунки и диаграммы',
  t: 'скрытый текст',
};

/** The names of invisible things in an element that the user would miss. */
export function unseenIn(element: Element, source: Source): string[] {
  const isUnseen = (one: Element) => (one.localName !== 't' || !!one.textContent) && !textOfPart(one, one.closest('r') ?? one, source);
  const named = (name: string) => [...(element.localName === name ? [element] : []), ...descendants(element, name)];
  return Object.keys(CONTENT)
    .filter((name) => named(name).some(isUnseen))
    .map((name) => CONTENT[name]);
}
