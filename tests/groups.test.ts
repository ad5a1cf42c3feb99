/*
 * Checks what the owner of a channel or server can change and how others see it, then how tags and
 * searches lead to old messages. In the first two tests two people are signed in at once, and an
 * action by one is confirmed on the page of the other. Their order matters: the channel is renamed
 * before its reader is blocked, and the server changes hands before the new owner acts.
 */
import type { Page } from '@playwright/test';
import { expect, openTalk, talk, test } from './local';

test('whoever runs a channel changes how it looks and who reads it', async ({ signIn }) => {
  const [ilya, anya] = [await signIn('ilya', { viewport: { width: 1280, height: 800 } }), await signIn('anya')];
  // Her conversation is open before anything changes, so the new name and the block have to reach
  // a page in use.
  const hers = await openTalk(anya, 'Вечерний город');
  const his = await openTalk(ilya, 'Вечерний город');
  await his.getByRole('heading').getByRole('button').click();
  const about = ilya.getByRole('region', { name: 'Вечерний город' }).last();
  await about.getByRole('button', { name: 'Настройки' }).last().click();
  const settings = ilya.getByRole('region', { name: 'Управление каналом' });
  await settings.getByRole('button', { name: 'Название, описание, фото' }).click();
  const edit = ilya.getByRole('dialog', { name: 'Редактирование' });
  await edit.getByLabel('Название').fill('Ночной город');
  await edit.getByRole('button', { name: 'Сохранить', exact: true }).click();
  await expect(settings.getByText('Ночной город')).toBeVisible();
  await settings.getByRole('button', { name: 'Назад' }).click();
  await expect(ilya.getByRole('heading', { name: 'Ночной город' }).last()).toBeVisible();
  // Finding her conversation under the new name shows that the change arrived without a reload.
  await expect(talk(anya, 'Ночной город')).toBeVisible();

  await ilya.getByRole('tab', { name: 'Подписчики' }).click();
  await ilya.getByRole('tabpanel', { name: 'Подписчики' }).getByRole('button', { name: 'Аня Ветрова' }).click();
  await ilya.getByRole('button', { name: 'Заблокировать' }).click();
  await ilya.getByRole('dialog', { name: 'Заблокировать?' }).getByRole('button', { name: 'Заблокировать' }).click();
  await expect(anya.getByText('Чат недоступен')).toBeVisible();
  await expect(hers).toBeHidden();
  await expect(anya.getByRole('button', { name: 'Ночной город' })).toBeHidden();
});

test('a server gets another owner, who decides then about the former one', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  // Opens the server's settings on either page. Anya uses it before the transfer and Ilya after
  // it, by the same path.
  const manage = async (page: Page) => {
    await page.locator('#tab-chats').getByRole('button', { name: 'Таверна «Северный ветер»' }).click();
    await page.locator('.srv').getByRole('button', { name: 'Настройки', exact: true }).click();
    return page.getByRole('region', { name: 'Настройки сервера' });
  };
  const hers = await manage(anya);
  await hers.getByRole('button', { name: 'Передать или продать' }).click();
  await anya.getByRole('button', { name: 'Передать бесплатно' }).click();
  await anya.getByRole('dialog', { name: 'Новый владелец' }).getByRole('button', { name: 'Илья Кравцов' }).click();
  // The title is matched by its beginning, so the rest of the server's name can be left out.
  const question = anya.getByRole('dialog', { name: 'Передать «Таверна' });
  // Part of the name isn't enough: "Таверна" must be refused, and only the full name with its
  // quotation marks goes through.
  await question.getByRole('textbox').fill('Таверна');
  await question.getByRole('button', { name: 'Передать', exact: true }).click();
  // Waiting for the alert makes sure that the first answer was judged before the text is replaced.
  await expect(question.getByRole('alert')).toHaveText('Название не совпадает');
  await question.getByRole('textbox').fill('Таверна «Северный ветер»');
  await question.getByRole('button', { name: 'Передать', exact: true }).click();
  await expect(hers).toBeHidden();

  const his = await manage(ilya);
  // The button to delete the server is taken as the sign that ownership has arrived.
  await expect(his.getByRole('button', { name: 'Удалить сервер' })).toBeVisible();
  await his.getByRole('button', { name: 'Администраторы' }).click();
  const admins = ilya.getByRole('region', { name: 'Администраторы' });
  // The former owner stays on as an administrator after the transfer, and the new one can end
  // that.
  await admins.getByRole('button', { name: 'Снять права' }).click();
  await ilya.getByRole('dialog').getByRole('button', { name: 'Снять', exact: true }).click();
  // The pattern needs only the beginning of the button's name, so any words after hers don't
  // matter.
  await expect(admins.getByRole('button', { name: /^Аня Ветрова/ })).toBeHidden();
});

test('a tag leads to everything that carries it, and a search to what was said long ago', async ({ signIn }) => {
  const anya = await signIn('anya');
  const city = await openTalk(anya, 'Вечерний город');
  await city.getByRole('link', { name: '#город' }).last().click();
  const tag = anya.getByRole('region', { name: '#город' });
  // The text must match exactly, so one result more or fewer fails. It is read before a tab
  // narrows the list.
  await expect(tag.getByRole('status')).toHaveText('5 результатов');
  await tag.getByRole('tab', { name: 'Каналы' }).click();
  await tag.getByRole('button', { name: /фонарщики/i }).click();
  // The conversation was opened earlier and may be in the page twice, so the last one is taken.
  // Being in the viewport is more than being visible: the page must have scrolled to the message.
  await expect(talk(anya, 'Вечерний город').last().getByText('Как фонарщики считали шаги')).toBeInViewport();

  await talk(anya, 'Вечерний город').last().getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Поиск по чату' }).click();
  // Typed in lower case, while the result is expected with a capital letter, so this search must
  // ignore case as well.
  await anya.getByPlaceholder('Поиск сообщений').fill('бариста');
  await anya
    .getByRole('search')
    .getByRole('button', { name: /Бариста/ })
    .click();
  await expect(talk(anya, 'Вечерний город').last().getByText('Бариста Миша')).toBeInViewport();
});
