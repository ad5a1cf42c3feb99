/*
 * Checks that a name's background moves with time although no animation runs on the element.
 */
import { expect, test, vi } from 'vitest';
import { h, html } from './html';
import { nameHtml } from './names';
import './nameflow';

test('the colours of a name go on, and have no frame drawn in between', async () => {
  const name = h(html`<p>${nameHtml({ name: 'Аня', name_style: 'gold' })}</p>`).firstElementChild as HTMLElement;
  document.body.append(name);
  const place = () => getComputedStyle(name).backgroundPosition;
  const first = place();
  // Each step of 100 ms shifts the background by 5 per cent: 200 * 100 / 4000.
  await vi.waitUntil(() => place() !== first, { timeout: 5000 });
  expect(name.getAnimations()).toEqual([]);
});
