import { escapeHtml } from './read/markup';
import type { ListEntry } from './read/numbering';

/** Where a line belongs in the lists of its file: what the file calls the list, and the level in it. */
export interface ListPlace {
  list: string;
  level: number;
}

/** Has a line remember its place, in how many lists of the sheet it stood there and in which kind, and show its number. */
export const numberAttributes = ({ id, level, list, label }: ListEntry, depth: number): string =>
  ` data-number="${Number(id)}.${level}.${depth}.${list}"${list === 'ol' ? ` data-label="${escapeHtml(label)}"` : ''}`;

/**
 * The places of all entries and numbered headings. An entry that was moved in or out of a list changes its level, and one without
 * a place, or from a list of the other kind, belongs to the list that it stands in.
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

/** Writes the places down as they are now, in a copy of the sheet that is to be compared. */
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
