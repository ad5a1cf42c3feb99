import { XmlScanner } from './scanner';

/** The texts that cells refer to by number. */
export function* readStrings(text: string): Generator<void, string[]> {
  const strings: string[] = [];
  const xml = new XmlScanner(text);
  let current = '';
  while (xml.next()) {
    // A text with several looks comes in pieces.
    if (xml.name === 't' && !xml.closes) current += xml.content();
    if (xml.name !== 'si' || !xml.closes) continue;
    strings.push(current);
    current = '';
    yield;
  }
  return strings;
}
