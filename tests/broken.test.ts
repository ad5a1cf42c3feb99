/*
 * Breaks one device's connection at chosen moments and checks that messages and drafts end up the
 * same on both sides. Only the page opened with `line.url` is affected; the other pages stay
 * connected and show what the service has received. Both tests let a request arrive, lose its
 * answer, cut the line and open it again, so that the device has to sort out what already got
 * through.
 */
import type { Locator } from '@playwright/test';
import { choose, expect, openTalk, showChats, test, write } from './local';

/** The numbers in the texts of a conversation, in order. */
const numbers = async (chat: Locator): Promise<number[]> =>
  (await chat.getByText(/№ \d/).allTextContents()).map((text) => Number(/№ (\d)/.exec(text)?.[1]));

test('nothing is lost or doubled when the connection breaks in the middle', async ({ signIn, line }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url, serviceWorkers: 'allow' }), signIn('ilya')]);
  const hers = await openTalk(anya, 'Илья Кравцов');
  const his = await openTalk(ilya, 'Аня Ветрова');
  // The offline reload below relies on the service worker, so it must be active before the line
  // breaks.
  await anya.evaluate(() => navigator.serviceWorker.ready);

  // The service gets the first text, but its answer is lost.
  line.deafen();
  await write(hers, '№ 1');
  await expect(his.getByText('№ 1')).toBeVisible();
  await line.cut();
  await write(hers, '№ 2');
  await write(hers, '№ 3');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();
  await write(his, '№ 4');
  await write(his, '№ 5');
  // 2 and 3 are missing here because they still wait on the device that is cut off.
  await expect.poll(() => numbers(his)).toEqual([1, 4, 5]);

  await anya.reload();
  await expect(anya.getByText('Нет сети — показаны сохранённые чаты')).toBeVisible();
  await showChats(anya);
  await openTalk(anya, 'Илья Кравцов');
  await expect.poll(() => numbers(hers)).toEqual([1, 2, 3]);

  await line.open();
  // 2 and 3 reach the service only now, after 4 and 5, and take their places behind them. № 1
  // arrived before the cut and must not come twice.
  await expect.poll(() => numbers(his), { timeout: 20_000 }).toEqual([1, 4, 5, 2, 3]);
  await expect.poll(() => numbers(hers)).toEqual([1, 4, 5, 2, 3]);
  await write(his, '№ 6');
  await expect.poll(() => numbers(hers)).toEqual([1, 4, 5, 2, 3, 6]);
});

test('a draft keeps the message that it answers, on every device and for as long as that message is there', async ({ signIn, line }) => {
  const [phone, laptop, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('anya'), signIn('ilya')]);
  const [here, there] = [await openTalk(phone, 'Илья Кравцов'), await openTalk(laptop, 'Илья Кравцов')];
  const his = await openTalk(ilya, 'Аня Ветрова');
  await write(his, 'Во сколько выходим?');
  await expect(here.getByText('Во сколько выходим?')).toBeVisible();
  await there.getByRole('button', { name: 'Назад', exact: true }).click();

  /** Whether the reply stands above the text field, and the text in it. */
  const begun = async (chat: Locator) => [
    await chat.locator('.c-bar').getByText('Во сколько выходим?').isVisible(),
    await chat.getByRole('textbox').inputValue(),
  ];

  await choose(here, 'Во сколько выходим?', 'Ответить');
  await here.getByRole('textbox').fill('Давай');
  await expect(laptop.getByText('Черновик: Давай')).toBeVisible();
  // The service gets the rest of the draft, but its answer is lost.
  const told = line.hold('PUT /api/drafts/');
  await here.getByRole('textbox').fill('Давай в семь');
  // The request must be under way before the answers are cut off, and go on only afterwards; in
  // another order its answer could still get through.
  await told.came;
  line.deafen();
  told.release();
  await expect(laptop.getByText('Черновик: Давай в семь')).toBeVisible();
  await openTalk(laptop, 'Илья Кравцов');
  await expect.poll(() => begun(there)).toEqual([true, 'Давай в семь']);

  await line.cut();
  await line.open();
  await phone.reload();
  await showChats(phone);
  await openTalk(phone, 'Илья Кравцов');
  await expect.poll(() => begun(here)).toEqual([true, 'Давай в семь']);

  await line.cut();
  await choose(his, 'Во сколько выходим?', 'Удалить');
  await ilya.getByRole('button', { name: 'Удалить у обоих' }).click();
  // Deleting the message takes away the quote alone; the text of the draft stays.
  await expect.poll(() => begun(there)).toEqual([false, 'Давай в семь']);
  await there.getByRole('button', { name: 'Назад', exact: true }).click();
  await expect(laptop.getByText('Черновик: Давай в семь')).toBeVisible();
  await line.open();
  // The phone missed the deletion while it was cut off and has to learn of it on reconnecting.
  await expect.poll(() => begun(here), { timeout: 20_000 }).toEqual([false, 'Давай в семь']);
  await here.getByRole('button', { name: 'Отправить' }).click();
  await expect(his.getByText('Давай в семь')).toBeVisible();
  await expect(laptop.getByText('Черновик')).toBeHidden();
});
