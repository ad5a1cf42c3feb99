/*
 * Checks that the page does not disturb somebody who is already using it. One test holds back the
 * list of chats and acts meanwhile; the other starts a track and compares its position before and
 * after. Both depend on order: the answer is released after the user has moved on, and the
 * position is taken before the click.
 */
import type { Page } from '@playwright/test';
import { expect, openSettings, openTalk, showChats, talk, test } from './local';

test('whoever has gone elsewhere while the start still loads stays there, with all that they type', async ({ service, signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const id = await page.locator('.chat-item', { hasText: 'Илья Кравцов' }).first().getAttribute('data-id');
  let answer = () => {};
  const held = new Promise<void>((go) => (answer = go));
  // The pattern ends after "chats", so requests for the messages of a single chat pass freely.
  await page.route(/\/api\/chats$/, async (route) => {
    await held;
    await route.continue();
  });
  // The new address may differ just by its hash, which would not load the page again, so a blank
  // page comes between.
  await page.goto('about:blank');
  await page.goto(`${service.url}#chat=${id}`);
  await showChats(page);
  const chat = await openTalk(page, 'Марина Соколова');
  await expect(chat.getByRole('textbox')).toBeFocused();
  await page.keyboard.press('Control+k');
  await page.keyboard.type('пароль ');
  // Loading ahead waits until the start is complete.
  const ahead = page.waitForRequest(/\/api\/chats\/\d+\/messages/);
  answer();
  await ahead;
  // The second half is typed after the answer, so the full text proves that the focus never left
  // the search field.
  await page.keyboard.type('от почты');
  await expect(page.locator('#tab-chats').getByRole('searchbox')).toHaveValue('пароль от почты');
  await expect(chat).toBeVisible();
  // The address named this chat, but it must not open over the one chosen since.
  await expect(talk(page, 'Илья Кравцов')).toBeHidden();
});

test('what plays shows above the lists of the music, and moves nothing from under the finger', async ({ signIn }) => {
  // The second window shows the whole page without scrolling.
  const pages = await Promise.all([720, 2400].map((height) => signIn('anya', { viewport: { width: 1280, height } })));
  for (const page of pages) await playsInPlace(page);
});

async function playsInPlace(page: Page): Promise<void> {
  await openSettings(page, 'Музыка');
  const music = page.getByRole('region', { name: 'Музыка' });
  const track = music.locator('.track').first();
  // Positions are relative to the window, so scrolling has to be finished before the first
  // measurement.
  await track.scrollIntoViewIfNeeded();
  const before = await track.boundingBox();
  await track.getByRole('button').first().click();
  await expect(music.getByText('Сейчас играет')).toBeAttached();
  // Place and size must match exactly; a shift of one pixel fails.
  expect(await track.boundingBox()).toEqual(before);
}
