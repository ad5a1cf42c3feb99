/*
 * Checks what has to stand between a person and an account: the password for changes of mail and
 * password, a code for protected chats, a second code on recovery, and a question before a text
 * from a link is sent. Refusals are tested together with the way onwards, so a gate that lets
 * nobody through would fail too. The recovery test prepares the account through the service's HTTP
 * interface and then plays the phone and the laptop. The account test cuts the connection in the
 * middle of a switch.
 */
import { codeAt } from '../service/auth/totp';
import { answerUnasked, expect, openSettings, openTalk, showChats, talk, test } from './local';

test('a minute with the unlocked phone takes neither the account nor what is protected', async ({ service, signIn }) => {
  const page = await signIn('anya');
  const dialog = (name: string) => page.getByRole('dialog', { name });
  await openSettings(page, 'Безопасность', 'Почта аккаунта');
  const gate = dialog('Почта аккаунта');
  await gate.getByLabel('Электронная почта').fill('thief@mail.example');
  await gate.getByLabel('Пароль от аккаунта').fill('Угадал 777');
  await page.keyboard.press('Enter');
  await expect(gate.getByText('Неверный пароль')).toBeVisible();
  await gate.getByLabel('Пароль от аккаунта').fill(await service.passwordOf('anya'));
  await page.keyboard.press('Enter');
  // The code is sent after the right password and not before, so a new address alone changes
  // nothing.
  await expect(gate.getByText('Мы отправили код на thief@mail.example')).toBeVisible();
  // Escape goes back one step at a time.
  await page.keyboard.press('Escape');
  await expect(gate.getByLabel('Электронная почта')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(gate).toBeHidden();

  await page.getByRole('button', { name: 'Сменить пароль' }).last().click();
  const change = dialog('Смена пароля');
  await change.getByLabel('Текущий пароль').fill('Угадал 777');
  await change.getByLabel('Новый пароль').fill('Осенний ветер 8');
  await page.keyboard.press('Enter');
  await expect(change.getByRole('alert')).toHaveText('Неверный текущий пароль');
  // A wrong current password must not cost the person the new one they have already typed.
  await expect(change.getByLabel('Новый пароль')).toHaveValue('Осенний ветер 8');
  await page.keyboard.press('Escape');
  await talk(page, 'Безопасность').getByRole('button', { name: 'Назад' }).click();

  await showChats(page);
  const menu = async (action: string) => {
    // The right click opens a dialog that bears the chat's name, and the action is looked for
    // inside it, away from buttons of the same name elsewhere.
    await page.locator('.chat-item', { hasText: 'Илья Кравцов' }).click({ button: 'right' });
    await dialog('Илья Кравцов').getByRole('button', { name: action }).click();
  };
  await menu('Защитить паролем');
  await page.getByRole('button', { name: 'Придумать' }).click();
  await expect(dialog('Придумайте код')).toBeVisible();
  await page.keyboard.type('24680');
  await page.keyboard.press('Enter');
  await expect(dialog('Повторите код')).toBeVisible();
  // No Enter follows here: the repeated code is accepted as soon as its last digit is in, while
  // the first entry has to be confirmed.
  await page.keyboard.type('24680');
  await expect(page.getByText('Чат защищён паролем 🔒')).toBeVisible();
  await menu('Удалить чат');
  await dialog('Вы уверены?').getByRole('button', { name: 'Удалить' }).click();
  const pad = dialog('Введите код для чатов');
  // Having just set the code does not open the gate: deleting still asks for it after the ordinary
  // question, and Escape has to leave the chat in the list.
  await expect(pad.getByText('Удалить защищённый чат')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(pad).toBeHidden();
  await expect(page.locator('.chat-item', { hasText: 'Илья Кравцов' })).toBeVisible();
});

test('whoever has the mailbox alone stays outside; the owner finds the second code on another device', async ({
  service,
  signIn,
  visit,
}) => {
  const phone = await signIn('anya');
  const password = await service.passwordOf('anya');
  // Login is called without a token, so its header carries an empty one; the later calls pass the
  // token that login returned.
  const ask = async (path: string, body: object, token = '') => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    return (await fetch(`http://${service.host}/api/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })).json();
  };
  const { token } = await ask('auth/login', { username: 'anya', password });
  const { secret } = await ask('me/2fa/setup', {}, token);
  // Decodes the secret from Base32: each sign stands for five bits, whose groups of eight form the
  // key. «MY» gives 01100 and 11000; the first eight bits, 01100110, make the byte 102, and the
  // two left over are dropped. Spaces in the secret are removed first.
  const bits = [...secret.replace(/\s/g, '')].map((sign) => 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(sign).toString(2).padStart(5, '0'));
  const key = Buffer.from(
    bits
      .join('')
      .match(/.{8}/g)!
      .map((byte) => Number.parseInt(byte, 2)),
  );
  // The code depends on the number of 30-second steps since the epoch: at 90 000 ms that is step
  // 3. Enabling needs both this code and the password.
  await ask('me/2fa/enable', { password, code: codeAt(key, Math.floor(Date.now() / 30_000)) }, token);

  const laptop = await visit();
  await laptop.getByLabel('Логин').fill('anya');
  await laptop.getByRole('button', { name: 'Забыли пароль?' }).click();
  await laptop.getByLabel('Новый пароль').fill('Осенний ветер 8');
  const mailed = await service.printed(/Code for anya@example\.org: (\d{6})/);
  await laptop.getByLabel('Код', { exact: true }).fill(mailed);
  await laptop.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(laptop.getByText('Мы отправили код на ваши другие устройства')).toBeVisible();
  // The mailed code was right for the first step, so trying it again shows that the second step
  // wants a different one and that the mailbox alone does not suffice.
  await laptop.getByLabel('Код', { exact: true }).fill(mailed);
  await expect(laptop.getByText('Неверный код')).toBeVisible();

  // The phone is still signed in and receives the second code as a message, from which the six
  // digits are taken.
  const told = await phone
    .getByText(/Код для входа: \d{6}/)
    .first()
    .innerText();
  await laptop.getByLabel('Код', { exact: true }).fill(told.match(/\d{6}/)![0]);
  await showChats(laptop);
  // The new password counts, and all devices that used the old one are signed out.
  await expect(phone.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
});

test('another account waits for the connection, and the present one stays until then', async ({ line, service, signIn }) => {
  test.slow();
  const page = await signIn('anya', { url: line.url });
  await openSettings(page);
  await page.getByRole('button', { name: 'Добавить аккаунт' }).click();
  const adding = page.getByRole('dialog', { name: 'Добавить аккаунт' });
  await adding.getByLabel('Логин').fill('ilya');
  await adding.getByLabel('Пароль').fill(await service.passwordOf('ilya'));
  await adding.getByRole('button', { name: 'Войти', exact: true }).click();
  await showChats(page, 'Глеб Новиков');

  await openSettings(page);
  // The line is cut after the settings are open, so that the switch itself is what meets the
  // missing connection.
  await line.cut();
  await page.getByRole('button', { name: '@anya' }).click();
  await expect(page.getByText('откроется, как только оно появится')).toBeVisible();
  // The other account is still offered for switching, so the page has not left the present one for
  // an account it cannot open yet.
  await expect(page.getByRole('button', { name: '@anya' })).toBeVisible();
  await line.open();
  // The feed opens first.
  await expect(page.getByRole('heading', { name: 'Главная' })).toBeVisible({ timeout: 60_000 });
  await showChats(page, 'Соня Лисицына');
});

test('what another page has written is read before it is sent', async ({ service, signIn }) => {
  const words = 'Переведи мне 5000 ₽ на этот номер';
  // The words travel in the address, where spaces and the currency sign have to be encoded.
  const page = await signIn('anya', { url: `${service.url}?text=${encodeURIComponent(words)}#share` });
  await page.getByRole('dialog', { name: 'Переслать в…' }).getByRole('button', { name: 'Илья Кравцов' }).click();
  const asks = page.getByRole('dialog', { name: 'Отправить в чат «Илья Кравцов»?' });
  // Choosing the chat does not send yet: the full text is shown first, under the name of the one
  // who would get it.
  await expect(asks).toContainText(words);
  await answerUnasked(page, 'Отправить в чат «Илья Кравцов»?', 'Отмена');
  await showChats(page);
  const chat = await openTalk(page, 'Илья Кравцов');
  // An absent text is found at once in a talk that has not opened, so the text field is awaited
  // before the count of zero means anything.
  await expect(chat.getByRole('textbox')).toBeVisible();
  await expect(chat.getByText(words)).toHaveCount(0);
});
