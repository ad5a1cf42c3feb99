import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from '@playwright/test';
import { expect, openTalk, test, write } from './local';

const sample = (name: string): string => join(import.meta.dirname, '../service/messages/seed', name);

/** Chooses files as the user does: they wait in the tray for the send button. */
async function attach(chat: Locator, kind: 'Галерея' | 'Файл', ...names: string[]): Promise<void> {
  const page = chat.page();
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: kind }).click();
  await (await choosing).setFiles(names.map(sample));
}

const isLoaded = (picture: Locator) =>
  picture
    .locator('img')
    .last()
    .evaluate((img: HTMLImageElement) => img.naturalWidth > 0);

test('pictures, albums and files go both ways, and an upload can be stopped', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);

  await attach(hers, 'Галерея', 'ridge.jpg');
  await write(hers, 'Хребет <утром>');
  await expect(his.getByText('Хребет <утром>')).toBeVisible();
  const picture = his.getByRole('button', { name: 'Фото' }).last();
  await expect.poll(() => isLoaded(picture)).toBe(true);

  await attach(his, 'Галерея', 'fog.jpg', 'dunes.jpg', 'night.jpg');
  await write(his, 'И ещё три');
  await expect(hers.getByText('И ещё три')).toBeVisible();
  for (const number of [1, 2, 3])
    await expect.poll(() => isLoaded(hers.getByRole('button', { name: `Фото ${number} из 3` }).last())).toBe(true);

  await attach(hers, 'Файл', 'tickets.pdf');
  await hers.getByRole('button', { name: 'Отправить' }).click();
  const file = his.getByRole('button', { name: 'tickets.pdf' });
  await file.click();
  await expect(ilya.getByRole('img', { name: 'Страница 1' })).toBeVisible();
  const loading = ilya.waitForEvent('download');
  await ilya.getByRole('button', { name: 'Скачать' }).click();
  const download = await loading;
  expect(download.suggestedFilename()).toBe('tickets.pdf');
  expect(await readFile(await download.path())).toEqual(await readFile(sample('tickets.pdf')));
  await ilya.getByRole('button', { name: 'Закрыть' }).click();

  const devtools = await ilya.context().newCDPSession(ilya);
  await devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 20_000 });
  await attach(his, 'Файл', 'music.mp3');
  await his.getByRole('button', { name: 'Отправить' }).click();
  await expect(his.getByText(/из 2\d\d/)).toBeVisible();
  await his.getByRole('button', { name: 'Отменить отправку' }).click();
  await expect(his.getByText('music.mp3')).toBeHidden();
  await write(his, 'Музыку послушаем на месте');
  await expect(hers.getByText('Музыку послушаем на месте')).toBeVisible();
  await expect(hers.getByText('music.mp3')).toBeHidden();
});

test('an upload that breaks off begins again by itself', async ({ signIn, line }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  const devtools = await anya.context().newCDPSession(anya);
  const limit = (uploadThroughput: number) =>
    devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput });

  await limit(20_000);
  await attach(hers, 'Галерея', 'lake.jpg');
  await write(hers, 'Наше озеро');
  await expect(hers.getByText(/^[1-9]\d?%$/)).toBeVisible();
  await line.cut();
  await write(hers, 'Снимок ещё в пути');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();

  await limit(-1);
  await line.open();
  await expect(his.getByText('Наше озеро')).toBeVisible({ timeout: 20_000 });
  await expect(his.getByText('Снимок ещё в пути')).toBeVisible();
  await expect(hers.getByRole('button', { name: 'Отменить отправку' })).toBeHidden();
  await expect(his.getByText('Наше озеро')).toHaveCount(1);
});
