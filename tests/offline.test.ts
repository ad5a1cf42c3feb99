/*
 * Several kinds of bad connection are played through against pages that have been visited before:
 * a stopped service, a line that stays silent, a cut line and a missing module. The first two
 * tests allow service workers and wait until messages are in IndexedDB, because a start without a
 * network can show just what was saved. The third blocks service workers and checks that open tabs
 * recover, and the last fakes an update by rewriting the start page.
 */
import { expect, showChats, talk, test } from './local';

/**
 * Runs inside the page through evaluate, so it may use browser globals but nothing from this
 * module. It counts keys that start with "m_": of m_1, m_2 and x, two.
 */
const savedChats = () =>
  new Promise<number>((done, fail) => {
    const opening = indexedDB.open('quorvex');
    opening.onerror = fail;
    opening.onsuccess = () => {
      const keys = opening.result.transaction('kv').objectStore('kv').getAllKeys();
      keys.onsuccess = () => done(keys.result.filter((key) => String(key).startsWith('m_')).length);
    };
  });

/** Blocks the cache for a second, as on a slow phone. */
const holdStore = () => {
  indexedDB.open('quorvex').onsuccess = ({ target }) => {
    const records = (target as IDBOpenDBRequest).result.transaction('kv', 'readwrite').objectStore('kv');
    const until = Date.now() + 1000;
    const again = () => {
      // Every success handler asks for another record, which keeps the read-write transaction
      // alive for the second. Other transactions on this store wait until it ends.
      if (Date.now() < until) records.get('').onsuccess = again;
    };
    again();
  };
};

test('starts without a network after one visit', async ({ service, signIn }) => {
  const page = await signIn('anya', { serviceWorkers: 'allow' });
  const trip = page.getByRole('region', { name: 'Поход на Ладогу' });
  await page.getByRole('button', { name: /Поход/ }).click();
  await expect(trip.getByText('Уголь куплю сегодня')).toBeVisible();
  await page.evaluate(() => navigator.serviceWorker.ready);
  // Messages are cached a moment later.
  await expect.poll(() => page.evaluate(savedChats)).toBeGreaterThan(0);

  // Another file opened in the browser must not replace the cached start page.
  await page.goto(`${service.url}icon.svg`);
  await service.stop();
  // The address differs from the one first visited by its query, and still has to bring up the
  // saved page.
  await page.goto(`${service.url}?source=pwa`);
  const notice = page.getByText('Нет сети — показаны сохранённые чаты');
  await expect(notice).toBeVisible();
  await showChats(page);
  await page.getByRole('button', { name: /Поход/ }).click();
  await expect(trip.getByText('Уголь куплю сегодня')).toBeVisible();

  const id = await page.locator('[data-id]', { hasText: 'Поход' }).first().getAttribute('data-id');
  const linked = await page.context().newPage();
  // Both tabs share one browser context and so one database; the linked tab starts while its cache
  // is held up.
  await page.evaluate(holdStore);
  await linked.goto(`${service.url}#chat=${id}`);
  await expect(talk(linked, 'Поход на Ладогу').getByText('Уголь куплю сегодня')).toBeVisible();

  await service.start();
  await expect(notice).toBeHidden();
});

test('a start on a line that never answers shows the chats of the last visit', async ({ line, signIn }) => {
  const page = await signIn('anya', { url: line.url, serviceWorkers: 'allow' });
  await page.evaluate(() => navigator.serviceWorker.ready);
  // The chat list is cached a moment later.
  await expect.poll(() => page.evaluate(savedChats)).toBeGreaterThan(0);
  line.deafen();
  // Waiting for the load event could take forever on a silent line, so the test goes on as soon as
  // the navigation is committed.
  await page.reload({ waitUntil: 'commit' });
  await showChats(page);
  await expect(page.getByRole('button', { name: /Поход/ })).toBeVisible();
});

test('a tab that is first opened without a connection is there with the next one, and whole', async ({ line, signIn }) => {
  const page = await signIn('anya', { url: line.url, serviceWorkers: 'block' });
  await line.cut();
  await page.getByRole('button', { name: /^Главная/ }).click();
  await page.getByRole('button', { name: /^Друзья/ }).click();
  // The same message may stand in a tab that is hidden, so hidden ones are filtered out.
  await expect(page.getByText('Нет соединения с сервером').filter({ visible: true }).first()).toBeVisible();
  await line.open();
  await expect(page.getByRole('heading', { name: 'Друзья', exact: true })).toBeVisible();
  await page.getByRole('button', { name: /^Главная/ }).click();
  await expect(page.getByRole('heading', { name: 'Рекомендуемые каналы' }).first()).toBeVisible();
});

test('a page from before an update loads itself anew when a part of it is gone', async ({ service, signIn }) => {
  const page = await signIn('anya');
  // This module isn't loaded ahead.
  const part = /assets\/archive-.*\.js/;
  await page.route(part, (route) => route.fulfill({ status: 404 }));
  await page.route(/\/web\/$/, async (route) => {
    // The start page comes from the service, and the block on the module ends here, so the
    // reloaded page can fetch it.
    const start = await route.fetch({ url: `http://${service.host}/web/` });
    await page.unroute(part);
    // Browsers resolve "/web/./assets/" to "/web/assets/", so the files stay the same while the
    // text of the page differs, as after an update.
    await route.fulfill({ response: start, body: (await start.text()).replaceAll('/web/assets/', '/web/./assets/') });
  });
  const again = page.waitForEvent('load');
  await page.getByRole('button', { name: /^Архив/ }).click();
  await again;
  await showChats(page);
  await page.getByRole('button', { name: /^Архив/ }).click();
  await expect(page.getByRole('region', { name: 'Архив' }).getByText('Соседи, дом 14')).toBeVisible();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
});
