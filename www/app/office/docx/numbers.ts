import { readZip } from '#common/zip';
import { placesIn } from './places';
import { Numbering } from './read/numbering';
import { parseXml } from './read/xml';

/**
 * Numbers the clauses of a sheet as other programs will number them in its file: the numbers change with what is moved, deleted
 * and written. What isn't in a list of the file counts by itself.
 */
export async function numbersOf(file: Uint8Array<ArrayBuffer>): Promise<(sheet: HTMLElement) => void> {
  const part = await readZip(file).get('word/numbering.xml')?.text();
  const numbering = new Numbering(part ? parseXml(part) : undefined);
  return (sheet) => {
    numbering.restart();
    const places = placesIn(sheet);
    for (const line of sheet.querySelectorAll<HTMLElement>('li, [data-number], [data-label]')) {
      const place = places.get(line);
      const entry = place && !isShell(line) ? numbering.next(place.list, place.level) : undefined;
      const isNumbered = line.parentElement!.localName !== 'ul' && (entry ? entry.list === 'ol' : place);
      const label = isNumbered ? (entry?.label ?? '') : undefined;
      if (line.dataset.label === label) continue;
      if (label === undefined) delete line.dataset.label;
      else line.dataset.label = label;
    }
  };
}

/** An entry without a text of its own only holds the list inside it. */
function isShell(line: HTMLElement): boolean {
  const first = [...line.childNodes].find((node) => node instanceof Element || node.textContent!.trim());
  return first instanceof Element && first.matches('ul, ol');
}
