/*
 * Sends single steps to a real list: one alone leaves `isScrolling` false, quick ones set it and
 * the class, and a pause clears both.
 */
import { expect, test, vi } from 'vitest';
import { h, html } from './html';
import { isScrolling } from './scrolling';

test('what moves by itself rests while somebody scrolls, and not for a list that was put somewhere', async () => {
  const list = h(html`<div><p></p></div>`) as HTMLElement;
  list.style.cssText = 'height: 100px; overflow: auto';
  (list.firstElementChild as HTMLElement).style.height = '9000px';
  document.body.append(list);
  const step = async () => {
    const heard = new Promise((done) => list.addEventListener('scroll', done, { once: true }));
    list.scrollTop += 10;
    await heard;
  };
  await step();
  expect([isScrolling(), list.className]).toEqual([false, '']);
  // A step counts only within 150 ms of the one before, so a slow run needs further tries.
  await vi.waitFor(async () => {
    await step();
    expect([isScrolling(), list.className]).toEqual([true, 'scrolls']);
  });
  await vi.waitUntil(() => !isScrolling());
  expect(list.className).toBe('');
});
