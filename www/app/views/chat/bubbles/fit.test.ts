/*
 * Checks the boxes that pictures get, including extreme shapes and missing sizes.
 */
import { expect, test } from 'vitest';
import { fit as boxOf } from './fit';

test.each([
  ['a photo', 4000, 3000, 280, [280, 210]],
  ['a tower', 1000, 4000, 280, [140, 360]],
  ['a small square', 100, 100, 280, [140, 140]],
  ['a tall sliver', 10, 400, 280, [140, 360]],
  ['a GIF', 480, 270, 240, [240, 135]],
  ['a panorama', 2000, 100, 280, [280, 14]],
  ['no size', undefined, 100, 280, [280, 210]],
  ['a size that is none', 0, Number.NaN, 240, [240, 180]],
])('the box of %s', (_, w, h, widest, [width, height]) => {
  // The tower, 1000 by 4000, would be 280 by 1120; cut to 360 high, its width of 90 rises to 140.
  expect(boxOf(w, h, widest)).toEqual({ width, height });
});
