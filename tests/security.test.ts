/*
 * Checks the ways in which an account is protected, as its owner meets them: the demand for a mail
 * address, the code that locks the application, and the second step of signing in. The second test
 * turns the protections on one after another and follows the percentage on the page from 60 to 80
 * to 100. It acts as the authenticator too: it reads the key from the screen and computes the
 * codes with the service's own `codeAt`.
 */
import { codeAt } from '../service/auth/totp';
import { expect, openSettings, showChats, signOut, test } from './local';

test('whoever has no address gives one before anything else', async ({ service, visit }) => {
  const page = await visit();
  const gate = page.getByRole('dialog', { name: 'Привяжите почту' });
  await page.getByLabel('Логин').fill('viktor');
  await page.getByLabel('Пароль').fill(await service.passwordOf('viktor'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  await expect(gate).toBeVisible();
  // Neither closing the dialog nor a keyboard shortcut may lead past it.
  for (const key of ['Escape', 'Control+k']) await page.keyboard.press(key);
  await expect(gate).toBeVisible();

  await gate.getByLabel('Электронная почта').fill('anya@example.org');
  await page.keyboard.press('Enter');
  await expect(gate.getByText('Эта почта уже привязана к другому аккаунту')).toBeVisible();
  await gate.getByLabel('Электронная почта').fill('dacha@mail.example');
  await page.keyboard.press('Enter');
  await expect(gate.getByText('Мы отправили код на dacha@mail.example')).toBeVisible();
  // The code is taken from what the service prints, so no mailbox is needed.
  const code = await service.printed(/Code for dacha@mail\.example: (\d{6})/);
  // The wrong code must differ from the real one, which might be 111111 by chance. Filling in the
  // last digit is enough to submit it.
  await gate.getByLabel('Код из письма').fill(code === '111111' ? '222222' : '111111');
  await expect(gate.getByText('Неверный код')).toBeVisible();
  await gate.getByLabel('Код из письма').fill(code);
  await expect(gate).toBeHidden();
  await expect(page.getByText('Почта привязана ✓')).toBeVisible();
  await showChats(page, 'Аня Ветрова');
});

test('the code of the application and a second step of signing in are set on the security page, and work', async ({
  service,
  signIn,
  visit,
}) => {
  const page = await signIn('anya');
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).click();
  const pad = (name: string) => page.getByRole('dialog', { name });
  await openSettings(page, 'Безопасность', 'Двухэтапная проверка');
  await expect(page.getByText('60%')).toBeVisible();

  const lock = page.getByRole('switch', { name: /^Код-пароль/ });
  await lock.click();
  await expect(pad('Придумайте код-пароль')).toBeVisible();
  await page.keyboard.type('1379');
  await expect(page.getByRole('heading', { name: 'Повторите код-пароль' })).toBeVisible();
  // A mismatch discards both entries and starts over, so the code has to be typed twice again.
  await page.keyboard.type('1378');
  await expect(page.getByText('Коды не совпали — попробуйте ещё раз')).toBeVisible();
  await page.keyboard.type('1379');
  await expect(page.getByRole('heading', { name: 'Повторите код-пароль' })).toBeVisible();
  await page.keyboard.type('1379');
  await expect(lock).toBeChecked();
  await expect(page.getByText('80%')).toBeVisible();
  await tap('Заблокировать сейчас');
  await expect(pad('Введите код-пароль')).toBeVisible();
  await page.keyboard.type('1379');
  await expect(pad('Введите код-пароль')).toBeHidden();

  await tap('Включить: Двухэтапный вход');
  const steps = page.getByRole('dialog', { name: 'Двухэтапный вход' });
  // The key is shown with spaces for reading, and they aren't part of it.
  const letters = (await steps.getByTitle('Скопировать ключ').innerText()).replace(/\s/g, '');
  // This undoes Base32, where each character stands for five bits: "B" has the index 1 and gives
  // 00001. The padding to five digits is needed because leading zeros would be lost and shift all
  // bits after them.
  const bits = [...letters].map((letter) => 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0')).join('');
  // The bits are cut again into groups of eight: "BA" gives 0000100000, so the first byte is 8,
  // and the two bits left over are dropped.
  const key = Buffer.from(bits.match(/.{8}/g)!.map((byte) => Number.parseInt(byte, 2)));
  // A code belongs to a step of 30 seconds. It is computed at each call, as the one used with the
  // wrong password may have run out by the second attempt.
  const shown = () => codeAt(key, Math.floor(Date.now() / 30_000));
  const password = await service.passwordOf('anya');
  await steps.getByLabel('Код из приложения').fill(shown());
  await steps.getByLabel('Пароль от аккаунта').fill('не тот');
  await tap('Включить защиту');
  await expect(steps.getByText('Неверный пароль')).toBeVisible();
  await steps.getByLabel('Код из приложения').fill(shown());
  await steps.getByLabel('Пароль от аккаунта').fill(password);
  await tap('Включить защиту');
  const codes = page.getByRole('dialog', { name: 'Резервные коды' });
  // One backup code is kept for the sign-in below, and it has to be read before the dialog closes.
  const [backup] = (await codes.locator('.sec-codes').innerText()).split(/\s+/);
  await codes.getByRole('button', { name: 'Закрыть' }).click();
  await expect(page.getByText('100%')).toBeVisible();

  const other = await visit();
  await other.getByLabel('Логин').fill('anya');
  await other.getByLabel('Пароль').fill(password);
  await other.getByRole('button', { name: 'Войти', exact: true }).click();
  await expect(other.getByText(/резервный код/)).toBeVisible();
  // A backup code is accepted in the field for the application's code, so signing in works without
  // the authenticator.
  await other.getByLabel('Код', { exact: true }).fill(backup);
  await other.getByRole('button', { name: 'Подтвердить' }).click();
  await showChats(other);

  // The lock ends with signing out: the next user doesn't know its code.
  await page.reload();
  // The lock outlasts a reload, and has to be opened before its owner can sign out.
  await expect(pad('Введите код-пароль')).toBeVisible();
  await page.keyboard.type('1379');
  await signOut(page);
  await expect(page.getByLabel('Логин')).toBeVisible();
  expect(await page.evaluate(() => localStorage.getItem('qx_applock'))).toBeNull();
});
