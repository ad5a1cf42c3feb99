/*
 * Plays two people in separate browser pages and checks what each sees when the other sends
 * attachments. attach only leaves files waiting in a conversation; the write or click on
 * "Отправить" that follows sends them. In the later tests one person connects through line, which
 * can cut, hold or silence the connection, so that an upload fails at a chosen moment. Steps
 * within a test depend on those before them, since messages stay in the conversation and are
 * counted later.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator } from '@playwright/test';
import { choose, expect, openTalk, showChats, test, write } from './local';

/**
 * The path starts from the folder of this module, so it holds whatever directory the tests are
 * started from.
 */
const sample = (name: string): string => join(import.meta.dirname, '../service/messages/seed', name);

/** Chooses files, which then wait above the text field. */
async function attach(chat: Locator, kind: 'Галерея' | 'Файл', ...names: string[]): Promise<void> {
  const page = chat.page();
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  // The wait begins before the click, or a chooser that opens at once would be missed. It isn't
  // awaited here, because it can't end until the click has happened.
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: kind }).click();
  await (await choosing).setFiles(names.map(sample));
}

/**
 * naturalWidth is 0 for an image that is still loading or broken, so a visible but empty frame
 * doesn't count as loaded.
 */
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
  // Each picture of an album is named by its position, so a missing or broken one fails by itself.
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
  // Comparing all bytes catches a file that arrives under the right name but cut short or changed.
  expect(await readFile(await download.path())).toEqual(await readFile(sample('tickets.pdf')));
  await ilya.getByRole('button', { name: 'Закрыть' }).click();

  const devtools = await ilya.context().newCDPSession(ilya);
  // At 20,000 bytes a second the upload lasts long enough to be cancelled midway. A throughput of
  // -1 means no limit, so downloads keep their speed.
  await devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput: 20_000 });
  await attach(his, 'Файл', 'music.mp3');
  await his.getByRole('button', { name: 'Отправить' }).click();
  // Matches a total such as "из 215". Waiting for it makes sure that the upload is under way when
  // it is cancelled.
  await expect(his.getByText(/из 2\d\d/)).toBeVisible();
  await his.getByRole('button', { name: 'Отменить отправку' }).click();
  await expect(his.getByText('music.mp3')).toBeHidden();
  // This later message is a marker. The absence of music.mp3 would also hold before anything had
  // arrived, so it is checked only after the marker has reached her.
  await write(his, 'Музыку послушаем на месте');
  await expect(hers.getByText('Музыку послушаем на месте')).toBeVisible();
  await expect(hers.getByText('music.mp3')).toBeHidden();
});

test('an upload that breaks off begins again by itself', async ({ signIn, line }) => {
  // Only Anya goes through line, so Ilya stays online when it is cut and can watch what arrives.
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  const devtools = await anya.context().newCDPSession(anya);
  const limit = (uploadThroughput: number) =>
    devtools.send('Network.emulateNetworkConditions', { offline: false, latency: 0, downloadThroughput: -1, uploadThroughput });

  await limit(20_000);
  await attach(hers, 'Галерея', 'lake.jpg');
  await write(hers, 'Наше озеро');
  // Matches 1% to 99%, such as "7%" or "42%", but neither "0%" nor "100%". The line is thus cut
  // when part of the photo is sent and part isn't.
  await expect(hers.getByText(/^[1-9]\d?%$/)).toBeVisible();
  await line.cut();
  await write(hers, 'Снимок ещё в пути');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();

  await limit(-1);
  await line.open();
  await expect(his.getByText('Наше озеро')).toBeVisible({ timeout: 20_000 });
  await expect(his.getByText('Снимок ещё в пути')).toBeVisible();
  await expect(hers.getByRole('button', { name: 'Отменить отправку' })).toBeHidden();
  // The upload was started twice, and a count of one shows that this made no second message.
  await expect(his.getByText('Наше озеро')).toHaveCount(1);
});

/** The numbers in the texts of a conversation, in order. */
const numbers = async (chat: Locator): Promise<string> => (await chat.getByText(/^№ \d/).allTextContents()).map((text) => text[2]).join('');

test('photos that wait for a connection outlive the page, and go out once, each in its place', async ({ signIn, line }) => {
  test.slow();
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url, serviceWorkers: 'allow' }), signIn('ilya')]);
  const chatId = await anya.locator('.chat-item', { hasText: 'Илья Кравцов' }).first().getAttribute('data-id');
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await write(his, 'Какая там погода?');
  await expect(hers.getByText('Какая там погода?')).toBeVisible();
  // The page is reloaded later while the line is cut, and then a service worker has to supply it.
  // It must be ready before the cut.
  await anya.evaluate(() => navigator.serviceWorker.ready);

  await line.cut();
  // Makes the first waiting photo a reply. The quote repeats the question's text, so the later
  // counts of two show that the link to it was kept as well.
  await choose(hers, 'Какая там погода?', 'Ответить');
  await attach(hers, 'Галерея', 'ridge.jpg');
  await write(hers, '№ 1');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();
  await write(hers, '№ 2');
  await attach(hers, 'Галерея', 'fog.jpg', 'dunes.jpg');
  await write(hers, '№ 3');
  await attach(hers, 'Файл', 'tickets.pdf');
  await write(hers, '№ 4');
  // numbers takes the third character of each text, "3" from "№ 3", so it suits single digits
  // only. A lost, doubled or swapped message changes the string.
  await expect.poll(() => numbers(hers)).toBe('1234');

  // The result of openTalk can be dropped: hers is a locator, which looks its element up anew on
  // each use and so works in the reloaded page, too.
  const comeBack = async () => {
    await anya.reload();
    await showChats(anya);
    await openTalk(anya, 'Илья Кравцов');
  };
  await comeBack();
  await expect.poll(() => numbers(hers)).toBe('1234');
  await expect(hers.getByText('Какая там погода?')).toHaveCount(2);
  const widths = () => hers.locator('.msg[data-temp] img').evaluateAll((all: HTMLImageElement[]) => all.map((img) => img.naturalWidth > 1));
  // A set equal to {true} needs at least one image and no failed one: no images give an empty set,
  // and a mixed list gives {true, false}.
  await expect.poll(async () => new Set(await widths())).toEqual(new Set([true]));
  await hers.getByRole('button', { name: 'Отменить отправку' }).last().click();
  await expect.poll(() => numbers(hers)).toBe('123');

  // Another tab shows the waiting photos, too.
  const other = await anya.context().newPage();
  // A page of the same context shares its storage. It stays open to the end, so the photos must go
  // out once although two pages know of them.
  await other.goto(line.url);
  await showChats(other);
  await anya.bringToFront();

  // The service gets the first photo, but its answer is lost.
  const sending = line.hold(`POST /api/chats/${chatId}/messages`);
  // The hold is in place before the line opens, so the first message can't slip through unnoticed.
  await line.open();
  await sending.came;
  // Must come before release: the request then gets through while its answer doesn't. Ilya has the
  // photo, but Anya's page can't know it.
  line.deafen();
  sending.release();
  await expect.poll(() => numbers(his), { timeout: 20_000 }).toBe('1');
  await line.cut();
  await comeBack();
  await expect.poll(() => numbers(hers)).toBe('123');
  await line.open();
  // Anya's page still counted the first photo as waiting, so it may be sent again. The result must
  // be "123" for both, not "1123".
  for (const chat of [his, hers]) await expect.poll(() => numbers(chat), { timeout: 20_000 }).toBe('123');
  await expect(his.getByText('Какая там погода?')).toHaveCount(2);
  for (const name of ['Фото', 'Фото 1 из 2', 'Фото 2 из 2'])
    await expect.poll(() => isLoaded(his.getByRole('button', { name }).last())).toBe(true);
  await expect(hers.locator('.msg[data-temp]')).toHaveCount(0);
});

test('a photo that is refused after a restart outlives the question whether to try again', async ({ signIn, line }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url, serviceWorkers: 'allow' }), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await anya.evaluate(() => navigator.serviceWorker.ready);
  await line.cut();
  await attach(hers, 'Галерея', 'ridge.jpg');
  await write(hers, 'Хребет');
  await expect(anya.getByText('Нет сети — отправим, когда появится связь')).toBeVisible();

  // The browser answers the upload itself, so the service never sees the photo while this rule
  // stands.
  await anya.context().route('**/api/upload?*', (route) => route.fulfill({ status: 507, json: { error: 'На сервере нет места' } }));
  // Reloading before the line opens means that the refusal meets a photo restored from storage,
  // not one still held by the page that chose it.
  await anya.reload();
  await line.open();
  const question = anya.getByRole('dialog', { name: 'Сообщение не отправлено' });
  await expect(question).toContainText('На сервере нет места');
  // The question is left unanswered. With the refusal lifted, the next reload has to send the
  // photo without anybody's choice.
  await anya.context().unrouteAll();
  await anya.reload();
  await expect(his.getByText('Хребет')).toBeVisible();
  await expect(question).toBeHidden();
});
