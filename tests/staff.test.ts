/*
 * Follows the work of the staff on one side and its effects on people's open pages on the other:
 * reports, support, payouts, blocking, prices, news and roles. In the first test, one account
 * breaks the rules and is later blocked, the second reports it and acts as administrator, and the
 * third handles reports and support. The steps share this state, so a card left undecided or a
 * dialog left open would upset the later ones.
 */
import { awake, choose, expect, openSettings, openTalk, press, showChats, test, write } from './local';

test('the staff works by keyboard alone, and people see what comes of it', async ({ signIn, service }) => {
  // This takes hundreds of key presses.
  test.slow();
  const [anya, ilya, sonya] = await Promise.all([signIn('anya'), signIn('ilya'), signIn('sonya')]);
  const words = 'Кто берёт палатку';
  // The two ends of one conversation: the message written in `hers` is reported from `his`.
  const his = await openTalk(ilya, 'Аня Ветрова');
  const hers = await openTalk(anya, 'Илья Кравцов');
  await write(hers, words);
  await choose(his, words, 'Пожаловаться');
  await ilya.getByRole('button', { name: 'Спам' }).click();
  await ilya.getByRole('button', { name: 'Отправить', exact: true }).last().click();

  await press(sonya, 'Настройки');
  await press(sonya, 'Панель администратора');
  const cards = sonya.locator('.adm-req');
  // One more report is about a colleague's group, so only administrators can decide it.
  await expect(cards).toHaveCount(3);
  // Three cards go down to 2, 1 and 0. Waiting for each number keeps the next key press from
  // reaching a card that has already been decided.
  for (let left = 2; left >= 0; left--) {
    await press(sonya, 'Применить');
    await expect(cards).toHaveCount(left);
  }
  await expect(sonya.getByText('Жалоб нет')).toBeVisible();
  // The decision removes the message from its author's page too, and the warning comes up there by
  // itself.
  await expect(hers.getByText(words)).toHaveCount(0);
  await expect(anya.getByRole('dialog')).toContainText('Модераторы вынесли вам предупреждение');
  // The warning is closed first, because an open dialog would stand in the way of the next clicks.
  await anya.getByRole('button', { name: 'Понятно' }).click();

  await anya.getByRole('button', { name: 'Назад' }).last().click();
  const support = await openTalk(anya, 'Vantiro · Поддержка');
  await write(support, 'За что?');
  await press(sonya, 'Поддержка');
  await press(sonya, 'Аня Ветрова');
  await sonya.getByLabel('Ответ пользователю').focus();
  await sonya.keyboard.type('Простите, это была палатка');
  // One press of Tab has to lead from the answer to its button, otherwise Enter would not send it.
  await sonya.keyboard.press('Tab');
  await expect(sonya.getByRole('button', { name: 'Отправить' })).toBeFocused();
  await sonya.keyboard.press('Enter');
  await expect(support.getByText('это была палатка')).toBeVisible();

  await support.getByRole('button', { name: 'Назад' }).click();
  await openSettings(anya, 'Кошелёк', 'Вывести');
  const sheet = anya.getByRole('dialog', { name: 'Вывод средств' });
  await sheet.getByLabel('Сумма').fill('300');
  await sheet.getByRole('radio', { name: 'Vantiro Online' }).click();
  // `nth` counts from zero, so this is the second text box of the sheet.
  await sheet.getByRole('textbox').nth(1).fill('vetrova');
  await sheet.getByRole('button', { name: 'Создать заявку' }).click();
  await anya.getByRole('button', { name: 'Хорошо' }).click();

  // Leaves the conversation, so that the settings can be reached by keyboard.
  await ilya.keyboard.press('Escape');
  await press(ilya, 'Настройки');
  await press(ilya, 'Панель администратора');
  await press(ilya, 'Выводы');
  const payouts = ilya.locator('.adm-req');
  // The request made above is among these four, which is why its author is told of the payout
  // after the loop.
  await expect(payouts).toHaveCount(4);
  for (let left = 3; left >= 0; left--) {
    await press(ilya, 'Выплачено');
    // The dialog's button has the focus, so Enter confirms.
    await expect(ilya.getByRole('dialog').getByRole('button', { name: 'Выплачено' })).toBeFocused();
    await awake(ilya);
    await ilya.keyboard.press('Enter');
    await expect(payouts).toHaveCount(left);
  }
  await expect(anya.getByText('Вывод выполнен')).toBeVisible();

  await press(ilya, 'Пользователи');
  await ilya.getByPlaceholder('Имя, @логин или ID').focus();
  await ilya.keyboard.type('@anya');
  // Waits until the list has been narrowed down, so that the next key press meets the rows that
  // stay.
  await expect(ilya.getByText('@lena')).toHaveCount(0);
  await press(ilya, 'Аня Ветрова');
  // The badge is given before the block and looked for at the very end, so it must survive the
  // block and a new sign-in.
  await press(ilya, 'Выдать галочку');
  await press(ilya, 'Заблокировать');
  // The text goes straight into the field for the reason, which must have the focus. The same word
  // is expected on both pages below.
  await ilya.keyboard.type('Проверка');
  await ilya.keyboard.press('Enter');
  await expect(ilya.getByText('Заблокирован: Проверка')).toBeVisible();

  const farewell = anya.getByRole('dialog', { name: 'Вы вышли из аккаунта @anya' });
  await expect(farewell).toContainText('Аккаунт заблокирован: Проверка');
  await farewell.getByRole('button', { name: 'Понятно' }).click();
  await expect(farewell).toHaveCount(0);
  const password = await service.passwordOf('anya');
  // Used twice with the same password: refused during the block and accepted after it. This shows
  // that the block alone made the difference.
  const enter = async () => {
    await anya.getByLabel('Логин').fill('anya');
    await anya.getByLabel('Пароль').fill(password);
    await anya.getByRole('button', { name: 'Войти', exact: true }).click();
  };
  await enter();
  await expect(anya.getByText('Аккаунт заблокирован: Проверка')).toBeVisible();
  await press(ilya, 'Разблокировать');
  // The second sign-in must not start before the block is really lifted.
  await expect(ilya.getByText('Заблокирован: Проверка')).toHaveCount(0);
  await enter();
  await openSettings(anya);
  await expect(anya.locator('#tab-settings .vbadge')).toBeVisible();
});

test('prices, news and roles that an administrator gives reach people at once', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  // Moves between the sections of the administrator's page, while the other page stays with the
  // person who sees the effects.
  const tab = (name: string) => ilya.getByRole('navigation', { name: 'Разделы' }).getByRole('button', { name }).click();
  await openSettings(ilya, 'Панель администратора');

  await tab('Цены');
  const month = ilya.getByRole('region', { name: '1 месяц' });
  await month.getByLabel('Цена, ₽', { exact: true }).fill('249,50');
  // A word in place of a sum must stop the saving and name the field. Once it is corrected, the
  // same button saves, and 249,50 is shown to people as 249,5 ₽.
  await month.getByLabel('Старая цена').fill('дорого');
  await ilya.getByRole('button', { name: 'Сохранить цены' }).click();
  await expect(ilya.getByText('Старая цена: нужна сумма')).toBeVisible();
  await month.getByLabel('Старая цена').fill('399');
  await ilya.getByRole('button', { name: 'Сохранить цены' }).click();
  await expect(ilya.getByText('Цены сохранены')).toBeVisible();
  await openSettings(anya, 'Vantiro Premium');
  await expect(anya.getByRole('radio', { name: '1 месяц' })).toContainText('249,5 ₽');

  await tab('Рассылка');
  await ilya.getByLabel('Текст рассылки').fill('Завтра ночью обновим сервис');
  const picked = ilya.waitForEvent('filechooser');
  await ilya.getByRole('button', { name: 'Добавить картинку' }).click();
  // The picture is a screenshot passed from memory, so the test needs no file on disk.
  await (await picked).setFiles({ name: 'news.png', mimeType: 'image/png', buffer: await anya.screenshot() });
  // Sending waits until the picture is uploaded.
  await ilya.getByRole('button', { name: 'Отправить всем' }).click();
  await ilya.getByRole('dialog').getByRole('button', { name: 'Отправить' }).click();
  // The number of people is left open, and the word is cut before its ending, which changes with
  // that number.
  await expect(ilya.getByText(/Отправлено · \d+ получател/)).toBeVisible();
  await anya.getByRole('button', { name: 'Назад' }).last().click();
  await showChats(anya);
  const news = await openTalk(anya, 'Vantiro');
  await expect(news.getByText('Завтра ночью обновим сервис')).toBeVisible();
  await expect(news.getByRole('button', { name: 'Фото' })).toBeVisible();
  await news.getByRole('button', { name: 'Назад' }).click();

  await tab('Команда');
  await ilya.getByLabel('Логин пользователя').fill('@anya');
  await ilya.getByLabel('Роль').selectOption('Модератор');
  await ilya.getByRole('button', { name: 'Назначить' }).click();
  // The role was given while she was signed in, and the panel has to be there without a new
  // sign-in.
  await openSettings(anya, 'Панель администратора');
  await expect(anya.getByRole('heading', { name: 'Жалобы' })).toBeVisible();
  await ilya.getByRole('button', { name: /Аня Ветрова/ }).click();
  await ilya.getByRole('button', { name: 'Убрать из команды' }).click();
  // The panel is open on her page when the role is taken away, and it must disappear from there as
  // well.
  await expect(anya.getByRole('heading', { name: 'Жалобы' })).toHaveCount(0);
});
