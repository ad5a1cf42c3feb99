/*
 * Puts a lock record straight into localStorage and checks what the locked application shows,
 * prints, announces and lets through, for keys, steps back, calls, messages and other tabs.
 * `lockWith` makes the record and `setLock` stores it; the lock then appears after a reload, a
 * return from the background, a sign-in or in a newly opened tab. Because the lock covers a
 * running page, elements beneath it are checked with `toBeAttached`, and what a person can reach
 * with `toBeVisible` or the accessibility snapshot.
 */
import { createHash } from 'node:crypto';
import type { Page } from '@playwright/test';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { IPHONE } from './devices';
import { expect, openSettings, openTalk, showChats, talk, test, turnAway, write } from './local';

/** A stored lock, as all versions have written it. */
function lockWith(code: string, more: object = {}): string {
  const salt = 'k3v0p1qm5x';
  let hash = `${salt}:${code}`;
  // There are 500 rounds in all: the first hashes the salt, a colon and the code, the other 499
  // hash the 64 hex digits of the round before. The tests unlock with the same code, so count and
  // order have to agree with the application's.
  for (let i = 0; i < 500; i++) hash = createHash('sha256').update(hash).digest('hex');
  // `more` is spread last and so replaces the defaults: `{ timeout: 0 }` turns the 60 seconds into
  // 0.
  return JSON.stringify({ hash, salt, bio: false, timeout: 60, ...more });
}

/**
 * The function runs in the page and can't see variables from here, so the record is handed over as
 * an argument.
 */
const setLock = (page: Page, record: string) => page.evaluate((record) => localStorage.setItem('qx_applock', record), record);

/** The text of the printed page, without spaces. */
async function printed(page: Page): Promise<string> {
  const pdf = await getDocument({ data: new Uint8Array(await page.pdf()), verbosity: 0 }).promise;
  const texts: string[] = [];
  for (let n = 1; n <= pdf.numPages; n++) {
    const { items } = await (await pdf.getPage(n)).getTextContent();
    texts.push(...items.map((item) => ('str' in item ? item.str : '')));
  }
  // How text is split into items depends on the layout, so the spaces are dropped before
  // comparing.
  return texts.join('').replace(/\s/g, '');
}

test('a locked application gives nothing away until its code is typed', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const ilya = await signIn('ilya');
  const lock = page.getByRole('dialog', { name: 'Введите код-пароль' });
  await setLock(page, lockWith('2580'));
  // Must be registered before the reload: init scripts run ahead of the page's own, so the
  // application finds `QuorvexNative` from its start. `told` is the same array in the closure and
  // on `window`, which lets the test read the notifications later.
  await page.addInitScript(() => {
    const told: string[] = [];
    Object.assign(window, { told, QuorvexNative: { notifyMessage: (...words: string[]) => told.push(words.join(' ')) } });
  });
  await page.reload();

  const staysShut = async () => {
    await expect(lock).toBeVisible();
    await expect(page).toHaveTitle('Vantiro');
    // The snapshot holds what assistive technology can reach, so names that were merely covered by
    // the lock would still show up here.
    const seen = await page.locator('body').ariaSnapshot();
    expect(seen).toContain('Введите код-пароль');
    expect(seen).not.toMatch(/Соня|Илья|Чаты|Главная|Поиск/);
    // Null means that the focused element has no ancestor `#app`: the focus is outside the
    // application beneath.
    expect(await page.evaluate(() => document.activeElement?.closest('#app'))).toBeNull();
  };
  // The feed has loaded behind the lock.
  await expect(page.locator('.post').first()).toBeAttached();
  await staysShut();
  // Fifteen Tabs are more than the ten digit buttons, so the focus gets past the end of the
  // keypad. No key in the list is a digit, so nothing of a code is entered.
  for (const key of ['Escape', 'Control+k', 'Control+f', 'Enter', 'a', ...Array(15).fill('Tab'), 'Shift+Tab', 'Backspace']) {
    await page.keyboard.press(key);
    await staysShut();
  }
  expect(await printed(page)).toBe('Введитекод-парольVantiroзащищёнкод-паролем1234567890');
  expect(await page.evaluate(() => window.quorvexBack?.())).toBe(true);
  await page.evaluate(() => window.quorvexOpenChat?.(1));

  // A message arrives while the application is locked.
  await write(await openTalk(ilya, 'Аня Ветрова'), 'Никому не говори');
  await expect(page.locator('.banner')).toBeAttached();
  await staysShut();
  await page.evaluate(() => Object.assign(window, { __bg: true }));
  await write(talk(ilya, 'Аня Ветрова'), 'И об этом');
  const told = () => page.evaluate(() => (window as unknown as { told: string[] }).told.join());
  // Polling comes first because the next check reads `told` only once, and would pass on an empty
  // list.
  await expect.poll(told).toContain('Vantiro 🔒 Новое сообщение');
  expect(await told()).not.toMatch(/Илья|об этом/);

  await page.keyboard.type('1234');
  await expect(lock.getByText('Неверный код-пароль')).toBeVisible();
  await staysShut();
  for (const digit of '2580') await lock.getByRole('button', { name: digit, exact: true }).click();
  await expect(lock).toBeHidden();
  await expect(page.locator('.post').first()).toBeVisible();
});

test('a call rings above the lock and can be taken there, but nobody gets further by it', async ({ signIn }) => {
  const [page, ilya] = [await signIn('anya'), await signIn('ilya')];
  await setLock(page, lockWith('2580'));
  await page.reload();
  const lock = page.getByRole('dialog', { name: 'Введите код-пароль' });
  await expect(lock).toBeVisible();
  const tellsNothing = async () => expect(await page.locator('body').ariaSnapshot()).not.toMatch(/Соня|Илья|Чаты|Главная|Поиск/);

  await (await openTalk(ilya, 'Аня Ветрова')).getByRole('button', { name: 'Позвонить' }).click();
  await page.getByRole('button', { name: 'Принять' }).click();
  await expect(page.getByRole('timer')).toBeVisible();
  await page.keyboard.press('Escape');
  await tellsNothing();
  await page.getByRole('button', { name: 'Свернуть' }).click();
  await expect(lock).toBeVisible();
  await tellsNothing();
  await page.keyboard.type('2580');
  await page.getByRole('button', { name: 'Илья Кравцов ·' }).click();
  await page.getByRole('button', { name: 'Завершить' }).click();
  await expect(page.getByRole('navigation').getByRole('button', { name: 'Настройки' })).toBeVisible();
});

test('whoever comes back within the time goes on, later the code is asked for, and five wrong ones cost time across a reload', async ({
  signIn,
}) => {
  const page = await signIn('anya', IPHONE);
  const lock = page.getByRole('dialog', { name: 'Введите код-пароль' });
  await page.clock.install();
  const chat = await openTalk(page, 'Илья Кравцов');
  await chat.getByRole('textbox').fill('Ещё не дописано');
  // The lock was set in another tab.
  await setLock(page, lockWith('2580'));
  await turnAway(page, true);
  // 50 seconds are less than the record's 60, so the chat is still open; the second absence of 60
  // seconds reaches the limit and locks.
  await page.clock.fastForward(50_000);
  await turnAway(page, false);
  await expect(chat).toBeVisible();
  await expect(lock).toBeHidden();

  await turnAway(page, true);
  await page.clock.fastForward(60_000);
  await turnAway(page, false);
  await expect(lock).toBeVisible();
  await expect(chat).toBeHidden();
  // The timer lets `evaluate` return before the navigation. It belongs to the installed clock,
  // which `runFor` moves on far enough to set it off.
  await page.evaluate(() => void setTimeout(() => history.back()));
  await page.clock.runFor(500);
  await expect(lock).toBeVisible();
  await expect(page.locator('.chat-page')).toBeAttached();
  for (let at = 1; at <= 5; at++) {
    await page.keyboard.type('0000');
    await page.clock.runFor(500);
    // Attempts 1 to 4 give the plain message; the fifth gives the one with the count, and the
    // waiting time begins.
    await expect(lock.getByText(at < 5 ? 'Неверный код-пароль' : 'Неверный код. Попыток: 5')).toBeVisible();
  }
  await page.reload();
  await page.clock.runFor(500);
  await expect(lock).toBeVisible();
  // The right code is refused here: the waiting time has survived the reload.
  await page.keyboard.type('2580');
  await page.clock.runFor(500);
  await expect(lock.getByText(/Слишком много попыток\. Подождите \d+ с/)).toBeVisible();
  await page.clock.fastForward(30_000);
  await page.keyboard.type('2580');
  await page.clock.runFor(500);
  await expect(lock).toBeHidden();
  await showChats(page);
  await openTalk(page, 'Илья Кравцов');
  await expect(chat.getByRole('textbox')).toHaveValue('Ещё не дописано');
});

test('nobody reads beneath the lock: the other side hears of it only after the code', async ({ signIn }) => {
  const [page, ilya] = [await signIn('anya'), await signIn('ilya')];
  await openTalk(page, 'Илья Кравцов');
  // With a timeout of 0 even the shortest absence locks, so turning away and back is enough.
  await setLock(page, lockWith('2580', { timeout: 0 }));
  await turnAway(page, true);
  await turnAway(page, false);
  await expect(page.getByRole('dialog', { name: 'Введите код-пароль' })).toBeVisible();

  const his = await openTalk(ilya, 'Аня Ветрова');
  const sent = (text: string) => his.locator('.msg', { hasText: text });
  for (const text of ['Первый вопрос', 'Второй вопрос']) {
    await write(his, text);
    // Waits until the message has reached the page beneath the lock; otherwise a mark of merely
    // sent would prove nothing.
    await expect(page.locator('.msg', { hasText: text })).toBeAttached();
  }
  // Without the lock, the first message would be marked as read by now.
  await expect(sent('Первый вопрос').getByLabel('Отправлено')).toBeVisible();
  await page.keyboard.type('2580');
  for (const text of ['Первый вопрос', 'Второй вопрос']) await expect(sent(text).getByLabel('Прочитано')).toBeVisible();
});

test('what the service asks for waits beneath the lock', async ({ service, visit }) => {
  const page = await visit();
  await setLock(page, lockWith('2580'));
  await page.getByLabel('Логин').fill('viktor');
  await page.getByLabel('Пароль').fill(await service.passwordOf('viktor'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  const gate = page.getByRole('dialog', { name: 'Привяжите почту' });
  await expect(page.getByRole('dialog', { name: 'Введите код-пароль' })).toBeVisible();
  await expect(page.locator('.mail-text')).toBeAttached();
  await expect(gate).toBeHidden();
  await page.keyboard.type('2580');
  await expect(gate).toBeVisible();
  // Nothing is clicked: after unlocking, the focus must already be in the address field.
  await page.keyboard.type('dacha@mail.example');
  await expect(gate.getByLabel('Электронная почта')).toHaveValue('dacha@mail.example');
});

test('whoever locks up leaves no other tab open', async ({ signIn }) => {
  const page = await signIn('anya');
  const lock = (tab: Page) => tab.getByRole('dialog', { name: 'Введите код-пароль' });
  // A timeout of an hour rules out that time away locks the tabs, so the lock at the end comes
  // from the button.
  await setLock(page, lockWith('2580', { timeout: 3600 }));
  const other = await page.context().newPage();
  await other.goto(page.url());
  await expect(lock(other)).toBeVisible();
  await other.keyboard.type('2580');
  await showChats(other);
  await page.bringToFront();
  await openSettings(page, 'Безопасность', 'Двухэтапная проверка');
  await page.getByRole('button', { name: 'Заблокировать сейчас' }).click();
  for (const tab of [page, other]) await expect(lock(tab)).toBeVisible();
});
