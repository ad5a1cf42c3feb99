/*
 * Checks which pieces `playEffect` lays over the page, by their number or their text, and that no
 * layer appears under the class `no-anim`.
 */
import { afterEach, expect, test } from 'vitest';
import { $$ } from '#kit/html';
import { playEffect } from './effects';

// A layer removes itself only after 4.8 seconds, so the next test would still find it.
afterEach(() => {
  document.documentElement.className = '';
  for (const layer of $$('.fx')) layer.remove();
});

test('each effect has pieces of its own, and one that is not known sparkles', () => {
  // `constructor` is inherited by plain objects, so a simple lookup would find a function there
  // instead of nothing.
  for (const name of ['confetti', 'fireworks', 'snow', 'constructor']) playEffect(name);
  const [confetti, fireworks, snow, unknown] = $$('.fx');
  expect([confetti, fireworks].map((layer) => layer.childElementCount)).toEqual([110, 90]);
  expect(new Set($$('.drop', snow).map((piece) => piece.textContent))).toEqual(new Set(['❄️']));
  expect(new Set($$('.rise', unknown).map((piece) => piece.textContent))).toEqual(new Set(['✨']));
});

test('nothing flies for those who want no movement', () => {
  document.documentElement.className = 'no-anim';
  playEffect('confetti');
  expect($$('.fx')).toEqual([]);
});
