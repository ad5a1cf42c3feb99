/*
 * Opens the profile form in a low window with visible scroll bars, and compares the edges of its
 * name field with those of the save button.
 */
import type { Locator } from '@playwright/test';
import { findLightChromium } from '../scripts/chromium.mjs';
import { expect, test } from './local';

// By default, Playwright hides scroll bars, and layouts that they would move go unnoticed.
test.use({
  viewport: { width: 1280, height: 600 },
  launchOptions: { executablePath: findLightChromium(), ignoreDefaultArgs: ['--hide-scrollbars'] },
});

test('the scroll bar of a form leaves its fields in line with the button below', async ({ signIn }) => {
  const anya = await signIn('anya');
  await anya.getByRole('navigation').getByRole('button', { name: 'Профиль' }).click();
  await anya.getByRole('button', { name: 'Изменить', exact: true }).click();
  const form = anya.getByRole('dialog', { name: 'Профиль' });
  const edges = (what: Locator) =>
    what.evaluate((element) => [element.getBoundingClientRect().left, element.getBoundingClientRect().right]);
  // Both edges are compared exactly, so a scroll bar that narrows the field by even a fraction of
  // a pixel fails the test.
  expect(await edges(form.getByLabel('Имя'))).toEqual(await edges(form.getByRole('button', { name: 'Сохранить' })));
});
