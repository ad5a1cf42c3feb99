import { escapeHtml } from './read/markup';
import type { ListEntry } from './read/numbering';

/** The list and level of a line in the file. */
export interface ListPlace {
  list: string;
  level: number;
}

/** Attributes for the number of a line, and for its place: list, level, its depth on the sheet, and the kind of list. */
export const numberAttributes = ({ id, level, list, label }: ListEntry, depth: number): string =>
  ` data-number="${Number(id)}.${level}.${depth}.${list}"${list === 'ol' ? ` data-label="${escapeHtml(label)}"` : ''}`;

/**
 * The places of all list entries and numbered headings. If an entry was moved into or out of a list, its level changes. Entries that are
 * new, or come from the other kind of list, belong to the list around them.
 */
export function placesIn(sheet: HTMLElement): Map<HTMLElement, ListPlace> {
  const places = new Map<HTMLElement, ListPlace>();
  const shared = new Map<Element, ListPlace | undefined>();
  const placeOf = (line: HTMLElement): ListPlace | undefined => {
    const [list, level, depth, kind] = line.dataset.number?.split('.') ?? [];
    if (!list || (line.localName === 'li' && line.parentElement!.localName !== kind)) return undefined;
    const deeper = depth === '0' ? 0 : depthOf(line) - Number(depth);
    return { list, level: Math.min(Math.max(Number(level) + deeper, 0), DEEPEST) };
  };
  const inList = (list: HTMLElement): ListPlace | undefined => {
    for (const neighbour of list.children) {
      const place = placeOf(neighbour as HTMLElement);
      if (place) return place;
    }
    const outer = list.parentElement!.closest('li');
    const above = outer && list.localName === 'ol' && outer.parentElement!.localName === 'ol' && places.get(outer);
    const isFirst = outer?.querySelector('ol, ul') === list;
    return above && isFirst ? { list: above.list, level: Math.min(above.level + 1, DEEPEST) } : undefined;
  };
  for (const line of sheet.querySelectorAll<HTMLElement>('li, [data-number]')) {
    const list = line.parentElement!;
    let place = placeOf(line);
    if (!place && line.localName === 'li') {
      if (!shared.has(list)) shared.set(list, inList(list));
      place = shared.get(list);
    }
    if (place) places.set(line, place);
  }
  return places;
}

/** Writes the present places into a copy of the sheet, for comparison. */
export function settlePlaces(sheet: HTMLElement): void {
  const places = placesIn(sheet);
  for (const line of sheet.querySelectorAll<HTMLElement>('li, [data-number], [data-label]')) {
    const place = places.get(line);
    delete line.dataset.label;
    if (place) line.dataset.number = `${place.list}.${place.level}`;
    else delete line.dataset.number;
  }
}

const DEEPEST = 8;

function depthOf(line: Element): number {
  let depth = 0;
  for (let at = line.parentElement; at && !at.matches('td, th'); at = at.parentElement) if (at.matches('ul, ol')) depth++;
  return depth;
}
