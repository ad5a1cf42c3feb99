import { expect, test } from './local';

test('starts without a network after one visit', async ({ service, signIn }) => {
  const page = await signIn('anna');
  await expect(page.getByText('Поход')).toBeVisible();
  await page.evaluate(() => navigator.serviceWorker.ready);

  await service.stop();
  await page.goto(`${service.url}?source=pwa`);
  await expect(page.getByText('Нет сети — показаны сохранённые чаты')).toBeVisible();
  await page.getByText('Поход').click();
  await expect(page.getByText('Кто едет в субботу?').last()).toBeVisible();

  await service.start();
  await expect(page.getByText('Нет сети — показаны сохранённые чаты')).toBeHidden();
});
