import { choose, expect, openTalk, test } from './local';

test('a text is put off, seen among those that wait and sent early; a reminder comes although the service was away', async ({
  service,
  signIn,
}) => {
  const page = await signIn('anya');
  const chat = await openTalk(page, 'Марина Соколова');
  await chat.getByRole('textbox').fill('Пирог остыл');
  await chat.getByRole('button', { name: 'Отправить' }).click({ button: 'right' });
  await page.getByRole('button', { name: 'Завтра в 9:00' }).click();
  await expect(page.getByText(/Сообщение запланировано на .+09:00/)).toBeVisible();
  await chat.getByRole('button', { name: 'Ещё' }).click();
  await page.getByRole('button', { name: 'Отложенные сообщения' }).click();
  const waiting = page.getByRole('dialog', { name: 'Отложенные' });
  await expect(waiting.getByText('Бабушке привет')).toBeVisible();
  // The order of the two depends on the time of day.
  const pie = waiting.locator('.item', { hasText: 'Пирог остыл' });
  await pie.getByRole('button', { name: 'Отправить сейчас' }).click();
  await expect(waiting.getByText('Пирог остыл')).toBeHidden();
  await waiting.getByRole('button', { name: 'Закрыть' }).click();
  await expect(chat.getByText('Пирог остыл')).toBeVisible();

  // The reminder is due while the service is down.
  await page.route('**/api/reminders', async (route) => {
    const body = route.request().postDataJSON();
    await route.continue({ postData: JSON.stringify({ ...body, at: Date.now() + 1500 }) });
  });
  await choose(chat, 'Вагон второй', 'Напомнить');
  await page.getByRole('button', { name: 'Через 20 минут' }).click();
  await expect(page.getByText(/Напомню сегодня|Напомню завтра/)).toBeVisible();
  await service.stop();
  await service.start();
  await chat.getByRole('button', { name: 'Назад', exact: true }).click();
  await expect(page.getByRole('button', { name: /Напоминания/ }).first()).toContainText('Вы просили напомнить');
  const reminders = await openTalk(page, 'Напоминания');
  await reminders.getByRole('button', { name: 'Показать сообщение' }).last().click();
  await expect(chat.getByText('Вагон второй')).toBeInViewport();
});
