/*
 * Checks messages that people act on together: quizzes, checklists, bot buttons and comments under
 * a post. The pattern is the same throughout: one window changes the message, and the other has to
 * show the new state by itself. Locators tied to a chat look inside that conversation, while those
 * tied to a person's page also reach the dialogs and notices outside it.
 */
import { expect, openTalk, test, write } from './local';

test('two people answer a quiz and tick off a list together', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya', { viewport: { width: 1280, height: 800 } })]);
  const [hers, his] = [await openTalk(anya, 'Илья Кравцов'), await openTalk(ilya, 'Аня Ветрова')];

  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  await anya.getByRole('button', { name: 'Опрос', exact: true }).click();
  const quiz = anya.getByRole('dialog', { name: 'Новый опрос' });
  await quiz.getByLabel('Вопрос').fill('Сколько струн у гитары Ильи?');
  await quiz.getByLabel('Вариант 1').fill('Шесть');
  // Enter has to move the focus to a second option, because the next text goes to whatever holds
  // the focus.
  await quiz.getByLabel('Вариант 1').press('Enter');
  await anya.keyboard.type('Пять, одна порвалась');
  await quiz.getByRole('switch', { name: 'Викторина' }).click();
  // The switch renames the dialog, so `quiz` no longer matches it and a second locator is needed.
  const ready = anya.getByRole('dialog', { name: 'Новая викторина' });
  // Counting starts at 0, so this marks the second option, "Пять, одна порвалась", as the right
  // answer.
  await ready.getByRole('radio').nth(1).click();
  await ready.getByLabel('Пояснение').fill('Третья, вчера');
  await ready.getByRole('button', { name: 'Создать викторину' }).click();
  await expect(ready).toBeHidden();

  await expect(his.getByText('Анонимная викторина · 0 ответов')).toBeVisible();
  // The explanation would give the answer away, so it stays hidden until he has chosen.
  await expect(his.getByText('Третья, вчера')).toBeHidden();
  await his.getByRole('button', { name: 'Шесть' }).click();
  // His is the one vote so far, so the wrong option shows 100%.
  await expect(his.getByRole('button', { name: '❌ Шесть 100%' })).toBeVisible();
  await expect(his.getByText('💡 Третья, вчера')).toBeVisible();
  // She sees the count go from 0 to 1, but not who answered.
  await expect(hers.getByText('Анонимная викторина · 1 ответ')).toBeVisible();

  await his.getByRole('button', { name: 'Прикрепить файл' }).click();
  await ilya.getByRole('button', { name: 'Чек-лист' }).click();
  const list = ilya.getByRole('dialog', { name: 'Новый чек-лист' });
  await list.getByLabel('Пункт 1').fill('Струны');
  await list.getByLabel('Пункт 2').fill('Чай');
  await list.getByRole('button', { name: 'Отправить чек-лист' }).click();
  // Both tick items at the same moment, and both ticks stay.
  await Promise.all([his.getByRole('checkbox', { name: 'Струны' }).click(), hers.getByRole('checkbox', { name: 'Чай' }).click()]);
  // One tick came from each side. If either had overwritten the other, the count would stay at 1
  // of 2.
  for (const side of [hers, his]) await expect(side.getByText('2 из 2 выполнено')).toBeVisible();
  // He created the list, yet she can add to it.
  await hers.getByRole('button', { name: 'Добавить пункт' }).click();
  await anya.getByLabel('Что нужно сделать').fill('Печенье');
  await anya.getByRole('button', { name: 'Готово', exact: true }).click();
  await expect(his.getByRole('checkbox', { name: 'Печенье' })).toBeVisible();
});

test('bots answer to buttons and in the middle of other conversations', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const bot = await openTalk(anya, 'Книжный сверчок');
  await bot.getByRole('button', { name: 'Следующая' }).click();
  await expect(bot.getByText('Муми-тролль и комета')).toBeVisible();
  await bot.getByRole('button', { name: 'О чём она?' }).click();
  // The answer to this button opens as a dialog over the page, not as a message in the chat.
  await expect(anya.getByRole('dialog', { name: 'Книжный сверчок' })).toContainText('С чаем и под пледом');
  await anya.getByRole('button', { name: 'OK' }).click();
  await anya.getByRole('button', { name: 'Назад', exact: true }).click();

  const [hers, his] = [await openTalk(anya, 'Илья Кравцов'), await openTalk(ilya, 'Аня Ветрова')];
  // Keys are pressed one by one, as a person would, so that the suggestions can follow the typing.
  await hers.getByRole('textbox').pressSequentially('@cricket_bot алые');
  await hers.getByRole('button', { name: 'Алые паруса' }).click();
  await expect(his.getByText('через @cricket_bot')).toBeVisible();
  // The message came from her, but he may press its buttons too, and the change shows in her
  // window.
  await his.getByRole('button', { name: 'Следующая' }).click();
  await expect(hers.getByText('Трое в лодке, не считая собаки')).toBeVisible();
  // Picking a suggestion sends it and must leave no query behind in the field.
  await expect(hers.getByRole('textbox')).toHaveValue('');
});

test('readers talk under a post, and its author hears of it', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = [await openTalk(anya, 'Вечерний город'), await openTalk(ilya, 'Вечерний город')];
  await write(his, 'Сегодня гуляем по мостам');
  await expect(hers.getByText('Сегодня гуляем по мостам')).toBeVisible();
  // The newest post is the last one, and the comments are opened from there.
  await hers.getByRole('button', { name: 'Комментировать' }).last().click();
  const comments = anya.getByRole('dialog', { name: 'Комментарии' });
  await expect(comments).toContainText('Сегодня гуляем по мостам');
  await comments.getByRole('textbox').fill('Я на третьем');
  await comments.getByRole('button', { name: 'Отправить' }).click();
  await expect(comments.getByText('Я на третьем')).toBeVisible();
  // The notice is looked for in his whole window, since it need not be part of the conversation.
  await expect(ilya.getByText('прокомментировал(а): Я на третьем')).toBeVisible();
  await his.getByRole('button', { name: '1 комментарий' }).click();
  await ilya.getByRole('button', { name: 'удалить' }).click();
  // Her button loses its count once he, the author of the post, deletes her comment.
  await expect(hers.getByRole('button', { name: '1 комментарий' })).toBeHidden();
});
