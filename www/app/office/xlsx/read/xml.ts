import { damaged, tooLarge } from './failures';

/** These parts have some thousands of characters, seldom a million. More than this would freeze the page. */
const MOST_LENGTH = 16 * 1024 * 1024;

/** The tree of a small part of a file. Fails if it isn't proper XML. */
export function parseXml(text: string): Document {
  if (text.length > MOST_LENGTH) throw tooLarge();
  // Declared entities could grow without end, and these files have no use for them.
  if (text.includes('<!DOCTYPE')) throw damaged();
  // Some programs write a blank line first. The parser would refuse it, though others read such files.
  const tree = new DOMParser().parseFromString(text.trimStart(), 'application/xml');
  if (tree.querySelector('parsererror')) throw damaged();
  return tree;
}

/** The elements of a name at any depth, whatever their namespace: there are two for the same format. */
export const elements = (root: Document | Element | undefined, name: string): Element[] =>
  root ? [...root.getElementsByTagNameNS('*', name)] : [];
