/*
 * The chat list is rearranged and extended through the page, and the effect is checked in the list
 * itself. The first test moves one chat through a folder, the archive and back, with a reload
 * between. The second lets Anya create a group and a channel while Ilya sees them arrive, and ends
 * with a visit through the channel's link. manage() and create() open the menus that the steps
 * share.
 */
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, showChats, talk, test, write } from './local';

/** Chooses an action from the menu of a chat in the list. */
async function manage(row: Locator, action: string): Promise<void> {
  // The menu opens on a right click. It is the last dialog in the page, so others that are open
  // don't get in the way.
  await row.click({ button: 'right' });
  await row.page().getByRole('dialog').last().getByRole('button', { name: action }).click();
}

const create = async (page: Page, what: string): Promise<void> => {
  await page.getByRole('button', { name: 'Создать' }).click();
  await page.getByRole('dialog', { name: 'Создать' }).getByRole('button', { name: what }).click();
};

test('folders and the archive keep the list in order', async ({ signIn }) => {
  const anya = await signIn('anya');
  const chats = anya.getByRole('main');
  // The names are anchored at the start, so a row that mentions the person further on, say in its
  // last message, doesn't match. Locators look the row up again at each use and so survive the
  // reload.
  const [sonya, viktor] = ['Соня Лисицына', 'Виктор Ветров'].map((name) => chats.getByRole('button', { name: new RegExp(`^${name}`) }));

  await anya.getByRole('button', { name: 'Новая папка' }).click();
  const editor = anya.getByRole('dialog', { name: 'Новая папка' });
  await editor.getByLabel('Название папки').fill('Свои <3');
  // The first press comes without any chat chosen and must give a hint instead of a folder. The
  // editor stays open for the second.
  await editor.getByRole('button', { name: 'Создать папку' }).click();
  await expect(anya.getByText('Добавьте чаты или выберите типы')).toBeVisible();
  await editor.getByRole('checkbox', { name: 'Соня Лисицына' }).click();
  await editor.getByRole('button', { name: 'Создать папку' }).click();
  const folder = anya.getByRole('tab', { name: 'Свои <3' });
  await folder.click();
  await expect(sonya).toBeVisible();
  await expect(viktor).toBeHidden();

  await manage(sonya, 'В архив');
  // Sonya was the folder's one chat, so archiving her leaves it empty.
  await expect(anya.getByText('Здесь пока пусто')).toBeVisible();
  await folder.click({ button: 'right' });
  await anya.getByRole('button', { name: 'Удалить папку' }).click();
  // Without the exact match, "Удалить папку" would fit this name too.
  await anya.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(folder).toBeHidden();
  await expect(viktor).toBeVisible();
  // Removing the folder must not bring an archived chat back to the list.
  await expect(sonya).toBeHidden();

  // After a reload the archive has to come from what was stored, not from the state of the page.
  await anya.reload();
  await showChats(anya);
  await chats.getByRole('button', { name: 'Архив' }).click();
  const archive = anya.getByRole('region', { name: 'Архив' });
  await manage(archive.getByRole('button', { name: 'Соня Лисицына' }), 'Вернуть из архива');
  await archive.getByRole('button', { name: 'Назад', exact: true }).click();
  await expect(sonya).toBeVisible();
});

test('a new group has its picture and members, a new channel is found by its name', async ({ service, signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);

  await create(anya, 'Новая группа');
  const people = anya.getByRole('dialog', { name: 'Участники группы' });
  await people.getByRole('searchbox').fill('илья');
  await people.getByRole('checkbox', { name: 'Илья Кравцов' }).click();
  // The button counts the people chosen so far, so its name also proves that the tick has
  // registered.
  await people.getByRole('button', { name: 'Далее (1)' }).click();
  const choosing = anya.waitForEvent('filechooser');
  await anya.getByRole('button', { name: 'Выбрать картинку' }).click();
  await (await choosing).setFiles(join(import.meta.dirname, '../service/messages/seed/coffee.jpg'));
  // The ampersand and the tags belong to the name, and both people must see them as typed.
  await anya.getByLabel('Название группы').fill('Кофе & <b>бублики</b>');
  await anya.getByRole('button', { name: 'Создать группу' }).click();
  await write(talk(anya, 'Кофе & <b>бублики</b>'), 'Кому латте?');

  const row = ilya.getByRole('button', { name: 'Кофе & <b>бублики</b>' }).first();
  await expect(row).toContainText('Аня: Кому латте?');
  // An image that failed to load has a natural width of 0, so a positive one proves that the
  // picture arrived and was decoded.
  await expect.poll(() => row.locator('img').evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await write(await openTalk(ilya, 'Кофе & <b>бублики</b>'), 'Мне!');
  await expect(talk(anya, 'Кофе & <b>бублики</b>').getByText('Мне!')).toBeVisible();
  await anya.getByRole('button', { name: 'Назад', exact: true }).click();
  await ilya.getByRole('button', { name: 'Назад', exact: true }).click();

  await create(anya, 'Новый канал');
  await anya.getByLabel('Название канала').fill('Камни с дырочками');
  await anya.getByRole('radio', { name: 'Публичный' }).click();
  // This name is refused as taken, and the form has to stay open for another one.
  await anya.getByLabel('Публичная ссылка @').fill('evening_city');
  await anya.getByRole('button', { name: 'Создать канал' }).click();
  await expect(anya.getByText(/занят/)).toBeVisible();
  await anya.getByLabel('Публичная ссылка @').fill('holey_stones');
  await anya.getByRole('button', { name: 'Создать канал' }).click();
  const hers = talk(anya, 'Камни с дырочками');
  await write(hers, 'Первый камень');

  await ilya.getByRole('searchbox').fill('@holey');
  await ilya.getByRole('button', { name: 'Камни с дырочками' }).click();
  const his = talk(ilya, 'Камни с дырочками');
  await expect(his.getByText('Первый камень')).toBeVisible();
  await his.getByRole('button', { name: 'Подписаться' }).click();
  await write(hers, 'Второй камень');
  await expect(his.getByText('Второй камень')).toBeVisible();
  // A subscriber reads the channel but gets no field to write in.
  await expect(his.getByRole('textbox')).toBeHidden();

  // The link to a channel still opens after signing in.
  const guest = await signIn('ilya', { url: `${service.url}#@holey_stones` });
  await expect(talk(guest, 'Камни с дырочками').getByText('Второй камень')).toBeVisible();
});
