/*
 * Guards the data of the emoji picker: the order and size of its categories, no duplicates within
 * one, and a single grapheme per entry.
 */
import { expect, test } from 'vitest';
import { graphemes } from '#common/messages/letters';
import { EMOJI } from './emoji';

test('every entry of the picker is one emoji, once in its category', () => {
  // Whoever adds or removes an emoji has to change its count here.
  expect(EMOJI.map(({ k, list }) => [k, list.length])).toEqual([
    ['recent', 0],
    ['smiles', 113],
    ['people', 135],
    ['hearts', 89],
    ['animals', 173],
    ['food', 113],
    ['activity', 152],
    ['objects', 202],
    ['flags', 58],
  ]);
  for (const { list } of EMOJI) {
    expect(new Set(list).size).toBe(list.length);
    // A lost joiner would make two emoji of one.
    expect(list.filter((emoji) => graphemes(emoji).length !== 1 || !/\p{Emoji}/u.test(emoji))).toEqual([]);
  }
});
