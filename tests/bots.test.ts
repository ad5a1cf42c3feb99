/*
 * Creates a bot through the settings, adds it to a group as an administrator, and then plays the
 * bot itself over HTTP while the page shows the group. The token read from the screen joins both
 * sides: `call` puts it in the address of its requests, and `heard` uses `call` to wait for what
 * happened in the group. The effects of the bot's actions are then checked in the page.
 */
import { expect, openSettings, openTalk, showChats, talk, test, write } from './local';

interface Update {
  update_id: number;
  message?: { message_id: number; text?: string; chat: { id: number } };
  callback_query?: { id: string };
}

test('somebody makes a bot, which keeps order in their group', async ({ signIn, service }) => {
  const page = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  await openSettings(page, 'Мои боты', 'Создать бота');
  const form = page.getByRole('dialog', { name: 'Новый бот' });
  await form.getByLabel('Имя бота').fill('Night guard');
  await expect(form.getByText('Логин свободен')).toBeVisible();
  await form.getByRole('button', { name: 'Создать бота' }).click();
  const own = page.getByRole('region', { name: 'Бот', exact: true });
  await own.getByRole('button', { name: 'Показать' }).click();
  // Read after the button has been pressed to show it. The pattern expects digits, a colon and at
  // least 20 letters, digits, underscores or hyphens.
  const token = await own.getByText(/^\d+:[\w-]{20,}$/).innerText();
  const call = async <T>(method: string, params: object): Promise<T> => {
    const body = JSON.stringify(params);
    const answer = await fetch(`http://${service.host}/bot${token}/${method}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body,
    });
    return (await answer.json()).result;
  };

  /** Finds something among the bot's updates, and waits for it if necessary. */
  const heard = async <T>(pick: (update: Update) => T | undefined | false): Promise<T> => {
    for (let offset = 0; ; ) {
      const news = await call<Update[]>('getUpdates', { offset, timeout: 20 });
      const found = news.map(pick).find(Boolean);
      if (found) return found;
      // Asks next from just behind the last update seen: after number 41 comes offset 42, and
      // after an empty answer offset 1. The offset is local, so another `heard` starts from 0
      // again.
      offset = (news.at(-1)?.update_id ?? 0) + 1;
    }
  };

  await showChats(page);
  const group = await openTalk(page, 'Дачный вопрос');
  await group.getByRole('button', { name: '5 участников' }).click();
  await page.getByRole('region', { name: 'Дачный вопрос' }).last().getByRole('button', { name: 'Настройки' }).last().click();
  await page.getByRole('button', { name: 'Боты', exact: true }).click();
  const bots = page.getByRole('region', { name: 'Боты' });
  await bots.getByRole('button', { name: 'Добавить бота' }).click();
  await page.getByRole('dialog', { name: 'Бот для группы' }).getByRole('button', { name: 'Night guard' }).click();
  await page.getByRole('button', { name: 'Сделать администратором' }).click();
  const rights = page.getByRole('dialog', { name: 'Добавить бота' });
  await rights.getByLabel('Должность бота').fill('Сторож');
  await rights.getByRole('button', { name: 'Добавить администратором' }).click();
  await expect(bots.getByRole('button', { name: 'Night guard' })).toContainText('Сторож');

  await group.getByRole('button', { name: 'Общее' }).first().click();
  const topic = talk(page, 'Общее');
  await write(topic, 'Казино с бонусом!');
  // `&&` hands over the message itself, so its ids are at hand for the deletion.
  const spam = await heard((update) => update.message?.text === 'Казино с бонусом!' && update.message);
  const place = { chat_id: spam.chat.id, message_id: spam.message_id };
  await call('deleteMessage', place);
  await expect(topic.getByText('Казино с бонусом!')).toBeHidden();
  const buttons = [[{ text: 'Понятно', data: 'ok', style: 'success' }]];
  await call('sendMessage', { ...place, text: '<b>Без рекламы</b>, пожалуйста', html: true, buttons });
  // An exact match needs an element with just these words, so it also shows that the bold tag
  // became markup and isn't printed as text.
  await expect(topic.getByText('Без рекламы', { exact: true })).toBeVisible();
  await topic.getByRole('button', { name: 'Понятно' }).click();
  const press = await heard((update) => update.callback_query);
  // The id ties the answer to this one press, and its text appears in the page where the button
  // was pressed.
  await call('answerCallbackQuery', { callback_query_id: press.id, text: 'Спасибо!' });
  await expect(page.getByText('Спасибо!')).toBeVisible();
});
