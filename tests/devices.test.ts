/*
 * Signs one person in on a phone and on a desktop page, lets a second person write to them, and
 * checks that a change on one page shows on the other without a reload. The steps build on each
 * other in one chat: unread messages, a draft and an edited message. At the end a password reset
 * on a fourth page throws both devices out.
 */
import { choose, expect, openTalk, showChats, test, write } from './local';

test('two devices of one person keep in step, and a forgotten password signs both out', async ({ service, signIn, visit }) => {
  const [phone, desk, ilya] = await Promise.all([
    signIn('anya'),
    signIn('anya', { viewport: { width: 1280, height: 800 } }),
    signIn('ilya'),
  ]);
  const his = await openTalk(ilya, 'Аня Ветрова');
  const row = (page: typeof phone) => page.getByRole('button', { name: 'Илья Кравцов' }).first();

  // When a device deletes the open folder of another one, that shows all chats.
  await desk.getByRole('tab', { name: 'Работа' }).click();
  // Proves that the folder is open and leaves this chat out. Otherwise the check after the
  // deletion would hold even if nothing had happened.
  await expect(row(desk)).toBeHidden();
  await phone.getByRole('tab', { name: 'Работа' }).click({ button: 'right' });
  await phone.getByRole('button', { name: 'Удалить папку' }).click();
  await phone.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(row(desk)).toBeVisible();

  // Reading on one device marks the chat as read on the other.
  await write(his, 'Ты за рулём?');
  await write(his, 'Или поездом?');
  // The match is exact, because a time or a message with a 2 in it would pass as well.
  await expect(row(phone).getByText('2', { exact: true })).toBeVisible();
  await expect(row(desk).getByText('2', { exact: true })).toBeVisible();
  const onPhone = await openTalk(phone, 'Илья Кравцов');
  await expect(onPhone.getByText('Или поездом?')).toBeVisible();
  await expect(row(desk).getByText('2', { exact: true })).toBeHidden();

  // A draft stays when the other device sends and changes something.
  const onDesk = await openTalk(desk, 'Илья Кравцов');
  await onDesk.getByRole('textbox').fill('Поездом, потому что');
  await write(onPhone, 'Поездом в семь');
  await expect(onDesk.getByText('Поездом в семь')).toBeVisible();
  await choose(onPhone, 'Поездом в семь', 'Изменить');
  await write(onPhone, 'Поездом в восемь');
  await expect(onDesk.getByText('Поездом в восемь')).toBeVisible();
  // Leaving the chat makes its row show the draft, and coming back has to put it into the field
  // again.
  await openTalk(desk, 'Соня Лисицына');
  await expect(row(desk).getByText('Черновик: Поездом, потому что')).toBeVisible();
  await openTalk(desk, 'Илья Кравцов');
  await expect(onDesk.getByRole('textbox')).toHaveValue('Поездом, потому что');

  const other = await visit();
  await other.getByLabel('Логин').fill('anya');
  await other.getByRole('button', { name: 'Забыли пароль?' }).click();
  await other.getByLabel('Код').fill(await service.printed(/Code for anya@\S+: (\d{6})/));
  await other.getByLabel('Новый пароль').fill('Синий-чайник-7');
  await other.getByRole('button', { name: 'Подтвердить' }).click();
  await showChats(other, 'Илья Кравцов');
  for (const page of [phone, desk]) await expect(page.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
  // The draft and the sent messages share this word, so neither may be left in the storage after
  // signing out.
  expect(await desk.evaluate(() => JSON.stringify(localStorage))).not.toContain('Поездом');
});
