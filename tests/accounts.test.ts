/*
 * Keeps two tabs of one browser open while a second account is added, used, switched away from and
 * signed out, and looks for one account's words on the other's screen and in the browser's
 * storage. The first account's draft must be written before the switch, since its absence is
 * checked after it and its return once the account is changed back. `holds` runs inside the page,
 * where localStorage and IndexedDB can be read.
 */
import { expect, openSettings, openTalk, showChats, signOut, test, write } from './local';

/** Whether the browser has stored these words. Runs in the page. */
async function holds(words: string): Promise<boolean> {
  // Only success settles the promise: a failed request leaves it pending, and the test ends by its
  // timeout.
  const answer = <T>(request: IDBRequest<T>) =>
    new Promise<T>((done) => {
      request.onsuccess = () => done(request.result);
    });
  const kept: unknown[] = [{ ...localStorage }];
  for (const { name } of await indexedDB.databases()) {
    const database = await answer(indexedDB.open(name!));
    kept.push(await answer(database.transaction('kv').objectStore('kv').getAll()));
    // An open connection would block a later deletion or upgrade of this database by the
    // application.
    database.close();
  }
  // The words are compared with JSON text, where quotes, backslashes and line breaks are escaped,
  // so they must contain none of these.
  return JSON.stringify(kept).includes(words);
}

test('two accounts on one device, switched back and forth: nothing of one shows in the other', async ({ service, signIn }) => {
  // Changing the account reloads the application.
  test.slow();
  const page = await signIn('anya');
  const talk = await openTalk(page, 'Илья Кравцов');
  await talk.getByRole('textbox').fill('Секрет от Ильи');
  await talk.getByRole('button', { name: 'Назад', exact: true }).click();
  await expect(page.getByText('Черновик: Секрет от Ильи')).toBeVisible();
  const other = await page.context().newPage();
  await other.goto(service.url);
  await showChats(other, 'Соня Лисицына');
  // A tab in the background is drawn only once a second.
  await page.bringToFront();

  await openSettings(page);
  await expect(page.getByText('1 из 2')).toBeVisible();
  await page.getByRole('button', { name: 'Добавить аккаунт' }).click();
  await page.getByLabel('Логин').fill('ilya');
  await page.getByLabel('Пароль').fill(await service.passwordOf('ilya'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();

  // The other tab changes the account, too.
  for (const tab of [page, other]) await showChats(tab, 'Глеб Новиков');
  await expect(page.locator('.chat-item', { hasText: 'Соня Лисицына' })).toHaveCount(0);
  const isKept = (words: string) => page.evaluate(holds, words);
  // Comparing pairs makes a failure name the words that were found.
  for (const words of ['Секрет от Ильи', 'Соседи, дом 14']) expect([words, await isKept(words)]).toEqual([words, false]);

  // Shows that `holds` does find what the current account stores; without it, the answers of false
  // above would prove little.
  await expect.poll(() => isKept('запасной баллон')).toBe(true);

  const his = await openTalk(page, 'Аня Ветрова');
  await write(his, 'Пишу со своего');
  await his.getByRole('button', { name: 'Назад', exact: true }).click();
  await openSettings(page);
  await expect(page.getByText('2 из 2')).toBeVisible();
  await page.getByRole('button', { name: 'Добавить аккаунт' }).click();
  await expect(page.getByRole('dialog', { name: 'Нужен Premium' })).toBeVisible();
  await page.getByRole('dialog').getByRole('button', { name: 'Отмена' }).click();
  await page.getByRole('button', { name: '@anya' }).click();

  await showChats(page, 'Соня Лисицына');
  await openTalk(page, 'Илья Кравцов');
  await expect(talk.getByText('Пишу со своего')).toBeVisible();
  await expect(talk.getByRole('textbox')).toHaveValue('Секрет от Ильи');
  await talk.getByRole('button', { name: 'Назад', exact: true }).click();
  expect(await isKept('запасной баллон')).toBe(false);

  // After signing out, the other account opens, and after that the sign-in screen.
  await signOut(page);
  await showChats(page, 'Глеб Новиков');
  await openSettings(page);
  await expect(page.getByText('1 из 2')).toBeVisible();
  await signOut(page);
  for (const tab of [page, other]) await expect(tab.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
});
