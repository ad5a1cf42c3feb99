/*
 * Works through two long tasks with keys and accessible names, much as someone would who hears the
 * page instead of seeing it. After many of the steps, the accessible name of the focused element
 * tells whether the focus went to the right place, and the next key is pressed from there, so a
 * lost focus breaks what follows. `go` repeats a key until the wanted name is reached, and
 * `focused` is a locator that looks the element up anew at each use.
 */
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { awake, expect, openTalk, test } from './local';

/** The focused element. */
const focused = (page: Page) => page.locator(':focus');

/** Presses a key until the element with this name has the focus. */
async function go(page: Page, key: string, name: RegExp): Promise<void> {
  // A try presses the key once and gives the name 700 ms to appear, then the key is pressed again.
  // Tab and the arrows thus walk on from element to element, while End stays at the end until the
  // last message has the wanted name.
  await expect(async () => {
    await page.keyboard.press(key);
    await expect(focused(page)).toHaveAccessibleName(name, { timeout: 700 });
  }).toPass();
}

test('by keys alone, somebody follows a quote and a found message, and calls off a file that is on its way', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const group = await openTalk(page, 'Поход на Ладогу');
  await group.getByRole('button', { name: /^Аня Ветрова.*Кофе в термосе/ }).press('Enter');
  await expect(focused(page)).toHaveAccessibleName(/^Вы: Я за семь/);
  await page.getByRole('searchbox').first().fill('уголь');
  await page
    .locator('.chats-found')
    .getByRole('button', { name: /Уголь куплю/ })
    .first()
    .press('Enter');
  await expect(focused(page)).toHaveAccessibleName(/^Тимур Ахметов: Уголь куплю/);
  await page.getByRole('searchbox').first().fill('');

  const chat = await openTalk(page, 'Соня Лисицына');
  // The handler neither answers nor continues the request, so the upload stays under way and there
  // is time to cancel it.
  await page.route('**/api/upload**', () => {});
  // Listens before the button is pressed, as the event could otherwise be missed; awaiting it here
  // would block the very steps that cause it.
  const choosing = page.waitForEvent('filechooser');
  await chat.getByRole('button', { name: 'Прикрепить файл' }).press('Enter');
  await awake(page);
  await page.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).press('Enter');
  await (await choosing).setFiles({ name: 'список.txt', mimeType: 'text/plain', buffer: Buffer.from('Котёл') });
  await chat.getByRole('button', { name: 'Отправить' }).press('Enter');
  await go(page, 'Shift+Tab', /^(Вы|Соня Лисицына): /);
  await go(page, 'End', /^Вы: .*список\.txt.*отправляется/);
  await go(page, 'Tab', /^Отменить отправку$/);
  await page.keyboard.press('Enter');
  await expect(chat.getByText('список.txt')).toBeHidden();
  // The focused button vanishes with its message, so the focus must move to a message that
  // remains.
  await expect(focused(page)).toHaveAccessibleName(/^Соня Лисицына: /);
});

test('by keys and names alone, somebody reads from the first unread message, answers, pays and changes a cell', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  await page.getByRole('button', { name: /^Избранное/ }).focus();
  await go(page, 'ArrowUp', /Поход на Ладогу.*непрочитанн/);
  await page.keyboard.press('Enter');
  await expect(page).toHaveTitle(/^Поход на Ладогу/);
  await expect(focused(page)).toHaveAccessibleName('Сообщение');

  await go(page, 'Shift+Tab', /^Непрочитанные сообщения/);
  await go(page, 'End', /Уголь куплю сегодня/);
  await page.keyboard.press('Enter');
  await go(page, 'ArrowDown', /^Ответить$/);
  await page.keyboard.press('Enter');
  // The text field has the focus now, and its description tells whose message is being answered.
  await expect(focused(page)).toHaveAccessibleDescription(/Тимур Ахметов/);
  await page.keyboard.type('Я проверю');
  await page.keyboard.press('Enter');
  await go(page, 'Shift+Tab', /^(Вы|Тимур Ахметов): /);
  // While it is being sent, the message has another accessible name.
  await go(page, 'End', /^Вы: Я проверю, ответ на: Тимур Ахметов/);

  const chat = await openTalk(page, 'Илья Кравцов');
  await chat.getByRole('button', { name: 'Прикрепить файл' }).press('Enter');
  await awake(page);
  await page.getByRole('button', { name: 'Перевод', exact: true }).press('Enter');
  await expect(focused(page)).toHaveAccessibleName('Сумма');
  await page.keyboard.type('70');
  await page.keyboard.press('Enter');
  const question = page.getByRole('dialog', { name: /^Перевести 70/ });
  await expect(question).toHaveAccessibleDescription('Получатель: Илья Кравцов');
  await awake(page);
  // Enter is pressed without moving the focus first, so the question must be ready to be confirmed
  // as it opens.
  await page.keyboard.press('Enter');
  await expect(page.getByText(/^Отправлено 70/)).toBeVisible();

  const choosing = page.waitForEvent('filechooser');
  await chat.getByRole('button', { name: 'Прикрепить файл' }).press('Enter');
  await awake(page);
  await page.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).press('Enter');
  await (await choosing).setFiles(join(import.meta.dirname, '../www/app/office/xlsx/samples/price.xlsx'));
  await chat.getByRole('button', { name: 'Отправить' }).press('Enter');
  await chat.getByRole('button', { name: 'price.xlsx' }).press('Enter');
  await expect(page.getByRole('grid')).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('4711');
  await page.keyboard.press('Enter');
  // Accepts 4711 with or without a space after the thousands, since the cell may show the number
  // formatted.
  await expect(page.getByRole('gridcell', { name: /^4\s?711$/ })).toBeVisible();
});
