/*
 * Checks how a name shrinks to initials, what the circle holds for a given face, size and
 * settings, and which frame classes appear. The tests change the shared settings in place, so a
 * copy is taken first and put back after each test.
 */
import { afterEach, expect, test } from 'vitest';
import type { Face } from '#common/types';
import { settings } from '#core/settings';
import { avatar, initials } from './avatar';
import { $, h } from './html';

// A lone quote stays, as an opening quote is dropped only before other text. A family emoji or a
// flag counts as one character.
test.each([
  ['марина анна соколова', 'МА'],
  ['Илья', 'И'],
  ['Клуб «Ёж»', 'КЁ'],
  ['Служба · Поддержка', 'СП'],
  ['«', '«'],
  ['👨‍👩‍👧 семья', '👨‍👩‍👧С'],
  ['🇷🇺', '🇷🇺'],
  ['   ', '?'],
  [null, '?'],
])('the initials of %j are %s', (name, letters) => expect(initials(name)).toBe(letters));

const before = { ...settings };
afterEach(() => void Object.assign(settings, before));

// The last column is the tag of the circle's first child, and `av` means there is none, only
// initials. Videos start at 36 px, or 90 px in lite mode; below that the picture is used if there
// is one.
test.each<[string, Face, number, Partial<typeof settings>, string]>([
  ['nothing', {}, 48, {}, 'av'],
  ['a picture', { avatar: '/a.jpg' }, 48, {}, 'img'],
  ['a small video', { avatar_video: '/a.mp4', avatar: '/a.jpg' }, 35, {}, 'img'],
  ['a video', { avatar_video: '/a.mp4', avatar: '/a.jpg' }, 36, {}, 'video'],
  ['a video in lite mode', { avatar_video: '/a.mp4' }, 89, { liteMode: true }, 'av'],
  ['a large video in lite mode', { avatar_video: '/a.mp4' }, 90, { liteMode: true }, 'video'],
  ['a video without animations', { avatar_video: '/a.mp4' }, 120, { animations: false }, 'av'],
  ['a video that is not to move', { avatar_video: '/a.mp4', avatar: '/a.jpg' }, 120, { reduceMotion: true }, 'img'],
  ['saved messages', { saved: true, avatar: '/a.jpg', avatar_video: '/a.mp4', color: 1 }, 48, {}, 'svg'],
])('with %s the circle holds the right thing', (_, face, size, changes, expected) => {
  Object.assign(settings, { liteMode: false, animations: true, reduceMotion: false }, changes);
  const circle = $('.av', h(avatar({ id: 1, name: 'Марина', ...face }, size)))!;
  expect(circle.firstElementChild?.localName ?? 'av').toBe(expected);
});

test('frames show from 34 px on, and only a plain key becomes a class', () => {
  const classes = (frame: string, size: number) => h(avatar({ frame }, size)).className;
  expect(classes('frame_gold', 34)).toContain('fr frame_gold');
  expect(classes('frame_gold', 33)).not.toContain('fr');
  // The key fails the pattern and is left out, but `fr` is still added.
  expect(classes('hide" onclick="x', 48)).toBe('avatar g0 fr');
});
