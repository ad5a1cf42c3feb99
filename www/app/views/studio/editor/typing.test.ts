/*
 * Runs the editing functions on marked texts: a marked string is parsed into text and selection,
 * the edit is applied, and the result is marked again for comparison. Each case therefore checks
 * both the new text and the new selection.
 */
import { expect, test } from 'vitest';
import { comment, type Edit, indent, newLine } from './typing';

/** "a[b]c" is a text with "b" selected, "a|b" one with a caret. */
function parse(marked: string): [text: string, start: number, end: number] {
  const start = marked.search(/[[|]/);
  // The closing bracket comes after the opening one, which is removed too, hence the 1: "a[b]c"
  // gives start 1 and end 2 in "abc".
  const end = marked.includes('[') ? marked.indexOf(']') - 1 : start;
  return [marked.replace(/[[\]|]/g, ''), start, end];
}
function after(marked: string, key: (text: string, start: number, end: number) => Edit): string {
  const [text, start, end] = parse(marked);
  const { from, to, text: put, select } = key(text, start, end);
  // `from` and `to` count in the old text, `select` in the new one.
  const now = text.slice(0, from) + put + text.slice(to);
  const [a, b] = select;
  return a === b ? `${now.slice(0, a)}|${now.slice(a)}` : `${now.slice(0, a)}[${now.slice(a, b)}]${now.slice(b)}`;
}

test.each<[string, string, (text: string, start: number, end: number) => Edit]>([
  ['a|b', 'a  |b', (...at) => indent(...at, false)],
  ['x\na[b\nc\nd]e', 'x\n[  ab\n  c\n  d]e', (...at) => indent(...at, false)],
  ['[a\n]b', '[  a\n]b', (...at) => indent(...at, false)],
  ['   [a\n b\nc]', '[ a\nb\nc]', (...at) => indent(...at, true)],
  ['    if (a) {|', '    if (a) {\n      |', newLine],
  ['  a|  b', '  a\n  |  b', newLine],
  ['  f(  |', '  f(  \n    |', newLine],
  [' | a', ' \n | a', newLine],
  ['a|\n\n  b', '[// a]\n\n  b', comment],
  ['[a\n\n  // b]\nc', '[// a\n\n  // // b]\nc', comment],
  ['[// a\n\n  //b]', '[a\n\n  b]', comment],
])('%j becomes %j', (before, now, key) => expect(after(before, key)).toBe(now));
