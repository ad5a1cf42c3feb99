import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, showChats, talk, test, write } from './local';

const WIDE = { viewport: { width: 1280, height: 800 } };

/** A chat in the list. Notices have buttons with the same name. */
const inList = (page: Page, title: string): Locator => page.locator('#tab-chats').getByRole('button', { name: title });

/** Makes an empty group and returns its link. */
async function makeGroup(page: Page, title: string, name?: string): Promise<string> {
  await page.getByRole('button', { name: 'Создать', exact: true }).click();
  await page.getByRole('button', { name: 'Новая группа' }).click();
  await page.getByRole('button', { name: 'Далее' }).click();
  await page.getByLabel('Название группы').fill(title);
  if (name) {
    await page.getByRole('radio', { name: 'Публичная' }).click();
    await page.getByLabel('Публичная ссылка @').fill(name);
  }
  await page.getByRole('button', { name: 'Создать группу' }).click();
  await talk(page, title).getByRole('heading').getByRole('button').click();
  const link = page.getByRole('button', { name: name ? /^Ссылка/ : /^Пригласительная ссылка/ });
  return (await link.locator('.about-link').textContent()) ?? '';
}

test('a link leads from the first tap to the first message, into an open and a hidden group', async ({ signIn, service }) => {
  // Making two groups takes a while.
  test.slow();
  const [anya, ilya] = [await signIn('anya', WIDE), await signIn('ilya')];
  const hidden = await makeGroup(anya, 'Клуб вязания');
  await makeGroup(anya, 'Открытый клуб', 'open_knitting');
  const hers = await openTalk(anya, 'Илья Кравцов');
  await write(hers, `Сюда: ${hidden}`);
  await write(hers, `Или сюда: ${new URL('/@open_knitting', service.url)}`);

  const his = await openTalk(ilya, 'Аня Ветрова');
  await his.getByRole('link', { name: hidden }).click();
  const invitation = ilya.getByRole('dialog', { name: 'Приглашение в группу' });
  await expect(invitation).toContainText('Частная группа · 1 участник');
  await expect(invitation).toContainText('Аня Ветрова уже здесь');
  await invitation.getByRole('button', { name: 'Вступить в группу' }).click();
  await write(talk(ilya, 'Клуб вязания'), 'Спицы с собой?');
  await expect(inList(anya, 'Клуб вязания')).toContainText('Спицы с собой?');

  await talk(ilya, 'Клуб вязания').getByRole('button', { name: 'Назад' }).click();
  await his.getByRole('link', { name: '@open_knitting' }).click();
  const open = talk(ilya, 'Открытый клуб');
  await open.getByRole('button', { name: 'Вступить в группу' }).click();
  await write(open, 'И сюда загляну');
  await expect(inList(anya, 'Открытый клуб')).toContainText('И сюда загляну');
});

test('who asks to be let in sees it happen, and writes; the group has become a server meanwhile', async ({ signIn, service }) => {
  const [anya, ilya] = [await signIn('anya', WIDE), await signIn('ilya')];
  await write(await openTalk(anya, 'Илья Кравцов'), `Приходи: ${new URL('/+dacha2026', service.url)}`);
  await (await openTalk(ilya, 'Аня Ветрова')).getByRole('link', { name: '+dacha2026' }).click();
  const invitation = ilya.getByRole('dialog', { name: 'Приглашение в группу' });
  await invitation.getByRole('button', { name: 'Отправить заявку' }).click();
  await expect(invitation.getByRole('button', { name: 'Заявка отправлена' })).toBeDisabled();
  await expect(anya.getByText('Илья Кравцов хочет вступить в «Дачный вопрос»')).toBeVisible();

  await inList(anya, 'Дачный вопрос').click();
  const forum = talk(anya, 'Дачный вопрос');
  await expect(talk(anya, 'Общее')).toBeVisible();
  await forum.getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Сделать сервером' }).click();
  await anya.getByRole('button', { name: 'Пригласить' }).first().click();
  await anya.getByRole('button', { name: 'Управление ссылками' }).click();
  const links = talk(anya, 'Тип и ссылки');
  await links.locator('.item', { hasText: 'Илья Кравцов' }).getByRole('button', { name: 'Принять' }).click();
  await expect(links.getByText('Илья Кравцов', { exact: true })).toBeHidden();

  await invitation.getByRole('button', { name: 'Открыть' }).click();
  await ilya.getByRole('button', { name: /Баня/ }).click();
  await write(talk(ilya, 'Баня'), 'Веник привезу');
  await showChats(anya);
  await expect(inList(anya, 'Дачный вопрос')).toContainText('Веник привезу');
});
