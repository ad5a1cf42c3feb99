/*
 * Buys a subscription and votes for a channel, and checks that the other person sees the result
 * without reloading. In both tests the onlooker's view is open before the change is made, so what
 * appears there must have arrived as an update. The purchases go through the same buttons a user
 * would press.
 */
import type { Page } from '@playwright/test';
import { expect, openTalk, test } from './local';

const settings = (page: Page) => page.getByRole('navigation').getByRole('button', { name: 'Настройки' }).click();
/**
 * Pages opened one over another each have this button, and the last one in the document is
 * pressed.
 */
const back = (page: Page) => page.getByRole('button', { name: 'Назад' }).last().click();

test('somebody subscribes, and others see at once how their profile is dressed', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const row = ilya.getByRole('button', { name: 'Аня Ветрова' });
  // Waiting for the row first makes sure that the star comes later, into a list already shown.
  await expect(row).toBeVisible();
  await settings(anya);
  await anya.getByRole('button', { name: 'Vantiro Premium' }).click();
  await anya.getByRole('radio', { name: '1 месяц' }).click();
  await anya.getByRole('button', { name: 'Подключить за 199 ₽' }).click();
  await anya.getByRole('button', { name: 'Оплатить' }).click();
  await expect(anya.getByText('Подписка активна до')).toBeVisible();
  await expect(row).toContainText('⭐');

  await anya.getByRole('button', { name: 'Оформление профиля' }).click();
  await anya.getByRole('radio', { name: '🚀' }).click();
  await expect(row).toContainText('🚀');
  await anya.getByRole('radio', { name: 'Неон' }).click();
  await expect(anya.getByRole('radio', { name: 'Неон' })).toBeChecked();
});

test('votes raise a channel to the level from which everybody sees its background', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const channel = await openTalk(ilya, 'Вечерний город');
  await channel.getByRole('button', { name: /подписчик/ }).click();
  await ilya.getByRole('button', { name: /^Уровень 4/ }).click();
  // At level 4 this press leads to a window that can just be closed. After the purchase the same
  // button leads to the choice of backgrounds.
  await ilya.getByRole('button', { name: 'Фон для всех' }).click();
  await ilya.getByRole('button', { name: 'Закрыть' }).click();
  await ilya.getByRole('button', { name: 'Купить голоса' }).click();
  // The name of the button joins the number of votes and the price: 15 votes for 60 ₽, or 4 ₽
  // each.
  await ilya.getByRole('button', { name: '15 60 ₽' }).click();
  await ilya.getByRole('button', { name: 'Купить 15 голосов за 60 ₽' }).click();
  await expect(ilya.getByText('🚀 Уровень 5!')).toBeVisible();

  // She opens the channel before he picks the background, so it has to change before her eyes.
  const seen = await openTalk(anya, 'Вечерний город');
  await ilya.getByRole('button', { name: 'Фон для всех' }).click();
  await ilya.getByRole('button', { name: 'Глубина' }).click();
  await expect(ilya.getByText('Сохранено')).toBeVisible();
  // The background is recognised by a name inside the inline style, so renaming that animation
  // breaks this check.
  await expect(seen.locator('.wall')).toHaveAttribute('style', /wpDrift/);
  await back(ilya);
  // The bought votes are counted as his own, on top of a level that has now risen from 4 to 5.
  await expect(ilya.getByRole('button', { name: /^Уровень 5/ })).toContainText('Ваших голосов: 15');
});
