/*
 * Checks the code that locks and hides chats: on one page, after time away, in a second tab, and
 * after a change made while the connection was down. The tests set the code themselves, mostly
 * through the dialogs, which ask for a new one twice. They then read the result from the list,
 * where a locked chat shows a notice and a hidden one has no row. Whether a chat is open depends
 * on the code given earlier and on the time since, so the order of the steps matters.
 */
import type { Page } from '@playwright/test';
import { expect, openSettings, openTalk, showChats, talk, test, turnAway, write } from './local';

/** Chooses an action from the menu of a chat in the list. */
async function fromList(page: Page, title: string, action: string): Promise<void> {
  // A right click opens the menu as a dialog that bears the title of the chat, which tells it
  // apart from other dialogs.
  await page.getByRole('button', { name: title }).first().click({ button: 'right' });
  await page.getByRole('dialog', { name: title }).getByRole('button', { name: action }).click();
}

test('a locked chat asks for its code, a hidden one is nowhere, and only whoever knows the code gets them back', async ({ signIn }) => {
  const page = await signIn('anya');
  const ilya = await signIn('ilya');
  const pad = (title: string) => page.getByRole('dialog', { name: title });
  const rowOf = (title: string) => page.locator('.chat-item').filter({ hasText: title });
  // Keys go to whatever has the focus, so the dialog must be visible before typing. Enter ends a
  // code whose length the dialog can't know yet.
  const giveCode = async (title: string, code = '24680') => {
    await expect(pad(title)).toBeVisible();
    await page.keyboard.type(code);
    await page.keyboard.press('Enter');
  };

  await fromList(page, 'Илья Кравцов', 'Защитить паролем');
  // Only the first lock leads through choosing a code. Hiding a chat and locking another one later
  // take effect at once.
  await page.getByRole('button', { name: 'Придумать' }).click();
  await giveCode('Придумайте код');
  await expect(pad('Повторите код')).toBeVisible();
  // The code has the length of the first one, so it needs no Enter.
  await page.keyboard.type('24680');
  await expect(page.getByText('Чат защищён паролем 🔒')).toBeVisible();
  await fromList(page, 'Соня Лисицына', 'Скрыть чат');
  await expect(rowOf('Соня Лисицына')).toBeHidden();

  // After a reload the code no longer counts as given, so the row of the locked chat covers its
  // last message.
  await page.reload();
  await showChats(page, 'Илья Кравцов');
  await expect(rowOf('Илья Кравцов')).toContainText('Защищено паролем');
  // A list that hasn't loaded has no such row either, so this check is worth something only after
  // the one above has found its row.
  await expect(rowOf('Соня Лисицына')).toHaveCount(0);
  await write(await openTalk(ilya, 'Аня Ветрова'), 'Это только для тебя');
  // The banner may say that something came, but the text itself must appear nowhere on the page,
  // neither there nor in the list.
  await expect(page.locator('.banner')).toContainText('🔒 Новое сообщение');
  await expect(page.getByText('Это только для тебя')).toHaveCount(0);

  // Locking another chat doesn't open those that are locked.
  await fromList(page, 'Поход на Ладогу', 'Защитить паролем');
  await expect(rowOf('Поход на Ладогу')).toContainText('Защищено паролем');
  await rowOf('Илья Кравцов').click();
  await giveCode('Введите код для чатов', '1111');
  await expect(page.getByText('Неверный код')).toBeVisible();
  // Leaving the dialog after a wrong code must not let the chat through.
  await page.keyboard.press('Escape');
  await expect(pad('Введите код для чатов')).toBeHidden();
  await expect(talk(page, 'Илья Кравцов')).toBeHidden();
  await rowOf('Илья Кравцов').click();
  await giveCode('Введите код для чатов');
  await expect(talk(page, 'Илья Кравцов').getByText('Это только для тебя')).toBeVisible();
  await talk(page, 'Илья Кравцов').getByRole('button', { name: 'Назад', exact: true }).click();
  // The code was given for one chat, but it opens all that are locked, so this row can be read as
  // well.
  await expect(rowOf('Поход на Ладогу')).not.toContainText('Защищено паролем');

  await openSettings(page, 'Безопасность', 'Скрытые чаты');
  // The code was given a moment ago for the chats, yet the list of hidden ones asks for it again.
  await giveCode('Скрытые чаты');
  await page.getByRole('button', { name: 'Ещё: Соня Лисицына' }).click();
  await page.getByRole('button', { name: 'Вернуть в общий список' }).click();
  await expect(page.getByText('Скрытых чатов нет')).toBeVisible();
  // The two screens lie on top of each other, so the inner one closes first.
  for (const title of ['Скрытые чаты', 'Безопасность']) await talk(page, title).getByRole('button', { name: 'Назад' }).click();
  await showChats(page, 'Соня Лисицына');
});

test('whoever was away for more than a minute finds what the code had opened shut again', async ({ signIn }) => {
  const page = await signIn('anya');
  const pad = (title: string) => page.getByRole('dialog', { name: title });
  const ilya = talk(page, 'Илья Кравцов');
  await fromList(page, 'Илья Кравцов', 'Защитить паролем');
  await page.getByRole('button', { name: 'Придумать' }).click();
  await expect(pad('Придумайте код')).toBeVisible();
  await page.keyboard.type('2468');
  await page.keyboard.press('Enter');
  await expect(pad('Повторите код')).toBeVisible();
  await page.keyboard.type('2468');
  await expect(page.getByText('Чат защищён паролем 🔒')).toBeVisible();
  // The code was just set, so it isn't asked for again.
  await openTalk(page, 'Илья Кравцов');
  await expect(ilya).toBeVisible();

  // With its own clock, the page can jump ahead, and the test needn't wait for real minutes.
  await page.clock.install();
  // The time has to pass between leaving and coming back. 50 seconds stay below the limit of a
  // minute and leave the chat open, while 61 exceed it.
  const beAway = async (ms: number) => {
    await turnAway(page, true);
    await page.clock.fastForward(ms);
    await turnAway(page, false);
  };
  await beAway(50_000);
  await expect(ilya).toBeVisible();
  // The open menu leads to pictures and files, so it must close with the chat.
  await ilya.getByRole('button', { name: 'Ещё', exact: true }).click();
  const files = page.getByRole('button', { name: 'Медиа и файлы' });
  await expect(files).toBeVisible();
  await beAway(61_000);
  await expect(ilya).toBeHidden();
  await expect(files).toBeHidden();
  await expect(page.locator('.chat-item').filter({ hasText: 'Илья Кравцов' })).toContainText('Защищено паролем');
  // Being shut means more than closing the view: opening the chat again has to lead to the code.
  await page.getByRole('button', { name: 'Илья Кравцов' }).first().click();
  await expect(pad('Введите код для чатов')).toBeVisible();

  // Search results from the locked chat disappear, too.
  await page.keyboard.type('2468');
  await page.keyboard.press('Enter');
  await ilya.getByRole('button', { name: 'Назад', exact: true }).click();
  await page.getByRole('searchbox').fill('метро');
  // Matches a message of the chat that the code has just opened. After 61 seconds away it has to
  // vanish from the results, although nobody searches anew.
  const found = page.getByRole('button', { name: /в семь у/ });
  await expect(found).toBeVisible();
  await beAway(61_000);
  await expect(found).toBeHidden();
});

test('a chat that is protected in one tab is protected in the others, also where it was open', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  // A page of the same context shares storage and session with the first, as a second tab does.
  // Another `signIn` would be another device.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await showChats(other);
  const ilya = await openTalk(other, 'Илья Кравцов');
  await expect(ilya).toBeVisible();

  await page.bringToFront();
  await fromList(page, 'Илья Кравцов', 'Защитить паролем');
  await page.getByRole('button', { name: 'Придумать' }).click();
  // The second round sends an Enter too, though the repeated code is already taken at its full
  // length.
  for (const title of ['Придумайте код', 'Повторите код']) {
    await expect(page.getByRole('dialog', { name: title })).toBeVisible();
    await page.keyboard.type('2468');
    await page.keyboard.press('Enter');
  }
  // `ilya` belongs to the other tab, which nobody has touched since the chat was opened there.
  await expect(ilya).toBeHidden();
  await expect(other.locator('.chat-item', { hasText: 'Илья Кравцов' })).toContainText('Защищено паролем');
});

test('a chat that another device protected meanwhile is shut when the connection is back', async ({ line, service, signIn }) => {
  const page = await signIn('anya', { url: line.url });
  const ilya = await openTalk(page, 'Илья Кравцов');
  await expect(ilya).toBeVisible();
  // The requests below name the chat by its id, which the page shows only as an attribute of the
  // row.
  const chat_id = Number(await page.locator('.chat-item', { hasText: 'Илья Кравцов' }).getAttribute('data-id'));
  await line.cut();
  const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${await service.tokenOf('anya')}` };
  // The code comes first and the lock second, in the order of the entries, each awaited. The
  // requests go straight to the service, so the cut line holds back only the page.
  for (const [path, body] of Object.entries({ pin: { pin: '2468' }, chat: { chat_id, locked: true } }))
    await fetch(`http://${service.host}/api/chatlock/${path}`, { method: 'POST', headers, body: JSON.stringify(body) });
  await line.open();
  // No event reached the page while it was cut off, so it has to learn of the lock after
  // reconnecting. The longer limit leaves time for that.
  await expect(ilya).toBeHidden({ timeout: 20_000 });
});
