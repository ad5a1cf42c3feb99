/*
 * Signs the same person in on a small and a wide page and checks that what one does to the topics
 * of a group shows on the other. The small page connects through line, so some changes are made
 * while it is offline and must reach it afterwards. The steps form one chain: the topic created
 * first is muted, closed and deleted later, and finally topics are switched off.
 */
import { expect, openTalk, talk, test, write } from './local';

test('two devices share the topics of a group, until it has a single conversation again', async ({ signIn, line }) => {
  const [phone, wide] = [await signIn('anya', { url: line.url }), await signIn('anya', { viewport: { width: 1280, height: 800 } })];
  const [small, large] = [await openTalk(phone, 'Дачный вопрос'), await openTalk(wide, 'Дачный вопрос')];
  // A wide window opens a topic at once, a phone shows the list.
  await expect(talk(wide, 'Общее')).toBeVisible();
  await small.getByRole('button', { name: 'Новая тема' }).click();
  await phone.getByLabel('Название темы').fill('Огурцы');
  await phone.getByRole('button', { name: 'Создать тему' }).click();
  await write(talk(phone, 'Огурцы'), 'Посадили');
  const cucumbers = large.getByRole('button', { name: 'Огурцы' });
  await expect(cucumbers).toContainText('Вы: Посадили');

  // The phone returns to the list before the cut, because the list is where the missed changes are
  // looked for.
  await talk(phone, 'Огурцы').getByRole('button', { name: 'Назад' }).click();
  await line.cut();
  await cucumbers.click({ button: 'right' });
  await wide.getByRole('button', { name: 'Отключить звук темы' }).click();
  await expect(cucumbers).toContainText('без звука');
  await cucumbers.click({ button: 'right' });
  await wide.getByRole('button', { name: 'Закрыть тему' }).last().click();
  // The wide page keeps the topic open, so the deletion on the phone has to close a conversation
  // in use and not just remove a row.
  await cucumbers.click();
  await expect(talk(wide, 'Огурцы')).toBeVisible();
  // Changes that were missed offline appear with the connection.
  await line.open();
  await expect(small.getByRole('button', { name: 'Огурцы' })).toContainText('тема закрыта, без звука');

  await small.getByRole('button', { name: 'Огурцы' }).click({ button: 'right' });
  await phone.getByRole('button', { name: 'Удалить тему' }).click();
  await phone.getByRole('dialog', { name: 'Удалить тему «Огурцы»?' }).getByRole('button', { name: 'Удалить' }).click();
  await expect(wide.getByText('Тема удалена')).toBeVisible();
  await expect(talk(wide, 'Огурцы')).toBeHidden();
  await expect(cucumbers).toBeHidden();

  await large.getByRole('button', { name: 'Баня' }).click();
  await large.getByRole('button', { name: 'Ещё' }).click();
  await wide.getByRole('button', { name: 'Выключить темы' }).click();
  await wide.getByRole('dialog', { name: 'Выключить темы?' }).getByRole('button', { name: 'Выключить' }).click();
  // The pages start from different places, the phone from the list and the wide one from an open
  // topic. Both must end with exactly one conversation under the group's name.
  for (const page of [phone, wide]) {
    await expect(talk(page, 'Дачный вопрос').getByRole('textbox')).toBeVisible();
    await expect(talk(page, 'Дачный вопрос')).toHaveCount(1);
    await expect(talk(page, 'Дачный вопрос').getByText('Веников уже четыре. Вези пирог')).toBeVisible();
  }
});
