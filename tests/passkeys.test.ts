/*
 * Takes one account through the life of a passkey: it is created, renamed, used to sign in, and
 * dropped when the password changes. Chrome's DevTools protocol supplies a virtual authenticator,
 * which has to be there before the first key is requested and stays attached until the end. The
 * small helpers inside the test repeat the ways between the settings and the sign-in screen.
 */
import { expect, openSettings, showChats, signOut, test } from './local';

test('a key of the device takes the place of the password, until it is deleted', async ({ service, signIn }) => {
  const page = await signIn('anya');
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('WebAuthn.enable');
  const device = { protocol: 'ctap2', transport: 'internal', hasResidentKey: true, hasUserVerification: true } as const;
  // With presence simulated and the user already verified, the authenticator answers each request
  // by itself; otherwise the test would wait for a touch.
  const options = { ...device, isUserVerified: true, automaticPresenceSimulation: true };
  const { authenticatorId } = await devtools.send('WebAuthn.addVirtualAuthenticator', { options });

  const keys = page.getByRole('region', { name: 'Ключи доступа' });
  const open = () => openSettings(page, 'Безопасность', 'Ключи доступа');
  await open();
  const create = keys.getByRole('button', { name: 'Создать ключ доступа' });
  const password = await service.passwordOf('anya');
  const add = async () => {
    await create.click();
    await page.getByLabel('Пароль от аккаунта').fill(password);
    await page.getByRole('button', { name: 'Далее' }).click();
  };
  await add();
  await expect(keys.getByText('Создан только что')).toBeVisible();
  // The authenticator still holds the first key, so the same steps must now end in a notice.
  await add();
  await expect(page.getByText('Этот ключ уже добавлен на устройстве')).toBeVisible();
  await keys.getByRole('button', { name: /^Переименовать/ }).click();
  // The name looks like markup on purpose: finding it again with its brackets proves that it is
  // shown as text.
  await page.getByLabel('Например, «Мой телефон»').fill('<i>Ноутбук</i>');
  await page.getByRole('button', { name: 'Готово', exact: true }).click();
  await expect(keys.getByText('<i>Ноутбук</i>')).toBeVisible();

  const leave = async () => {
    // The inner page is closed before the one it was opened from.
    for (const name of ['Ключи доступа', 'Безопасность'])
      await page.getByRole('region', { name }).getByRole('button', { name: 'Назад' }).click();
    await signOut(page);
  };
  const byKey = page.getByRole('button', { name: 'Войти с ключом доступа' });
  await leave();
  await byKey.click();
  await showChats(page, 'Соня Лисицына');

  await open();
  await expect(keys.getByText('вход только что')).toBeVisible();
  await keys.getByRole('button', { name: 'Назад' }).click();
  // Changing the password also removes passkeys: somebody who knew the old one may have added them.
  await page.getByRole('button', { name: 'Сменить пароль' }).last().click();
  await page.getByLabel('Текущий пароль').fill(password);
  await page.getByLabel('Новый пароль').fill('Осенний ветер 8');
  await page.keyboard.press('Enter');
  const review = page.getByRole('dialog', { name: 'Удалить ключи доступа?' });
  await expect(review.getByText(/«<i>Ноутбук<\/i>» \(создан/)).toBeVisible();
  await review.getByRole('button', { name: 'Удалить' }).click();
  await expect(page.getByText('Ключи доступа удалены')).toBeVisible();
  await page.getByRole('button', { name: 'Ключи доступа' }).last().click();
  await expect(keys.getByText('Ваши ключи')).toBeHidden();
  await leave();
  // The account has dropped the key but the authenticator is still attached, so the service has to
  // refuse the attempt and point to the password.
  await byKey.click();
  await expect(page.getByRole('alert')).toHaveText('Такого ключа доступа здесь нет. Войдите по паролю');
  await devtools.send('WebAuthn.removeVirtualAuthenticator', { authenticatorId });
});
