/*
 * Presses keys on a shell built for the test and checks where the focus goes. `press` reads the
 * result of `dispatchEvent`, which is false once a handler has called `preventDefault`.
 */
import { expect, test } from 'vitest';
import { $, h, html } from '#kit/html';
import { page, stack } from '#kit/pages';
import { sheet } from '#kit/sheet';
import { buildShell, registerTab } from '#kit/shell';
import { installHandlers } from './handlers';

/** Whether the application handled the key. */
const press = (code: string): boolean =>
  !document.body.dispatchEvent(new KeyboardEvent('keydown', { code, ctrlKey: true, bubbles: true, cancelable: true }));

test('the search key leads to the chat search from everywhere, but leaves a page its own search', async () => {
  document.body.append(h(html`<div id="app"></div>`));
  registerTab('chats', (tab) => tab.append(h(html`<label class="search"><input></label>`)));
  buildShell($('#app')!);
  installHandlers();
  const search = () => document.activeElement === $('.search input');

  expect(press('KeyF')).toBe(true);
  await expect.poll(search).toBe(true);
  const { signal } = page();
  // With one page on the stack, F is left to the browser or the page, and that page stays open.
  expect([press('KeyF'), stack.length]).toEqual([false, 1]);
  const over = sheet({});
  // K ignores the stack, so it has to close both the sheet and the page below it.
  expect(press('KeyK')).toBe(true);
  await expect.poll(search).toBe(true);
  expect([signal.aborted, over.signal.aborted], 'nothing covers the search').toEqual([true, true]);
});
