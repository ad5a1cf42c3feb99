/*
 * Checks the shell in a real page with its styles: the widths of tabs, then a tab whose render
 * fails at first. The second test relies on the frame that the first one has built.
 */
import '/www/styles/index.css';
import { afterAll, expect, test } from 'vitest';
import { page as browser } from 'vitest/browser';
import { $, h, html } from './html';
import { buildShell, registerTab, switchTab } from './shell';
import { press, shown } from './testing';

afterAll(() => browser.viewport(390, 844));

test('a wide tab keeps its width behind the list of chats: the posts in it would lose their place', async () => {
  await browser.viewport(1280, 800);
  document.body.append(h(html`<div id="app"></div>`));
  buildShell($('#app')!);
  const widths = () => ['feed', 'chats'].map((id) => $(`#tab-${id}`)!.offsetWidth);
  switchTab('feed');
  const before = widths();
  switchTab('chats');
  // The second value proves that the feed was wide at all; two narrow tabs would pass the
  // comparison of widths.
  expect([widths(), before[0] > before[1] * 2]).toEqual([before, true]);
});

test('a tab that does not load says so, and "Повторить" brings it', async () => {
  let loads = false;
  registerTab('friends', async (tab) => {
    if (!loads) throw new TypeError('Failed to fetch dynamically imported module');
    tab.textContent = 'Марина Соколова';
  });
  switchTab('friends');
  const tab = $('#tab-friends')!;
  await shown(() => tab.textContent.includes('Не удалось загрузить'));
  // The failure took the tab out of `rendered`, so the button can run the same function again.
  loads = true;
  await press('Повторить');
  await shown(() => tab.textContent === 'Марина Соколова');
});
