/*
 * Checks how `resample` shortens, stretches or keeps a list of levels.
 */
import { expect, test } from 'vitest';
import { resample } from './voice';

test('a recording of 48 levels loses every fourth one, and silence stays visible', () => {
  const levels = Array.from({ length: 48 }, (_, i) => i / 48);
  // Index i reads level floor(i × 48 / 36): 0, 1, 2, 4, so 3 is skipped. Level 0 becomes 0.2.
  expect(resample(levels, 36).slice(0, 7)).toEqual([0.2, 1, 2, 4, 5, 6, 8].map((level, i) => (i ? level / 48 : level)));
  expect(resample([0, 1], 4)).toEqual([0.2, 0.2, 1, 1]);
  expect(resample([0, 0.5], 2), 'a list of the right length is used as it is').toEqual([0, 0.5]);
});
