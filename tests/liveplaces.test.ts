import type { Page } from '@playwright/test';
import { expect, openTalk, signOut, talk, test } from './local';

/** A device in the middle of the city. */
const HERE = { geolocation: { latitude: 59.9343, longitude: 30.3351, accuracy: 14 }, permissions: ['geolocation'] };

test('others follow somebody on the way, also after a reload, until that account signs out', async ({ signIn }) => {
  const anya = await signIn('anya', HERE);
  const ilya = await signIn('ilya');
  for (const page of [anya, ilya]) await page.context().route('https://tile.openstreetmap.org/**', (route) => route.abort());
  const move = (page: Page, latitude: number, accuracy: number) =>
    page.context().setGeolocation({ latitude, longitude: 30.3351, accuracy });

  const hers = await openTalk(anya, 'Илья Кравцов');
  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  await anya.getByRole('button', { name: 'Геопозиция' }).click();
  await expect(anya.getByText('Точность: ~14 м')).toBeVisible();
  await anya.getByRole('button', { name: 'Транслировать геопозицию' }).click();
  await anya.getByRole('button', { name: '15 минут' }).click();
  await expect(hers.getByText('Вы в эфире')).toBeVisible();

  const his = await openTalk(ilya, 'Аня Ветрова');
  await his.getByRole('button', { name: 'Карта' }).last().click();
  const map = ilya.getByRole('dialog', { name: 'Трансляция геопозиции' });
  await expect(map.getByText('±14')).toBeVisible();

  await anya.reload();
  // Positions are sent only every few seconds.
  await expect(async () => {
    await move(anya, 59.94 + Math.random() / 100, 7);
    await expect(map.getByText('±7')).toBeVisible({ timeout: 1500 });
  }).toPass();

  await signOut(anya);
  await expect(map.getByText('Трансляция завершена')).toBeVisible();
  await ilya.keyboard.press('Escape');
  await expect(talk(ilya, 'Аня Ветрова').getByText('последнее место')).toBeVisible();
  await expect(anya.getByLabel('Логин')).toBeVisible();
});
