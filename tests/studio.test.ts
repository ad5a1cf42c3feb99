/*
 * Follows a bot's program from the editor to a running bot and its chat, and a project's files
 * through upload, move, archive and return. The first test goes from a crash to a working program
 * and then to a setting that the program reads. The second works at the default window size and
 * carries one changed text through each step, so that its last check shows whether anything was
 * lost on the way.
 */
import type { FileChooser, Page } from '@playwright/test';
import { expect, openSettings, talk, test, write } from './local';

/** Replaces the program in the editor and starts the bot. */
async function run(page: Page, code: string): Promise<void> {
  await page.getByRole('textbox', { name: 'main.js' }).fill(code);
  await page.keyboard.press('Control+Enter');
  // The message confirms the restart, not that the program works: the crashing program below
  // passes this point too, so callers check the status themselves.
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

  // A crash shows in the status, which all panels have, and in the log.
  await run(page, "throw new Error('нет погоды');");
  await expect(studio.getByRole('status')).toContainText('Ошибка');
  await studio.getByRole('tab', { name: 'Журнал' }).click();
  await expect(studio.getByRole('log')).toContainText('нет погоды');
  // CITY is not set yet. The program starts all the same, because it reads the variable when a
  // message comes and not while it loads.
  await run(page, "bot.on('message', (ctx) => ctx.reply(process.env.CITY + ': ' + ctx.text));");
  await expect(studio.getByRole('status')).toHaveText('Работает');

  await studio.getByRole('tab', { name: 'Хостинг' }).click();
  await studio.getByLabel('ИМЯ').fill('CITY');
  await studio.getByLabel('значение').fill('Псков');
  await studio.getByRole('button', { name: 'Добавить' }).click();
  await expect(page.getByText('Сохранено — перезапустите бота')).toBeVisible();
  // A saved variable reaches the bot with the next start, so without this press the answer would
  // lack the city's name.
  await studio.getByRole('button', { name: 'Перезапуск' }).click();
  await expect(studio.getByRole('status')).toHaveText('Работает');

  await studio.getByRole('button', { name: 'Назад' }).click();
  await page.getByRole('button', { name: 'Открыть чат' }).click();
  const chat = talk(page, 'Weather');
  await chat.getByRole('button', { name: 'Запустить' }).click();
  await write(chat, 'дождь');
  // The answer joins the variable and the message, «Псков» + «: » + «дождь», so it proves that
  // both reached the program.
  await expect(chat.getByText('Псков: дождь')).toBeVisible();
});

test('on a phone, a file goes up, into a folder and back out of an archive, with what was written meanwhile', async ({ signIn }) => {
  const page = await signIn('anya');
  await openSettings(page, 'Мои боты', 'Где кружка', 'Студия разработчика');
  const studio = page.getByRole('region', { name: 'Студия разработчика' });
  // Takes the action that opens the chooser as a function, so that the wait can start first,
  // whether one button or a menu leads there.
  const choose = async (opens: () => Promise<void>, files: Parameters<FileChooser['setFiles']>[0]) => {
    const chooser = page.waitForEvent('filechooser');
    await opens();
    await (await chooser).setFiles(files);
  };
  // The file exists just in memory; setFiles accepts a name, a type and a buffer in place of a
  // path.
  const notes = { name: 'заметки.txt', mimeType: 'text/plain', buffer: Buffer.from('один') };
  await choose(() => studio.getByRole('button', { name: 'Загрузить файлы' }).click(), notes);
  await studio.getByRole('button', { name: 'заметки.txt', exact: true }).click();
  const text = studio.getByRole('textbox', { name: 'заметки.txt' });
  await expect(text).toHaveValue('один');
  // The new text is left unsaved on purpose: the move below has to take it along, not fall back to
  // «один» from the upload.
  await text.fill('два');

  // A typed path may have extra spaces and slashes, and its folder is made if necessary.
  await studio.getByRole('tab', { name: 'Файлы' }).click();
  await studio.getByRole('button', { name: 'Действия: заметки.txt' }).click();
  await page.getByRole('button', { name: 'Переименовать / переместить' }).click();
  await page.getByLabel('Путь в проекте').fill('/тексты / заметки.txt');
  await page.getByRole('button', { name: 'Готово' }).click();
  await expect(studio.getByRole('button', { name: 'тексты', exact: true })).toBeVisible();
  await studio.getByRole('button', { name: 'Сохранить' }).click();
  await expect(page.getByText('Сохранено', { exact: true })).toBeVisible();

  const more = async (action: string) => {
    await studio.getByRole('button', { name: 'Ещё' }).click();
    await page.getByRole('button', { name: action }).click();
  };
  const download = page.waitForEvent('download');
  await more('Скачать проект (ZIP)');
  // path() waits until the download has finished, so the archive is complete before the folder is
  // deleted.
  const archive = await (await download).path();
  await studio.getByRole('button', { name: 'Действия: тексты' }).click();
  await page.getByRole('button', { name: 'Удалить', exact: true }).click();
  await page.getByRole('dialog', { name: 'Удалить?' }).getByRole('button', { name: 'Удалить' }).click();
  // With the folder gone from the project, the text found at the end can come from nowhere but the
  // archive.
  await expect(studio.getByRole('button', { name: 'тексты', exact: true })).toBeHidden();
  await choose(() => more('Загрузить проект (ZIP)'), archive);
  await page.getByRole('button', { name: 'Добавить к проекту' }).click();
  await studio.getByRole('button', { name: 'заметки.txt', exact: true }).click();
  // The name shows the path without the extra slash and spaces, and «два» shows that the edit made
  // before the move is in the archive.
  await expect(studio.getByRole('textbox', { name: 'тексты/заметки.txt' })).toHaveValue('два');
});
