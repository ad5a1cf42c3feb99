import { readZip } from '#common/zip';
import { placesIn } from './places';
import { Numbering } from './read/numbering';
import { parseXml } from './read/xml';

/**
 * Numbers the clauses on the sheet as other programs will number them in the file. The numbers follow what the user moves, deletes and
 * writes. Lists that aren't in the file count by themselves, but without entries that only contain a list: these get an empty label.
 */
export async function numbersOf(file?: Uint8Array<ArrayBuffer>): Promise<(sheet: HTMLElement) => void> {
  const part = file && (await readZip(file).get('word/numbering.xml')?.text());
  const numbering = new Numbering(part ? parseXml(part) : undefined);
  return (sheet) => {
    numbering.restart();
    const places = placesIn(sheet);
    for (const line of sheet.querySelectorAll<HTMLElement>('li, [data-number], [data-label]')) {
      const place = places.get(line);
      const isEmpty = isShell(line);
      const entry = place && !isEmpty ? numbering.next(place.list, place.level) : undefined;
      const isNumbered = isEmpty || (line.parentElement!.localName !== 'ul' && (entry ? entry.list === 'ol' : place));
      const label = isNumbered ? (entry?.label ?? '') : undefined;
      if (line.dataset.label === label) continue;
      if (label === undefined) delete line.dataset.label;
      else line.dataset.label = label;
    }
  };
}

/** Whether the entry has no text of its own and only contains a list. */
function isShell(line: HTMLElement): boolean {
  const first = [...line.childNodes].find((node) => node instanceof Element || node.textContent!.trim());
  return first instanceof Element && first.matches('ul, ol');
}
