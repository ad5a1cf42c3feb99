/*
 * Drives stickers, emoji of one's own, GIFs and packs between two people who have the same talk
 * open in separate pages. What one side sends is checked on the other side, so the tests cover
 * delivery as well as the panel. The helpers find things by accessible name: one opens the panel
 * at a tab, two point at stickers on offer and at the newest one in the chat, and one answers the
 * file chooser. The panel stays open between steps, and later steps rely on that.
 */
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, test, write } from './local';

const sample = (name: string): string => join(import.meta.dirname, '../service/messages/seed', name);

/** Opens the emoji panel at one of its tabs. */
async function openPanel(chat: Locator, part: 'Эмодзи' | 'Стикеры' | 'GIF'): Promise<void> {
  const button = chat.getByRole('button', { name: 'Эмодзи и стикеры' });
  // The button is pressed just when the panel is closed, so the helper can be called again to
  // change tabs in an open panel.
  if ((await button.getAttribute('aria-expanded')) === 'false') await button.click();
  await chat.getByRole('tab', { name: part, exact: true }).click();
}

const offered = (chat: Locator) => chat.getByRole('tabpanel').getByRole('button', { name: /^Стикер/ });
/**
 * The locator is evaluated anew at each use, so it follows the newest sticker. Wait for the
 * expected name or count before clicking it, or the click may land on an older one.
 */
const sent = (chat: Locator) => chat.locator('.m-sticker').last();

async function upload(page: Page, button: Locator, ...names: string[]): Promise<void> {
  // The wait has to begin before the click; a chooser that opens earlier than the wait would be
  // missed.
  const choosing = page.waitForEvent('filechooser');
  await button.click();
  await (await choosing).setFiles(names.map(sample));
}

test('a sticker that somebody sends brings its pack along', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);

  await openPanel(hers, 'Стикеры');
  await hers.getByRole('tab', { name: 'Кот Борщ' }).click();
  await offered(hers).first().click();
  await expect(sent(his)).toHaveAccessibleName('Стикер 🐱');
  await sent(his).click();
  await ilya.getByRole('button', { name: 'Добавить 8 стикеров' }).click();
  await expect(ilya.getByText('Набор добавлен')).toBeVisible();
  await openPanel(his, 'Стикеры');
  await his.getByRole('tab', { name: 'Кот Борщ' }).click();
  await offered(his).nth(1).click();
  await his.getByRole('tab', { name: 'Недавние' }).click();
  // One sticker has been sent from this account in the test, the second of the pack, so the recent
  // ones hold exactly that one. Anya's sticker, which he merely received, must not count.
  await expect(offered(his)).toHaveCount(1);
  await his.getByRole('tab', { name: 'Кот Борщ' }).click();
  await his.getByRole('button', { name: 'Убрать набор' }).click();
  await ilya.getByRole('dialog').getByRole('button', { name: 'Убрать' }).click();
  await expect(his.getByRole('tab', { name: 'Кот Борщ' })).toBeHidden();
});

test('emoji of one’s own stand in texts, and GIFs are found', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await openPanel(his, 'Эмодзи');
  await his.getByRole('button', { name: '⛺' }).first().click();
  await his.getByRole('button', { name: '😍', exact: true }).last().click();
  // With a mouse, the text field keeps the focus while the panel is open.
  await ilya.keyboard.type(' едем');
  await ilya.keyboard.press('Enter');
  // The emoji has to arrive as an image inside the text, with the plain emoji as its accessible
  // name.
  await expect(hers.getByText('едем').getByRole('img', { name: '⛺' })).toBeVisible();

  await openPanel(hers, 'GIF');
  await hers.getByPlaceholder('Поиск GIF').fill('закат');
  await expect(hers.getByRole('button', { name: 'Отправить GIF' })).toHaveCount(1);
  await hers.getByRole('button', { name: 'Отправить GIF' }).click();
  await expect(his.getByRole('button', { name: 'GIF' }).last()).toBeVisible();
});

test('a pack of one’s own grows from the gallery and from what others send', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await openPanel(his, 'Стикеры');
  await his.getByRole('tab', { name: 'Мои наборы' }).click();
  await his.getByRole('button', { name: 'Создать свой набор стикеров' }).click();
  await ilya.getByRole('dialog').getByLabel('Название набора').fill('Виды <и> виды');
  await ilya.getByRole('button', { name: 'Готово', exact: true }).click();
  await expect(his.getByText('Пусто — нажмите «+»')).toBeVisible();
  // Of the three files, plan.txt is refused with a message, and the other two must still become
  // stickers.
  await upload(ilya, his.getByRole('button', { name: 'Добавить картинки' }), 'lake.jpg', 'plan.txt', 'cat.gif');
  await expect(ilya.getByText('Эту картинку не удалось открыть')).toBeVisible();
  await expect(offered(his)).toHaveCount(2);
  // The chat may already hold stickers, so the check compares with the count before sending
  // instead of a fixed number.
  const before = await hers.locator('.m-sticker').count();
  await offered(his).first().click();
  await expect(hers.locator('.m-sticker')).toHaveCount(before + 1);
  await sent(hers).click();
  // The angle brackets in the name must come through as plain characters; if they were read as
  // markup, the dialog would not be found under this name.
  await expect(anya.getByRole('dialog', { name: 'Виды <и> виды' }).getByRole('button', { name: 'Добавить 2 стикера' })).toBeVisible();
  await anya.keyboard.press('Escape');

  await write(hers, 'Смотри, что у меня есть');
  await openPanel(hers, 'Стикеры');
  await hers.getByRole('tab', { name: 'Мои наборы' }).click();
  await offered(hers).first().click();
  // This wait makes sure that the newest sticker is hers. Without it, the right click could hit
  // the one he sent himself a moment ago.
  await expect(sent(his)).toHaveAccessibleName('Стикер 🪨');
  await sent(his).click({ button: 'right' });
  await ilya.getByRole('dialog', { name: 'Действия с сообщением' }).getByRole('button', { name: 'Добавить в стикеры' }).click();
  await expect(ilya.getByText('Добавлено в «Виды <и> виды»')).toBeVisible();
  // The two uploaded pictures and the sticker taken from the chat make three. His panel still
  // shows the pack, so it has to update without being opened again.
  await expect(offered(his)).toHaveCount(3);
});
