/*
 * Checks the names suggested for copies and the cleaning of typed paths.
 */
import { expect, test } from 'vitest';
import { copyOf, tidy } from './paths';

test.each([
  ['lib/a.js', 'lib/a copy.js'],
  ['img', 'img copy'],
  ['a.tar.gz', 'a.tar copy.gz'],
  ['v1.2/notes', 'v1.2/notes copy'],
  ['.env', ' copy.env'],
])('a copy of %s', (path, copy) => expect(copyOf(path)).toBe(copy));

// Surplus ".." parts have no effect: "lib/../../a.js" ends as "a.js".
test.each([
  ['/lib/a.js', 'lib/a.js'],
  [' lib // a.js ', 'lib/a.js'],
  ['lib\\a.js', 'lib/a.js'],
  ['./img/', 'img'],
  ['lib/../../a.js', 'a.js'],
  ['/', ''],
])('%s as the project knows it', (typed, path) => expect(tidy(typed)).toBe(path));
