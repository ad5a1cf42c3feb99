/*
 * Sorts notes into folders on one page and checks the result there and on a second page of the
 * same account. The number in a tab's name serves as the check: «Идеи» goes from none to 1 when a
 * note is written in it, and to 2 when another is moved there. Renaming and deleting are then
 * checked on both pages.
 */
import { choose, expect, openTalk, test, write } from './local';

test('notes are written into a folder, moved between folders and found again in the history', async ({ signIn }) => {
  const [page, other] = [await signIn('anya'), await signIn('anya')];
  const [chat, there] = [await openTalk(page, 'Избранное'), await openTalk(other, 'Избранное')];
  // A string matches any part of the name, so «Идеи» finds the tab with or without a number, while
  // «Идеи 1» also checks the number.
  const folder = (name: string | RegExp) => chat.getByRole('tab', { name });
  await folder('Идеи').click();
  await expect(chat.getByText('В папке пока пусто')).toBeVisible();
  await write(chat, 'Гамак на балкон');
  await expect(folder('Идеи 1')).toBeVisible();

  await folder(/Рецепты/).click();
  const panel = chat.locator('.saved-notes');
  await expect(panel.getByText('шарлотки')).toBeVisible();
  await expect(panel.getByText('Гамак')).toBeHidden();
  await choose(panel, 'шарлотки', 'Сменить папку');
  await page.getByRole('button', { name: 'Идеи' }).click();
  await expect(panel.getByText('шарлотки')).toBeHidden();

  await folder('Идеи 2').click();
  await panel.getByText('Гамак').click();
  // Clicking a note inside a folder leaves the folder and scrolls the whole history to that note.
  await expect(folder('Все')).toHaveAttribute('aria-selected', 'true');
  await expect(panel).toBeHidden();
  await expect(chat.getByText('Гамак')).toBeInViewport();

  // Another device has the form for renaming open. It shows the new name, and saving it doesn't undo that.
  await there.getByRole('tab', { name: 'Идеи 2' }).click({ button: 'right' });
  await other.getByRole('button', { name: 'Переименовать' }).click();
  await folder('Идеи 2').click({ button: 'right' });
  await page.getByRole('button', { name: 'Переименовать' }).click();
  await page.getByRole('dialog', { name: 'Название папки' }).getByRole('textbox').fill('Планы');
  await page.getByRole('button', { name: 'Готово' }).click();
  await expect(other.getByText('Планы')).toBeVisible();
  await other.getByRole('button', { name: 'Готово' }).click();

  await folder('Планы 2').click({ button: 'right' });
  await page.getByRole('button', { name: 'Удалить папку' }).click();
  await page.getByRole('button', { name: 'Удалить', exact: true }).click();
  for (const side of [chat, there]) await expect(side.getByRole('tab', { name: 'Планы 2' })).toHaveCount(0);
  // Deleting a folder removes the tab but keeps the notes that were in it.
  await expect(chat.getByText('Гамак')).toBeVisible();
});
