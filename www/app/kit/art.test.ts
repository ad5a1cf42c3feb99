/*
 * Pins the hash and one drawn background to exact values, then runs sixty made-up tracks through
 * `cover` to see that the browser parses their backgrounds.
 */
import { expect, test } from 'vitest';
import { artBg, cover, hashStr } from './art';
import { h } from './html';

test('the same seed gives the same art everywhere', () => {
  expect([hashStr(''), hashStr('abc')]).toEqual([2166136261, 440920331]);
  expect(artBg('abc')).toBe(
    'radial-gradient(circle at 26% 27%, #e63946 18%, transparent 48%),radial-gradient(circle at 74% 73%, #1d3557 22%, transparent 55%),radial-gradient(circle at 80% 15%, #f1faeeaa 8%, transparent 30%),linear-gradient(105deg, #120b24, #000)',
  );
  expect(artBg(null)).toBe(artBg('vantiro'));
});

test('every pattern is a background that the browser takes', () => {
  const patterns = new Set<string>();
  for (let i = 0; i < 60; i++) {
    const { background } = h(cover({ title: `Трек ${i}`, performer: 'Группа' })).style;
    expect(background, artBg(`Трек ${i}|Группа`)).not.toBe('');
    patterns.add(background.replace(/\(.*/, ''));
  }
  // Six patterns leave five names, since the spots and the glow both begin with `radial-gradient`.
  expect(patterns.size).toBe(5);
});
