/*
 * Follows what two people see of each other's profile: contact names, blocking, and edits to one's
 * own name, login and photo. Both windows stay open, so each step on one side is checked against a
 * page the other already has. Locators go by the visible name, which means that a rename makes the
 * old locator stop matching.
 */
import { expect, openTalk, test, write } from './local';

/**
 * The path is relative to the directory the tests are started from.
 */
const PICTURE = 'service/messages/seed/lake.jpg';

test('a person is met in a group, looked at, named and blocked; who is blocked finds a closed door', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  const trip = await openTalk(anya, 'Поход на Ладогу');
  await trip.getByRole('button', { name: 'Илья Кравцов' }).last().click();
  const page = anya.getByRole('region', { name: 'Илья Кравцов' });
  await expect(page.getByText('@ilya')).toBeVisible();
  await expect(page.getByText('в сети')).toBeVisible();

  await page.getByRole('button', { name: 'Ещё' }).first().click();
  await anya.getByRole('button', { name: 'Добавить в контакты' }).click();
  await anya.getByLabel('Как подписать').fill('Илья с гитарой');
  await anya.getByRole('button', { name: 'Сохранить' }).click();
  // The page now bears the name she gave him, so from here on `named` replaces `page`.
  const named = anya.getByRole('region', { name: 'Илья с гитарой' });
  await expect(named.getByText('в контактах · Илья Кравцов')).toBeVisible();

  await named.getByRole('button', { name: 'Ещё' }).first().click();
  await anya.getByRole('button', { name: 'Заблокировать' }).click();
  // The menu entry and the confirming button are worded alike, so the second is sought inside the
  // dialog.
  await anya
    .getByRole('dialog', { name: /Заблокировать/ })
    .getByRole('button', { name: 'Заблокировать' })
    .click();
  await expect(named.getByRole('button', { name: 'Разблокировать' })).toBeVisible();

  await openTalk(ilya, 'Аня Ветрова');
  await expect(ilya.getByText('Сообщение не доставлено')).toBeVisible();
  // The heading of the chat is the way to the profile, and the block must hold there as well as
  // for messages.
  await ilya.getByRole('region', { name: 'Аня Ветрова' }).getByRole('heading').getByRole('button').click();
  await expect(ilya.getByText('Пользователь ограничил доступ к своему профилю')).toBeVisible();
  await ilya.getByRole('button', { name: 'Назад', exact: true }).last().click();

  // `named` still matches after the block, so her own name for him has survived it.
  await named.getByRole('button', { name: 'Разблокировать' }).click();
  await expect(named.getByRole('button', { name: 'Добавить' })).toBeVisible();
  // He writes from the chat he went back to, without opening it again.
  await write(ilya.getByRole('region', { name: 'Аня Ветрова' }), 'Мир?');
});

test('what one changes about oneself is seen by others, and a login that is taken is refused', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  await anya.getByRole('button', { name: 'Профиль' }).click();
  await anya.getByRole('button', { name: 'Изменить', exact: true }).click();
  const edit = anya.getByRole('dialog', { name: 'Профиль' });
  await edit.getByLabel('Имя').fill('Анна Ветрова');
  // This login belongs to the other account that is signed in, so saving has to fail.
  await edit.getByLabel('Логин').fill('ilya');
  await edit.getByRole('button', { name: 'Сохранить' }).click();
  await expect(anya.getByText('Это имя уже занято')).toBeVisible();
  // The refusal keeps the dialog and the new name, so just the login has to be typed again.
  await expect(edit.getByLabel('Имя')).toHaveValue('Анна Ветрова');
  await edit.getByLabel('Логин').fill('anna');

  // Waiting and clicking start together, so the file dialog cannot open unnoticed.
  const [chooser] = await Promise.all([anya.waitForEvent('filechooser'), edit.getByRole('button', { name: 'Изменить фото' }).click()]);
  await chooser.setFiles(PICTURE);
  await anya.getByRole('dialog', { name: 'Фото профиля' }).getByRole('button', { name: 'Готово' }).click();
  // "Готово" is also the label of a button in the photo dialog, so the notice is found by its
  // class.
  await expect(anya.locator('.toast', { hasText: 'Готово' })).toBeVisible();
  await edit.getByRole('button', { name: 'Сохранить' }).click();
  await expect(anya.getByRole('heading', { name: 'Анна Ветрова' })).toBeVisible();

  // He has not reloaded: finding the row by the new name proves that the rename arrived, and the
  // picture is checked next.
  const chat = ilya.getByRole('button', { name: 'Анна Ветрова' });
  await expect(chat.locator('.avatar img')).toBeVisible();
});
