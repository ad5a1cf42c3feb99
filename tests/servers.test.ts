/*
 * Drives servers, their channels and their rights through the interface, with two accounts signed
 * in at the same time. What one person does has to show on the other's page without a reload, so
 * steps on one page are followed by checks on the other. The steps of a test build on one another:
 * the channel, role and rules made by the owner decide what the newcomer meets later. Elements are
 * found by role and Russian name, so a changed label breaks the steps that use it.
 */
import type { Page } from '@playwright/test';
import { choose, expect, talk, test, write } from './local';

/**
 * The first account needs this width because its tests go on using the list of channels after a
 * conversation has opened. The second account signs in without it and has to go back to the list
 * from a conversation.
 */
const wide = { viewport: { width: 1280, height: 800 } };
/**
 * A locator is looked up anew at each use, so it may be made before the region exists and stays
 * valid when the page is redrawn. With `exact`, a region whose name merely contains the title does
 * not match.
 */
const server = (page: Page, title: string) => page.getByRole('region', { name: title, exact: true }).first();

test('a community is made from nothing; a newcomer sees what they may, and nothing once they are sent away', async ({ signIn }) => {
  const anya = await signIn('anya', wide);
  await anya.getByRole('button', { name: 'Создать', exact: true }).click();
  await anya.getByRole('button', { name: 'Новый сервер' }).click();
  const form = anya.getByRole('region', { name: 'Новый сервер' });
  await form.getByRole('radio', { name: 'Друзья' }).click();
  await form.getByLabel('Название сервера').fill('Маяк');
  await form.getByRole('switch', { name: 'Публичный сервер' }).click();
  await form.getByLabel('Ссылка @').fill('lighthouse');
  await form.getByRole('button', { name: 'Создать сервер' }).click();
  const hers = server(anya, 'Маяк');
  // A wide window opens a channel at once.
  await expect(talk(anya, 'общий')).toBeVisible();

  // Opens the server's menu from its heading and picks an entry in the dialog that bears the
  // server's name. A string matches any part of a button's name, while a pattern such as /^Роли/
  // ties the match to its beginning and lets more text follow.
  const menu = async (entry: string | RegExp) => {
    await hers.getByRole('heading').getByRole('button', { name: 'Маяк' }).click();
    await anya.getByRole('dialog', { name: 'Маяк' }).getByRole('button', { name: entry }).click();
  };
  await menu(/^Роли/);
  await anya.getByRole('button', { name: 'Создать роль' }).click();
  const role = anya.getByRole('dialog', { name: 'Новая роль' });
  await role.getByLabel('Название роли').fill('Смотритель');
  await role.getByRole('button', { name: 'Создать роль' }).click();
  await expect(anya.getByText('Роль создана')).toBeVisible();

  await hers.getByRole('button', { name: 'Создать канал' }).first().click();
  const channel = anya.getByRole('dialog', { name: 'Новый канал' });
  await channel.getByLabel('Название канала').fill('вахта');
  await channel.getByRole('button', { name: 'Создать канал' }).click();
  await expect(talk(anya, 'вахта')).toBeVisible();
  await hers.getByRole('button', { name: /^вахта/ }).click({ button: 'right' });
  await anya.getByRole('button', { name: 'Права канала' }).click();
  const rights = anya.getByRole('region', { name: 'Права: вахта' });
  // The group is found again at each click, so it first stands for the subject that is selected
  // when the page opens and then for the role picked below. The denial must come before the role
  // is picked, or it would fall on the role itself.
  const view = rights.getByRole('group', { name: 'Видеть канал' });
  await view.getByRole('button', { name: 'Запретить' }).click();
  await rights.getByRole('button', { name: 'Роль или участник' }).click();
  await anya.getByRole('dialog').getByRole('button', { name: 'Смотритель' }).click();
  await view.getByRole('button', { name: 'Разрешить' }).click();
  await rights.getByRole('button', { name: 'Сохранить' }).click();
  // Waiting for this mark makes sure that the rights are in force before the newcomer joins.
  await expect(hers.getByRole('img', { name: 'Скрытый канал' })).toBeVisible();

  await menu('Правила и приветствие');
  const rules = anya.getByRole('dialog', { name: 'Правила и приветствие' });
  // This has to be saved before the second account joins, since the steps below expect the rules
  // to stand in their way.
  await rules.getByRole('switch', { name: 'Новичок сначала принимает правила' }).click();
  await rules.getByRole('button', { name: 'Сохранить' }).click();
  await expect(hers.getByRole('button', { name: 'Правила' })).toBeVisible();

  const ilya = await signIn('ilya');
  await ilya.getByRole('searchbox').fill('@lighthouse');
  await ilya.getByRole('button', { name: 'Маяк' }).first().click();
  await ilya.getByRole('button', { name: 'Вступить' }).click();
  const his = server(ilya, 'Маяк');
  const enter = his.getByRole('button', { name: 'Принять и войти' });
  // This check waits until the rules are on the screen. The one after it would also pass on an
  // empty page, because an element that does not exist counts as hidden.
  await expect(enter).toBeDisabled();
  await expect(his.getByRole('button', { name: /^общий/ })).toBeHidden();
  await his.getByRole('checkbox', { name: 'Я прочитал' }).check();
  await enter.click();
  await expect(his.getByRole('button', { name: /^общий/ })).toBeVisible();
  // The first name is the channel closed to people without the role, and the other two are tools
  // for managing channels. The open channel is already visible here, so the list has been drawn
  // when their absence is checked.
  for (const name of ['вахта', 'Создать канал', 'Настройки канала']) await expect(his.getByRole('button', { name })).toBeHidden();
  // He has the channel open when he is blocked, so the end of the test can show that an open
  // conversation closes too.
  await his.getByRole('button', { name: /^общий/ }).click();
  await expect(talk(ilya, 'общий')).toBeVisible();

  await hers.getByRole('button', { name: 'О сервере' }).click();
  await anya.getByRole('tab', { name: 'Участники' }).click();
  await anya.getByRole('tabpanel').getByRole('button', { name: 'Илья Кравцов' }).click();
  await anya.getByRole('button', { name: 'Заблокировать' }).click();
  // The button that opens the dialog has the same name as the one that confirms, so the search is
  // limited to the dialog.
  await anya.getByRole('dialog', { name: 'Заблокировать?' }).getByRole('button', { name: 'Заблокировать' }).click();
  await expect(ilya.getByText('Чат недоступен')).toBeVisible();
  await expect(his).toBeHidden();
  await expect(talk(ilya, 'общий')).toBeHidden();
});

test('people meet in a voice channel, and a moderator moves one of them', async ({ signIn }) => {
  // Two calls at once are slow on a busy machine.
  test.slow();
  const title = 'Таверна «Северный ветер»';
  const [anya, ilya] = [await signIn('anya', wide), await signIn('ilya')];
  // Both people join the lobby, which gives the later counts their starting point of two.
  for (const page of [anya, ilya]) {
    await page.locator('#tab-chats').getByRole('button', { name: title }).click();
    await server(page, title)
      .getByRole('button', { name: /^Лобби/ })
      .click();
  }
  const [hers, his] = [server(anya, title), server(ilya, title)];
  // The move needs somebody who is already in the call, so his own page must show the lobby first.
  await expect(his.getByText('Лобби / Таверна')).toBeVisible();
  // His nickname on this server.
  await hers.getByRole('button', { name: 'Илья Рассказчик' }).click();
  await anya.getByRole('button', { name: 'Переместить в другой канал' }).click();
  await anya.getByRole('dialog', { name: 'Куда переместить' }).getByRole('button', { name: 'Стол у окна' }).click();
  await expect(ilya.getByText('Вас переместили в «Стол у окна»')).toBeVisible();
  await expect(his.getByText('Стол у окна / Таверна')).toBeVisible();
  // Of the two people in the lobby one was moved, so each channel now holds one: "1 из 6" at the
  // table and a name that ends in 1 for the lobby. Here `page` is a server's region and not a
  // whole page.
  for (const page of [hers, his]) {
    await expect(page.getByRole('button', { name: /Стол у окна.*1 из 6/ })).toBeVisible();
    await expect(page.getByRole('button', { name: /^Лобби.* 1$/ })).toBeVisible();
  }

  // In a conversation, the call shows as a bar that leads back to its page.
  await his.getByRole('button', { name: /^у-камина/ }).click();
  await expect(ilya.getByRole('button', { name: '🔊 Стол у окна' })).toBeVisible();
  await talk(ilya, 'у-камина').getByRole('button', { name: 'Ещё' }).click();
  await ilya.getByRole('button', { name: 'Все каналы сервера' }).click();
  // The bar goes away when the list is back, but the call goes on: the next step hangs up from the
  // server's region.
  await expect(ilya.getByRole('button', { name: '🔊 Стол у окна' })).toBeHidden();
  await his.getByRole('button', { name: 'Отключиться' }).click();
  await expect(his.getByText('Голос подключён')).toBeHidden();
  await expect(hers.getByRole('button', { name: /Стол у окна.*0 из 6/ })).toBeVisible();
});

test('what somebody has read in one channel is marked there, though much waits for them in others', async ({ signIn }) => {
  const title = 'Таверна «Северный ветер»';
  const [anya, ilya] = [await signIn('anya', wide), await signIn('ilya')];
  for (const page of [anya, ilya]) await page.locator('#tab-chats').getByRole('button', { name: title }).click();
  // Writes as the first account and returns a locator for the message. It searches inside the
  // conversation of that channel, so it finds the message while that channel is open and works
  // again after the channel is reopened.
  const say = async (channel: string, text: string) => {
    await server(anya, title)
      .getByRole('button', { name: new RegExp(`^${channel}`) })
      .click();
    await write(talk(anya, channel), text);
    return talk(anya, channel).locator('.msg').filter({ hasText: text });
  };
  const elsewhere = await say('поиск-игроков', 'Кто в поход?');
  await expect(elsewhere.getByRole('img', { name: 'Отправлено' })).toBeVisible();
  const here = await say('у-камина', 'Дров хватит до утра');
  await expect(here.getByRole('img', { name: 'Отправлено' })).toBeVisible();

  // He opens one of the two channels, and the message in the other one stays unread.
  await server(ilya, title)
    .getByRole('button', { name: /^у-камина/ })
    .click();
  await expect(here.getByRole('img', { name: 'Прочитано' })).toBeVisible();
  await choose(talk(anya, 'у-камина'), 'Дров хватит', 'Кто прочитал');
  await expect(anya.getByRole('dialog').getByText('Илья Кравцов')).toBeVisible();
  await anya.keyboard.press('Escape');
  // The mark of the other message can be seen only in its own channel, so that channel is opened
  // again before the check.
  await server(anya, title)
    .getByRole('button', { name: /^поиск-игроков/ })
    .click();
  await expect(elsewhere.getByRole('img', { name: 'Отправлено' })).toBeVisible();
});
