/*
 * Follows purchases in the sticker shop: a frame and a background for one's own account, and a
 * sticker pack that one person makes and another buys. An item's button carries its state in its
 * name, so the checks read prices and ownership from there. Both tests enter through `openShop`
 * and return with `back`, because the results show in the conversation beneath the shop.
 */
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, openTalk, test } from './local';

/**
 * This is a folder, and the second test joins file names to it.
 */
const picture = join(import.meta.dirname, '../service/messages/seed');
/**
 * Pages can lie over one another, each with its own button of this name, so the last one in the
 * document is taken.
 */
const back = (page: Page) => page.getByRole('button', { name: 'Назад' }).last().click();
/**
 * Searches the last dialog alone, since the page behind it may have buttons with the same words.
 */
const answer = (page: Page, name: string) => page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();

/** Opens the shop from the sticker panel of a conversation. */
async function openShop(page: Page, other: string): Promise<void> {
  const chat = await openTalk(page, other);
  await chat.getByRole('button', { name: 'Эмодзи и стикеры' }).click();
  await chat.getByRole('tab', { name: 'Стикеры', exact: true }).click();
  await chat.getByRole('button', { name: 'Магазин стикеров' }).first().click();
}

test('a frame and a background are bought, put on and taken off', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  await openShop(anya, 'Илья Кравцов');
  await anya.getByRole('radio', { name: 'Рамки' }).click();
  // The same button changes its name along the way: "Пламя 290 ₽" before the purchase, "Пламя
  // Куплено" after it and "Пламя Надета" once it is worn. Buying does not put the frame on, so a
  // second click is needed.
  await anya.getByRole('button', { name: 'Пламя 290 ₽' }).click();
  await answer(anya, 'Купить');
  await anya.getByRole('button', { name: 'Пламя Куплено' }).click();
  await expect(anya.getByRole('button', { name: 'Пламя Надета' })).toBeVisible();
  // This is on the other person's page, which is never reloaded, so the frame has to arrive there
  // by itself and leave again in the same way.
  const face = ilya.getByRole('button', { name: 'Аня Ветрова' }).locator('.avatar').first();
  await expect(face).toHaveClass(/frame_fire/);
  await anya.getByRole('button', { name: 'Снять рамку' }).click();
  await expect(face).not.toHaveClass(/frame_fire/);

  await anya.getByRole('radio', { name: 'Фоны' }).click();
  await anya.getByRole('button', { name: 'Мята 150 ₽' }).click();
  await answer(anya, 'Купить');
  await anya.getByRole('button', { name: 'Мята Куплено' }).click();
  await expect(anya.getByRole('button', { name: 'Мята Установлен' })).toBeVisible();
  // The background belongs to the conversation, so the shop must be left before it can be checked.
  await back(anya);
  await expect(anya.locator('.wall')).toHaveAttribute('style', /linear-gradient/);
});

test('somebody draws a pack, another one buys it, and its author gets their share', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  await openShop(anya, 'Илья Кравцов');
  await anya.getByRole('button', { name: 'Стикеры от авторов' }).click();
  await anya.getByRole('button', { name: 'Мои наборы' }).click();
  await anya.getByRole('button', { name: 'Набор эмодзи' }).click();
  await answer(anya, 'Отмена');
  await anya.getByRole('button', { name: 'Набор стикеров' }).click();
  // The name contains a tag. Later steps look for the name letter by letter, which works only
  // while it is shown as text and not taken as markup.
  await anya.getByLabel('Название набора').fill('Город <b>');
  await answer(anya, 'Создать');
  const choosing = anya.waitForEvent('filechooser');
  await anya.getByRole('button', { name: 'Добавить', exact: true }).click();
  // One picture and one video are chosen together, and each becomes a sticker, hence the count of
  // two.
  await (await choosing).setFiles(['city.jpg', 'train.webm'].map((name) => join(picture, name)));
  await expect(anya.getByRole('button', { name: 'стикер 🙂' })).toHaveCount(2);
  await anya.getByRole('button', { name: 'Цена Бесплатно' }).click();
  await anya.getByRole('textbox', { name: 'Цена в рублях' }).fill('49,9');
  await answer(anya, 'Сохранить');
  await expect(anya.getByRole('button', { name: 'Цена 49,9 ₽' })).toBeVisible();
  await anya.getByRole('switch', { name: 'Продавать в маркете' }).click();
  await expect(anya.getByText('Набор виден всем')).toBeVisible();

  await openShop(ilya, 'Аня Ветрова');
  await ilya.getByRole('button', { name: 'Стикеры от авторов' }).click();
  // The search is typed in lower case, while the name of the pack begins with a capital.
  await ilya.getByPlaceholder('Поиск наборов').fill('город');
  await ilya.getByRole('button', { name: /^Город <b>/ }).click();
  await ilya.getByRole('button', { name: 'Купить за 49,9 ₽' }).click();
  await answer(ilya, 'Купить');
  await expect(ilya.getByRole('button', { name: /^Город <b>.*Есть/ })).toBeVisible();
  // Two steps lead from the authors' packs through the shop to the conversation, where the sticker
  // button is.
  await back(ilya);
  await back(ilya);
  await ilya.getByRole('button', { name: 'Эмодзи и стикеры' }).click();
  await ilya.getByRole('tab', { name: 'Город <b>' }).click();
  await expect(ilya.getByRole('tabpanel').getByRole('button', { name: 'Стикер 🙂' })).toHaveCount(2);

  await back(anya);
  // Of the price of 49,9 ₽ the author gets 47,4 ₽, so 2,5 ₽, about 5 percent, is kept back.
  await expect(anya.getByRole('button', { name: /^Город <b>.*продаж: 1 · \+47,4 ₽/ })).toBeVisible();
});
