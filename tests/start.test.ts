/*
 * Checks that the app still starts when something it depends on is damaged or silent: records in
 * IndexedDB, the database itself, or the files under assets. Each test signs in on a healthy page,
 * breaks one thing and reloads, because that reload is the start under test. A known chat in the
 * list proves that the start went through.
 */
import type { Page } from '@playwright/test';
import { expect, showChats, test } from './local';

const chat = (page: Page, title: string) => page.getByRole('button', { name: title }).first();

test('odd records take nothing away from the others, not even where only the copy on the device is left', async ({ signIn, line }) => {
  const page = await signIn('anya', { url: line.url, serviceWorkers: 'allow' });
  await expect(chat(page, 'Илья Кравцов')).toBeVisible();
  // Once the line is cut, the reload depends on an active service worker to serve the page.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await page.evaluate(async () => {
    const request = indexedDB.open('quorvex');
    await new Promise((opened) => (request.onsuccess = opened));
    const kv = request.result.transaction('kv', 'readwrite').objectStore('kv');
    // Digits sort before «a», so this range takes in keys such as chat_12.
    const chats = kv.getAll(IDBKeyRange.bound('chat_', 'chat_a'));
    await new Promise((got) => (chats.onsuccess = got));
    const sound = chats.result[0];
    const odd = [
      { last_message: { ...sound.last_message, type: 'constructor' } },
      { last_message: { ...sound.last_message, type: 'file', media: { name: {} } } },
      { last_message: { ...sound.last_message, type: 'album', media: 5 } },
      { title: 12345 },
    ];
    // 5 and null go to chat_8998 and chat_8999; the odd records begin at index 2, so the key
    // chat_9000 matches id 9000.
    for (const [at, record] of [5, null, ...odd.map((fields, at) => ({ ...sound, id: 9000 + at, ...fields }))].entries())
      kv.put(record, `chat_${8998 + at}`);
    await new Promise((done) => (kv.transaction.oncomplete = done));
  });
  await line.cut();
  await page.reload();
  await showChats(page);
  await expect(chat(page, 'Илья Кравцов')).toBeVisible();
  await expect(chat(page, '12345')).toBeVisible();
});

test('a browser database that never answers keeps nobody out', async ({ signIn, service }) => {
  const page = await signIn('anya');
  await page.addInitScript(() => {
    // The returned object fires no event, so a caller waits forever for success or error. Init
    // scripts run from the next load on, hence the reload below.
    IDBFactory.prototype.open = () => ({}) as IDBOpenDBRequest;
  });
  await page.reload();
  await expect(page.getByText('Хранилище браузера не отвечает')).toBeVisible();
  await page.getByRole('button', { name: 'Войти заново' }).click();
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(await service.passwordOf('anya'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  await showChats(page);
  await expect(chat(page, 'Илья Кравцов')).toBeVisible();
  await page.reload();
  await showChats(page);
  await expect(chat(page, 'Илья Кравцов')).toBeVisible();
});

test('a start whose parts break off on the way goes on by itself', async ({ signIn }) => {
  const page = await signIn('anya');
  let broken = 0;
  // The first two matching requests fail and later ones pass. Counting goes on, so a value above 1
  // shows that both failures happened.
  await page.route(/assets\/app-.*\.(js|css)$/, (route) => (broken++ < 2 ? route.abort('internetdisconnected') : route.continue()));
  await page.reload();
  await showChats(page);
  await expect(chat(page, 'Илья Кравцов')).toBeVisible();
  expect(broken).toBeGreaterThan(1);
});
