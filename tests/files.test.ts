import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { expect, test } from './local';

const art = (name: string): string => join(import.meta.dirname, '../service/seed/files', name);

test('pictures arrive once, wherever the connection breaks', async ({ service, signIn }) => {
  const page = await signIn('anya');
  const friend = await signIn('ilya');
  await page.getByText('Илья Кравцов').click();
  await friend.getByText('Аня Ветрова').click();
  const field = page.getByRole('textbox', { name: 'Сообщение' });
  const send = page.getByRole('button', { name: 'Отправить', exact: true });
  const pick = async (...names: string[]) => {
    await page.getByRole('button', { name: 'Прикрепить файл' }).click();
    const chooser = page.waitForEvent('filechooser');
    await page.getByRole('button', { name: 'Галерея' }).click();
    await (await chooser).setFiles(names.map(art));
  };
  const network = await page.context().newCDPSession(page);
  const limit = (uploadThroughput: number) =>
    network.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput });

  // In the middle of an upload: the pictures come back with their caption.
  await limit(20_000);
  await pick('lake.jpg', 'fog.jpg');
  await field.fill('Наше озеро');
  await send.click();
  await expect(page.getByRole('button', { name: 'Отменить отправку' })).toBeVisible();
  await service.stop();
  await expect(page.getByText('2 вложения')).toBeVisible();
  await expect(field).toHaveValue('Наше озеро');
  await expect(page.getByRole('button', { name: 'Отменить отправку' })).toBeHidden();

  // After the upload: the service takes the message, and its answer gets lost.
  await limit(-1);
  await service.start();
  await page.route(
    '**/messages',
    async (route) => {
      await route.fetch();
      await route.abort('connectionreset');
    },
    { times: 1 },
  );
  await send.click();
  const rows = (who: Page) => who.locator('.msg', { hasText: 'Наше озеро' });
  await expect(rows(friend)).toHaveCount(1, { timeout: 15_000 });
  await expect(page.locator('[data-temp]')).toHaveCount(0);
  await expect(rows(page)).toHaveCount(1);
  await expect(rows(friend)).toHaveCount(1);
});
