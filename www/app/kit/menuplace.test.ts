/*
 * Opens action sheets by DOM events, by direct calls and by keyboard, and measures where they
 * stand in a real browser page, which is why the stylesheet is loaded. Window listeners in
 * menuplace.ts note each press before the sheet opens, so the tests that expect a menu at a
 * certain place dispatch a click or `contextmenu` first. Viewport and letter size are shared by
 * the whole page and are put back after each test.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { saveSettings } from '#core/settings';
import { $, $$, h, html } from './html';
import { handleBack } from './pages';
import { actionSheet } from './sheet';
import { applySettings } from './theme';

const button = (style: string) => html`<button class="icon-btn" style="position:absolute;${style}">⋮</button>`;

beforeEach(async () => {
  document.documentElement.classList.add('no-anim');
  // Four corners and the middle: between them the buttons call for menus that open to the right or
  // left, and below or above.
  document.body.append(
    h(
      html`<div id="app" style="position:absolute;inset:0">${['top:8px;left:8px', 'top:8px;right:8px', 'bottom:8px;left:8px', 'bottom:8px;right:8px', 'top:50%;left:50%'].map(button)}</div>`,
    ),
  );
});
afterEach(async () => {
  handleBack();
  $('#app')!.remove();
  saveSettings({ uiScale: 100 });
  await applySettings();
  // The last test sets no size of its own, so it needs the narrow window back after the wide ones.
  await page.viewport(390, 844);
});

/**
 * Resolves to the label of the chosen action, which is how the keyboard test knows what was
 * picked.
 */
const open = (count = 6) =>
  actionSheet(
    Array.from({ length: count }, (_, i) => ({ label: `Действие ${i}`, sub: 'Что оно делает' })),
    'Меню',
  );
const menu = () => $$('.sheet').at(-1)!;

/** The distance between two boxes. */
const gap = (a: DOMRect, b: DOMRect): number => Math.max(a.left - b.right, b.left - a.right, a.top - b.bottom, b.top - a.bottom);

test.each([
  [1280, 800, 100],
  [1280, 800, 160],
  [900, 390, 160],
])('a menu stands at its button, all of it in a window of %i × %i with letters of %i per cent', async (width, height, uiScale) => {
  await page.viewport(width, height);
  saveSettings({ uiScale });
  await applySettings();
  for (const opener of $$('#app > .icon-btn')) {
    // The press is noted by a capturing listener on the window, so its place is known before this
    // listener opens the menu.
    opener.addEventListener('click', () => void open(), { once: true });
    opener.click();
    const box = menu().getBoundingClientRect();
    // The smallest of the four distances to the window's edges: if it is above 0, no side sticks
    // out.
    expect(Math.min(box.left, box.top, width - box.right, height - box.bottom)).toBeGreaterThan(0);
    // placeMenu leaves 4 px in style units, which larger letters may draw wider, so the limit is
    // 10.
    expect(gap(box, opener.getBoundingClientRect())).toBeLessThan(10);
    handleBack();
  }
});

test('a right click has it at the pointer, and so has what is chosen there', async () => {
  await page.viewport(1280, 800);
  const app = $('#app')!;
  // The second menu opens only after a choice in the first. That choice is a press too, but its
  // panel is closed by then, so asked() goes back to the right click.
  app.addEventListener('contextmenu', () => void open().then(() => open(3)), { once: true });
  app.dispatchEvent(new MouseEvent('contextmenu', { clientX: 500, clientY: 200, bubbles: true }));
  for (const rows of [6, 3]) {
    await vi.waitFor(() => expect($$('.action', menu())).toHaveLength(rows));
    const { left, top } = menu().getBoundingClientRect();
    // A right click is a point without height, so no gap is added and the corner is exactly at
    // 500, 200.
    expect([left, top].map(Math.round)).toEqual([500, 200]);
    $('.action', menu())!.click();
  }
});

test('the arrows lead through it', async () => {
  const picked = open();
  // The first ArrowDown lands on action 0, the third on action 2, and ArrowUp goes back to action
  // 1.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{Enter}');
  expect(await picked).toBe('Действие 1');
});

test('on a phone it stays at the bottom edge', async () => {
  void open();
  const edges = () => [menu().getBoundingClientRect()].flatMap(({ left, right, bottom }) => [left, right, bottom]);
  await expect.poll(edges).toEqual([0, innerWidth, innerHeight]);
});
