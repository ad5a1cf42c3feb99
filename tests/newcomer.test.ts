/*
 * A new user registers in one browser page while Ilya, already signed in, waits in another. Each
 * refused form step is tried before the accepted one: a common password, a wrong code, a missing
 * choice. Then the two write, reply, react, edit, forward and delete, and most results are checked
 * on the other person's page. The steps build on each other, since messages are found by the text
 * that the previous step left.
 */
import { choose, earnNothing, expect, openTalk, talk, test, write } from './local';

test('a newcomer signs up, finds a person and talks with them', async ({ service, signIn, visit }) => {
  const ilya = await signIn('ilya');
  const page = await visit();

  await page.getByRole('button', { name: 'Зарегистрироваться' }).click();
  await page.getByLabel('Логин').fill('vera');
  await page.getByLabel('Пароль').fill('vantiro123');
  await page.getByLabel('Электронная почта').fill('vera@mail.example');
  await page.getByRole('button', { name: 'Создать аккаунт' }).click();
  await expect(page.getByRole('alert')).toHaveText('Слишком популярный пароль');
  await page.getByLabel('Пароль').fill('Синий-чайник-7');
  await page.getByRole('button', { name: 'Создать аккаунт' }).click();

  // The service prints the code, and the six captured digits are what the form expects.
  const code = await service.printed(/Code for vera@mail\.example: (\d{6})/);
  const field = page.getByLabel('Код');
  // The wrong code is picked by comparison, so it differs from the real one even if that happens
  // to be 111111.
  await field.fill(code === '111111' ? '222222' : '111111');
  await expect(page.getByRole('alert')).toHaveText('Неверный код');
  await field.fill(code);

  // The tags are part of the name. Ilya's list must show them as plain characters, and his chat is
  // opened by that literal text.
  await page.getByLabel('Имя').fill('<b>Вера</b>');
  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByRole('alert')).toHaveText('Выберите пол');
  await page.getByRole('radio', { name: 'Женский' }).click();
  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await earnNothing(page);

  await page.getByRole('button', { name: 'Чаты' }).click();
  await page.getByRole('searchbox').fill('кравц');
  await page.getByRole('button', { name: 'Илья Кравцов @ilya' }).click();
  const vera = talk(page, 'Илья Кравцов');
  // The asterisks are markup: the check below looks for the sentence without them.
  await write(vera, 'Привет! Это я, **Вера**');
  await expect(vera.getByText('Привет! Это я, Вера')).toBeVisible();

  const his = await openTalk(ilya, '<b>Вера</b>');
  await expect(his.getByText('Привет! Это я, Вера')).toBeVisible();
  await write(his, 'Нашлась!');
  await expect(vera.getByText('Нашлась!')).toBeVisible();

  await choose(vera, 'Нашлась!', 'Ответить');
  await write(vera, 'Конечно <i>нашлась</i>');
  await expect(his.getByText('Конечно <i>нашлась</i>')).toBeVisible();
  // The quoted message above a reply is a button with the original text.
  await expect(his.getByRole('button', { name: 'Нашлась!' })).toBeVisible();

  await choose(his, 'Конечно <i>нашлась</i>', '🔥');
  await expect(vera.getByRole('button', { name: '🔥 1' })).toBeVisible();

  await choose(vera, 'Конечно <i>нашлась</i>', 'Изменить');
  await write(vera, 'А как же');
  await expect(his.getByText('А как же')).toBeVisible();
  // Editing replaces the text but must keep the reaction given before.
  await expect(his.getByRole('button', { name: '🔥 1' })).toBeVisible();

  await choose(vera, 'Нашлась!', 'Переслать');
  await page.getByRole('dialog', { name: 'Переслать в…' }).getByRole('button', { name: 'Избранное' }).click();
  await expect(page.getByText('Отправлено')).toBeVisible();

  await choose(vera, 'А как же', 'Удалить');
  await page.getByRole('button', { name: 'Удалить у обоих' }).click();
  await expect(vera.getByText('А как же')).toBeHidden();
  await expect(his.getByText('А как же')).toBeHidden();

  await vera.getByRole('button', { name: 'Назад', exact: true }).click();
  // The box was filled with "кравц" earlier, so it is emptied before another chat is looked for.
  await page.getByRole('searchbox').clear();
  const saved = await openTalk(page, 'Избранное');
  await expect(saved.getByText('Нашлась!')).toBeVisible();
  // A forwarded message still names the person who wrote it.
  await expect(saved.getByText('Илья Кравцов')).toBeVisible();
});
