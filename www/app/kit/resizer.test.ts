/*
 * Sets window size, interface scale and stored width case by case, calls `sideResizer` and reads
 * the resulting `--side-w` from the page, where an empty string means the default width.
 */
import { afterAll, expect, test } from 'vitest';
import { page as browser } from 'vitest/browser';
import { saveSettings } from '#core/settings';
import { sideResizer } from './resizer';

afterAll(async () => {
  localStorage.removeItem('qx_side_w');
  saveSettings({ uiScale: 100 });
  await browser.viewport(390, 844);
});

const width = (): string => document.documentElement.style.getPropertyValue('--side-w');

test('the list column keeps its width and leaves the page enough room', async () => {
  // At 900 px, a stored 440 shrinks to 900 − 560 = 340. At scale 160, 1100 / 1.6 − 420 = 267.5,
  // which is raised to the minimum of 280.
  const cases: [window: number, uiScale: number, stored: string | null, shown: string][] = [
    [1280, 100, null, ''],
    [1280, 160, null, ''],
    [1100, 160, null, '280px'],
    [1280, 100, '440', '440px'],
    [900, 100, '440', '340px'],
    [1280, 100, '440', '440px'],
    [2560, 100, '9999', '680px'],
    [1280, 100, 'wide', ''],
  ];
  for (const [size, uiScale, stored, shown] of cases) {
    if (stored) localStorage.setItem('qx_side_w', stored);
    else localStorage.removeItem('qx_side_w');
    await browser.viewport(size, 800);
    saveSettings({ uiScale });
    sideResizer();
    expect([size, uiScale, stored, width()]).toEqual([size, uiScale, stored, shown]);
  }
});
