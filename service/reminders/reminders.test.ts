/*
 * Checks reminders from the request to the bot's message, and then the wording of moments on its
 * own. The first test uses a running service and real timers of a fraction of a second; the second
 * passes in a fixed present.
 */
import { expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { newcomer, useService } from '../testing';
import { momentIn } from './moment';

useService();

test('a reminder comes at its time, with the words as far as they may still be seen and the way to them', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const kept = await boris.say(id, 'Ключ под **синим** камнем\nУ двери');
  const gone = await boris.say(id, 'Секрет');
  // Due after 200 milliseconds, unless `more` says otherwise.
  const remind = (message: Message, more: object = {}) =>
    anna.ask<{ when: string }>('POST', '/api/reminders', { message_id: message.id, at: Date.now() + 200, note: '', tz: 180, ...more });

  expect((await remind(kept, { at: Date.now() - 1 })).status).toBe(400);
  expect((await remind({ ...kept, id: 999_999 })).status).toBe(404);
  expect((await remind(kept, { note: ' Забрать ключ ' })).body.when).toMatch(/ в \d\d:\d\d$/);
  // Messages of people may arrive as well, so only one from a bot counts.
  const reminder = await anna.hear<Message>('message', ({ sender }) => !!sender?.is_bot);
  expect(reminder).toMatchObject({
    text: `⏰ Забрать ключ\n> **${boris.me.name}**\n> Ключ под синим камнем\n> У двери`,
    reply_markup: { inline_keyboard: [[{ url: `vantiro://chat/${id}/${kept.id}` }]] },
  });
  expect(await anna.chat(reminder.chat_id)).toMatchObject({ unread: 1, title: 'Напоминания' } satisfies Partial<Chat>);

  // The message still exists when the reminder is set and is deleted before it is due, so the
  // quote is replaced and the note's default words appear.
  await remind(gone);
  await boris.post('/api/messages/delete', { ids: [gone.id], for_all: true });
  expect((await anna.hear<Message>('message', ({ sender }) => !!sender?.is_bot)).text).toBe(
    '⏰ Вы просили напомнить\nСамого сообщения уже нет',
  );
});

/**
 * Late in the evening, shortly before New Year: two hours change the day, and three days change
 * the year.
 */
const NOW = Date.UTC(2027, 11, 30, 22, 30);
// The row with -300 goes back 90 days to 1 October, 22:30, and five hours less make 17:30. A zone
// that isn't a number counts as zero.
test.each([
  [0, 0, 'сегодня в 22:30'],
  [0, 120, 'сегодня в 00:30'],
  [2, 0, 'завтра в 00:30'],
  [24, 180, 'завтра в 01:30'],
  [72, 0, '2 января 2028 года в 22:30'],
  [-24 * 90, -300, '1 октября в 17:30'],
  [2, 'Москва', 'завтра в 00:30'],
])('%s hours later, %s minutes ahead of Greenwich, it is "%s"', (hours, zone, text) => {
  expect(momentIn(NOW + hours * 3_600_000, NOW, zone)).toBe(text);
});
