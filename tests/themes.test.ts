/*
 * Passes a theme from its maker to another person: it is built on a ready one, published, sent as
 * a link in a chat, previewed and applied. The receiving page is then reloaded to see that the
 * choice lasts, and the catalogue has to show it as the current one.
 */
import { expect, openSettings, openTalk, showChats, test } from './local';

test('a theme made by one person reaches another through a chat, and is there again after a restart', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  await openSettings(anya, 'Настройка чатов', 'Темы оформления');
  await anya.getByRole('button', { name: 'Лес', exact: true }).click();
  await anya.getByRole('button', { name: 'Взять за основу и изменить' }).click();
  await anya.getByLabel('Название темы').fill('Мох');
  await anya.getByLabel('Акцент (кнопки, ссылки)').fill('#ffcc00');
  // The link alone would do for the chat; publishing is what the catalogue check near the end
  // needs.
  await anya.getByRole('switch', { name: 'Опубликовать в каталоге' }).click();
  await anya.getByRole('button', { name: 'Сохранить тему' }).click();
  await anya.getByRole('button', { name: 'Поделиться темой' }).click();
  await anya.getByRole('button', { name: 'Отправить в чат' }).click();
  await anya.getByRole('dialog', { name: 'Переслать в…' }).getByRole('button', { name: 'Илья Кравцов' }).click();

  // Reads the background variable from the root element's computed style, so it shows what is in
  // force on the page and not just what a settings button claims. The accent typed above is a
  // different value.
  const ground = () => ilya.evaluate(() => getComputedStyle(document.documentElement).getPropertyValue('--bg'));
  const talk = await openTalk(ilya, 'Аня Ветрова');
  await talk.getByRole('link', { name: /\/theme\// }).click();
  const preview = ilya.getByRole('dialog', { name: 'Мох' });
  await expect(preview.getByText('Аня Ветрова')).toBeVisible();
  await preview.getByRole('button', { name: 'Применить тему' }).click();
  await expect.poll(ground).toBe('#07110b');
  await ilya.reload();
  await showChats(ilya);
  // Read once and not polled, unlike before the reload: by the time the chats are shown, the theme
  // must already be in place.
  expect(await ground()).toBe('#07110b');

  await openSettings(ilya, 'Настройка чатов', 'Темы оформления');
  await ilya.getByRole('radio', { name: 'Новые' }).click();
  // The entry carries the theme's name and its maker's, and aria-current marks it as the one in
  // use.
  await expect(ilya.getByRole('button', { name: /^Мох.*Аня Ветрова · 1/ })).toHaveAttribute('aria-current', 'true');
  await ilya.getByRole('button', { name: 'Стандартная' }).click();
  await expect(ilya.getByText('Стандартная тема').first()).toBeVisible();
});
