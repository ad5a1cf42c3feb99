/*
 * Checks that each tested pair of weight and letters loads exactly one font face, so none is
 * missing or doubled.
 */
import { expect, test } from 'vitest';
import './fonts.css';

test('letters of every weight have a font of their own', async () => {
  for (const weight of [400, 500, 650, 800]) {
    for (const letters of ['Az09', 'Яё', '₽', 'ł', 'ұ']) {
      const faces = await document.fonts.load(`${weight} 16px 'Inter Variable'`, letters);
      expect(faces, `${letters} at ${weight}`).toHaveLength(1);
    }
  }
});
