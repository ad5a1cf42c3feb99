/*
 * Checks how two people's edits of the same thing are joined. Each merge gets three versions: what
 * is there now, what the editor had seen, and what the editor wants. What the editor left alone
 * keeps its current state, and what the editor changed is carried over. Records, lists and texts
 * follow this idea, and changes can be cut down to the fields that differ.
 */
import { expect, test } from 'vitest';
import { changesOf, merged, mergedText } from './merged';

// In the row with additions and removals, the other side took out 3 and added 4, while this one
// took out 1 and added 5, which leaves [2, 4, 5]. In the row with flags, false equals the 0 that
// was seen, so it is no change and the 1 stays.
test.each<[string, now: unknown, seen: unknown, wanted: unknown, becomes: unknown]>([
  ['a field that was left stays as another set it', { a: 2, b: 1 }, { a: 1, b: 1 }, { a: 1, b: 5 }, { a: 2, b: 5 }],
  ['both changed the same', { a: 2 }, { a: 1 }, { a: 3 }, { a: 3 }],
  ['flags are 0 and 1', { a: 1, b: 2 }, { a: 0, b: 1 }, { a: false, b: 3 }, { a: 1, b: 3 }],
  ['additions and removals of both', [1, 2, 4], [1, 2, 3], [2, 3, 5], [2, 4, 5]],
  ['a new order', [3, 1, 2], [3, 1, 2], [1, 2, 3], [1, 2, 3]],
  [
    'lists within records within a list',
    [{ id: 'a', name: 'Работа', chats: [1, 2] }, { id: 'c' }],
    [{ id: 'a', name: 'Дела', chats: [1] }, { id: 'b' }],
    [{ id: 'a', name: 'Дела', chats: [1, 3] }, { id: 'b' }],
    [{ id: 'a', name: 'Работа', chats: [1, 2, 3] }, { id: 'c' }],
  ],
  ['deleted by another, changed here', [], [{ id: 1, n: 1 }, { id: 2 }], [{ id: 1, n: 2 }, { id: 2 }], [{ id: 1, n: 2 }]],
  [
    'nothing is allowed and denied at once: who decides last wins',
    { allow: [7], deny: [8, 9] },
    { allow: [], deny: [] },
    { allow: [8], deny: [7] },
    { allow: [8], deny: [9, 7] },
  ],
  ['both made an entry', { 5: { allow: [1], deny: [] } }, {}, { 5: { allow: [], deny: [2] } }, { 5: { allow: [1], deny: [2] } }],
  ['all was taken away meanwhile', undefined, { all: [1], 5: [1] }, { all: [1, 2], 5: [1] }, { all: [2] }],
  ['an entry taken out', { 5: [1], 6: [2] }, { 5: [1] }, {}, { 6: [2] }],
])('%s', (_name, now, seen, wanted, becomes) => {
  expect(merged(now, seen, wanted)).toEqual(becomes);
});

test('only what was changed goes out, with what it was', () => {
  // Fields that are equal, even null ones, are left out. `seen` carries the old value of each
  // field sent, which a later merge needs as its starting point.
  expect(changesOf({ a: 1, b: [1], c: null }, { a: 1, b: [2], c: null })).toEqual({ b: [2], seen: { b: [1] } });
});

test.each([
  ['both changed, apart', 'Едем в субботу', 'Едем в пятницу, с палаткой', 'Едем в субботу, с палаткой'],
  ['the other way round', 'Едем в пятницу, с палаткой', 'Едем в субботу', 'Едем в субботу, с палаткой'],
  ['at the same place', 'Едем в субботу', 'Едем в среду', 'Едем в среду'],
  ['one goes on with what came of the other', 'Едем в пятницу!', 'Едем в пятницу!!', 'Едем в пятницу!!'],
  ['left alone here', 'Едем в пятницу!', 'Едем в пятницу', 'Едем в пятницу!'],
  ['nothing changed there', 'Едем в пятницу', 'Стоим', 'Стоим'],
])('a text: %s', (_name, now, wanted, becomes) => {
  // All rows start from this same text. Where both sides changed the same word, the wanted one
  // wins.
  expect(mergedText(now, 'Едем в пятницу', wanted)).toBe(becomes);
});
