import { expect, test } from 'vitest';
import { tileAt } from './map';

test('the tile of a point', () => {
  expect(tileAt(0, 0, 15)).toEqual({ column: 16384, row: 16384, dx: 0, dy: 0 });
  // Calculates the point from the tile by the inverse projection.
  const { column, row, dx, dy } = tileAt(59.9398, 30.3146, 15);
  const [x, y] = [column + dx / 256, row + dy / 256].map((at) => at / 2 ** 15);
  expect(x * 360 - 180).toBeCloseTo(30.3146, 6);
  expect((Math.atan(Math.sinh(Math.PI * (1 - 2 * y))) * 180) / Math.PI).toBeCloseTo(59.9398, 6);
});
