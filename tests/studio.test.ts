import type { Page } from '@playwright/test';
import { expect, openSettings, talk, test, write } from './local';

/** Puts a program in the place of what the editor holds, and starts the bot with it. */
async function run(page: Page, code: string): Promise<void> {
  await page.getByRole('textbox', { name: 'main.js' }).fill(code);
  await page.keyboard.press('Control+Enter');
  await expect(page.getByText('Перезапущено')).toBeVisible();
}

test('a bot is written, started and mended in the studio, and answers in its chat', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  await openSettings(page, 'Мои боты', 'Создать бота');
  await page.getByLabel('Имя бота').fill('Weather');
  await expect(page.getByText('✓ Логин свободен')).toBeVisible();
  await page.getByRole('dialog').getByRole('button', { name: 'Создать бота' }).click();
  await page.getByRole('button', { name: 'Студия разработчика' }).click();
  const studio = page.getByRole('region', { name: 'Студия разработчика' });
  await studio.getByRole('button', { name: 'Начать с шаблона' }).click();
  await page.getByRole('button', { name: 'Эхо-бот' }).click();

  // A crash is told where it can be seen from every panel, and in the log.
  await run(page, "throw new Error('нет погоды');");
  await expect(studio.getByRole('status')).toContainText('Ошибка');
  await studio.getByRole('tab', { name: 'Журнал' }).click();
  await expect(studio.getByRole('log')).toContainText('нет погоды');
  await run(page, "bot.on('message', (ctx) => ctx.reply(process.env.CITY + ': ' + ctx.text));");
  await expect(studio.getByRole('status')).toHaveText('Работает');

  await studio.getByRole('tab', { name: 'Хостинг' }).click();
  await studio.getByLabel('ИМЯ').fill('CITY');
  await studio.getByLabel('значение').fill('Псков');
  await studio.getByRole('button', { name: 'Добавить' }).click();
  await expect(page.getByText('Сохранено — перезапустите бота')).toBeVisible();
  await studio.getByRole('button', { name: 'Перезапуск' }).click();
  await expect(studio.getByRole('status')).toHaveText('Работает');

  await studio.getByRole('button', { name: 'Назад' }).click();
  await page.getByRole('button', { name: 'Открыть чат' }).click();
  const chat = talk(page, 'Weather');
  await chat.getByRole('button', { name: 'Запустить' }).click();
  await write(chat, 'дождь');
  await expect(chat.getByText('Псков: дождь')).toBeVisible();
});
