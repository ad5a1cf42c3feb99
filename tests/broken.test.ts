import type { Locator } from '@playwright/test';
import { expect, openTalk, showChats, test, write } from './local';

/** The numbers in the texts of a conversation, in the order in which they stand there. */
const numbers = async (chat: Locator): Promise<number[]> =>
  (await chat.getByText(/№ \d/).allTextContents()).map((text) => Number(/№ (\d)/.exec(text)?.[1]));

test('nothing is lost or doubled when the connection breaks in the middle', async ({ signIn, line }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url, serviceWorkers: 'allow' }), signIn('ilya')]);
  const hers = await openTalk(anya, 'Илья Кравцов');
  const his = await openTalk(ilya, 'Аня Ветрова');
  await anya.evaluate(() => navigator.serviceWorker.ready);

  // The service takes the first text, and she never hears of it.
  line.deafen();
  await write(hers, '№ 1');
  await expect(his.getByText('№ 1')).toBeVisible();
  await line.cut();
  await write(hers, '№ 2');
  await write(hers, '№ 3');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();
  await write(his, '№ 4');
  await write(his, '№ 5');
  await expect.poll(() => numbers(his)).toEqual([1, 4, 5]);

  await anya.reload();
  await expect(anya.getByText('Нет сети — показаны сохранённые чаты')).toBeVisible();
  await showChats(anya);
  await openTalk(anya, 'Илья Кравцов');
  await expect.poll(() => numbers(hers)).toEqual([1, 2, 3]);

  await line.open();
  await expect.poll(() => numbers(his), { timeout: 20_000 }).toEqual([1, 4, 5, 2, 3]);
  await expect.poll(() => numbers(hers)).toEqual([1, 4, 5, 2, 3]);
  await write(his, '№ 6');
  await expect.poll(() => numbers(hers)).toEqual([1, 4, 5, 2, 3, 6]);
});
