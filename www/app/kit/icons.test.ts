/*
 * Checks the fallback for unknown icon names and the late loading of others.
 */
import { expect, test } from 'vitest';
import { $, h } from './html';
import { icon } from './icons';

test('an unknown name draws the sign for information and keeps its own', () => {
  const path = (name: string) => $('path', h(icon(name)))?.getAttribute('d');
  const unknown: string = 'no"such';
  // `toString` is inherited by plain objects, so a mere lookup would find a function.
  for (const name of [unknown, 'toString']) expect(path(name)).toBe(path('info'));
  expect(h(icon(unknown)).dataset.i).toBe(unknown);
});

test('icons that load later appear where they were already drawn', async () => {
  const drawing = h(icon('fingerprint', 40));
  document.body.append(drawing);
  const width = () => $<HTMLElement & SVGGraphicsElement>('use', drawing)!.getBBox().width;
  // The box is empty until the referenced path exists.
  await expect.poll(width).toBeGreaterThan(10);
  drawing.remove();
});
