import { damaged, tooLarge } from './failures';

/** These parts usually have some thousands of characters. More than this would freeze the page. */
const MOST_LENGTH = 16 * 1024 * 1024;

/** Parses a small part of a file. Fails if the XML is broken. */
export function parseXml(text: string): Document {
  if (text.length > MOST_LENGTH) throw tooLarge();
  // Entities could grow endlessly, and these files don't need them.
  if (text.includes('<!DOCTYPE')) throw damaged();
  // Some programs write an empty line first, which the parser would refuse.
  const tree = new DOMParser().parseFromString(text.trimStart(), 'application/xml');
  if (tree.querySelector('parsererror')) throw damaged();
  return tree;
}

/** All elements of a name at any depth, in any namespace. */
export const elements = (root: Document | Element | undefined, name: string): Element[] =>
  root ? [...root.getElementsByTagNameNS('*', name)] : [];
