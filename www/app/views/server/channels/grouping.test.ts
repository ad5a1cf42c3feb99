/*
 * Checks how channels are split into groups and how one step up or down changes their order. The
 * cases share one fixture, which holds an empty category and a channel whose category isn't
 * listed; the moves return new lists, so the cases don't depend on each other.
 */
import { expect, test } from 'vitest';
import type { ServerChannel } from '#common/records/server';
import { categoryMoved, channelMoved, groupsOf } from './grouping';

const channel = (id: number, category: string | null): ServerChannel => ({ id, title: `${id}`, category, position: id, overwrites: null });
const order = {
  categories: ['Игры', 'Пусто', 'Голос'],
  channels: [channel(0, null), channel(1, 'Игры'), channel(2, 'Нет такой'), channel(3, 'Голос'), channel(4, 'Игры')],
};

test('every channel stands in one group, also where its category is not listed', () => {
  expect(groupsOf(order).map(({ category, channels }) => [category, channels.map(({ id }) => id)])).toEqual([
    [null, [0, 2]],
    ['Игры', [1, 4]],
    ['Пусто', []],
    ['Голос', [3]],
  ]);
});

// Unmoved, the groups read 0, 2, 1, 4, 3 in one line, so channel 0 moved down gives 2, 0, 1, 4, 3.
// Null means that there is no move.
test.each([
  ['the general channel down', 0, 1, [2, 0, 1, 4, 3]],
  ['one of an unlisted category up', 2, -1, [2, 0, 1, 4, 3]],
  ['the last one of its group down', 4, 1, null],
  ['the first one of its group up', 1, -1, null],
  ['one that is gone', 9, 1, null],
] as const)('%s', (_, id, step, expected) => {
  const moved = channelMoved(order, id, step);
  expect(moved?.channels?.map((one) => one.id) ?? null).toEqual(expected);
  if (!moved) return;
  expect(moved.channels?.map(({ position }) => position)).toEqual([1, 2, 3, 4, 5]);
  // The channel is shown among those without a category, but a move must not erase the category
  // name it carries.
  expect(moved.channels?.find((one) => one.id === 2)?.category).toBe('Нет такой');
});

test('a category changes places with its neighbour, and stays at the ends', () => {
  expect(categoryMoved(order, 'Пусто', 1)).toEqual({ categories: ['Игры', 'Голос', 'Пусто'] });
  expect([categoryMoved(order, 'Игры', -1), categoryMoved(order, 'Голос', 1)]).toEqual([null, null]);
});
