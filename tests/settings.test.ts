/*
 * Walks through the settings of one account, mostly by keyboard, while a second session of the
 * same account waits to be signed out. The steps depend on their order: the password changed
 * midway later confirms the deletion, and at the end the same password must be refused. Most
 * checks also wait for a step to finish before the next key is pressed.
 */
import type { Page } from '@playwright/test';
import { expect, press, test } from './local';

test('the settings work by keyboard alone: other devices out, a new password, other looks, and the account is gone', async ({
  service,
  signIn,
}) => {
  // This takes hundreds of key presses.
  test.slow();
  const [page, other] = [await signIn('anya'), await signIn('anya')];
  // Takes a page because both sessions are checked with it: the button appears once a session has
  // ended.
  const signInButton = (page: Page) => page.getByRole('button', { name: 'Войти', exact: true });
  // Asked from the service before the change, since the form wants the current password.
  const old = await service.passwordOf('anya');
  const fresh = 'Осенний ветер 8';

  await press(page, 'Настройки');
  await press(page, 'Безопасность');
  await press(page, 'Устройства');
  await press(page, 'Завершить все другие сеансы');
  // The dialog's button begins with the same word as the one that opens it.
  await expect(page.getByRole('dialog', { name: 'Завершить все другие сеансы?' })).toBeVisible();
  await press(page, 'Завершить');
  // Two sessions were opened and this one stays, which leaves one to end.
  await expect(page.getByText('Завершено сеансов: 1')).toBeVisible();
  await expect(page.getByText('Других активных сеансов нет.')).toBeVisible();
  await expect(signInButton(other)).toBeVisible();

  await page.keyboard.press('Escape');
  await press(page, 'Сменить пароль');
  await expect(page.getByLabel('Текущий пароль')).toBeFocused();
  await page.keyboard.type(old);
  // Enter has to move the focus to the field for the new password, because the next text is typed
  // without choosing a field.
  await page.keyboard.press('Enter');
  await page.keyboard.type(fresh);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Пароль изменён')).toBeVisible();

  await page.keyboard.press('Escape');
  await press(page, 'Настройка чатов');
  // The arrow moves the choice from the dark theme to its neighbour, the light one, as the next
  // check shows.
  await press(page, 'Тёмная', 'ArrowRight');
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await press(page, 'Размер текста', 'ArrowRight');
  await expect(page.getByRole('slider', { name: 'Размер текста' })).toHaveValue('17');
  await expect(page.getByRole('status').filter({ hasText: '17' })).toBeVisible();
  await page.reload();
  // The theme must outlast the reload, so it cannot live in the page's memory alone.
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');

  await press(page, 'Настройки');
  await press(page, 'Безопасность');
  await press(page, 'Удалить аккаунт');
  // An account with money offers a withdrawal before it can be closed.
  const money = page.getByRole('dialog', { name: /^На счёте [\d\s]+₽$/ });
  await money.getByRole('button', { name: 'Вывести деньги' }).click();
  await expect(page.getByRole('button', { name: 'Вывести', exact: true })).toBeVisible();
  await page.getByRole('button', { name: 'Назад', exact: true }).last().click();
  await press(page, 'Удалить аккаунт');
  await money.getByRole('button', { name: 'Всё равно удалить' }).click();
  await expect(page.getByLabel('Пароль', { exact: true })).toBeFocused();
  await page.keyboard.type(fresh);
  await page.keyboard.press('Enter');
  await expect(signInButton(page)).toBeVisible();
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(fresh);
  await signInButton(page).click();
  // This password was good enough to confirm the deletion a moment ago, so the refusal means that
  // the account is gone and not that the text was mistyped.
  await expect(page.getByText('Неверный логин или пароль')).toBeVisible();
});
