import { XmlScanner } from './scanner';

/** The shared texts of a workbook, by number. */
export function* readStrings(text: string): Generator<void, string[]> {
  const strings: string[] = [];
  const xml = new XmlScanner(text);
  let current = '';
  for (let tags = 1; xml.next(); tags++) {
    if (tags % 1000 === 0) yield;
    // A text with several formats comes in pieces.
    if (xml.name === 't' && !xml.closes) current += xml.content();
    if (xml.name !== 'si' || !xml.closes) continue;
    strings.push(current);
    current = '';
    yield;
  }
  return strings;
}
