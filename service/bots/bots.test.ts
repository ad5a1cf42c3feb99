/*
 * Tests the built-in bots from outside, through the API and the events that listeners receive:
 * first buttons under a message in a private chat, then inline search and sending a result into a
 * conversation between two people. Whoever has to hear something calls `listen` first. Ids of
 * messages, buttons and queries come from earlier answers, so the steps build on each other.
 */
import { expect, test } from 'vitest';
import type { InlineAnswer } from '#common/records/chat';
import type { Chat, Message, ServerFrames } from '#common/types';
import { newcomer, type Person, service, useService } from '../testing';

useService();

const idOf = (username: string): number => service.db.number`SELECT id FROM users WHERE username = ${username}`;

/** Writes to a bot and waits for its answer. */
async function tellBot(who: Person, chat: number, text: string): Promise<Message> {
  await who.say(chat, text);
  // The filter on the sender skips the person's own message, which may be heard as well.
  return who.hear<Message>('message', ({ sender }) => !!sender?.is_bot);
}

/**
 * Joins the rows into one list, so that tests can pick buttons by position. Without an inline
 * keyboard it is empty.
 */
const keysOf = ({ reply_markup }: Message) => reply_markup?.inline_keyboard?.flat() ?? [];

test('buttons under a message reach its bot, which changes the message or answers the one who pressed', async () => {
  const anna = await (await newcomer()).listen();
  const { id: chat } = await anna.post<Chat>('/api/chats/private', { user_id: idOf('cricket_bot') });
  expect((await tellBot(anna, chat, '/start')).reply_markup?.keyboard).toHaveLength(1);
  const book = await tellBot(anna, chat, '/book');
  const press = (data: unknown) => anna.ask('POST', `/api/messages/${book.id}/callback`, { data });
  // Relies on the order of the buttons: the first brings another book, the second tells more about
  // this one.
  const [next, about] = keysOf(book).map(({ callback_data }) => callback_data);
  expect((await press(about)).status).toBe(200);
  // The bot's reply to a press comes as an event, not in the response to the request.
  expect(await anna.hear<ServerFrames['bot_answer']>('bot_answer')).toMatchObject({ show_alert: true, text: expect.stringContaining('«') });
  await press(next);
  expect((await anna.hear<Message>('message_edit')).text).not.toBe(book.text);
  // The edit has also replaced the buttons, so data that worked a moment ago is no longer found
  // under the message.
  expect((await press(next)).status, 'the button is another one now').toBe(400);
});

test('a bot finds things in any conversation, a page at a time, and one of them is sent through it', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  const find = (bot: string, q = '', offset = '') =>
    anna.ask<InlineAnswer>('GET', `/api/inline?bot=${bot}&q=${encodeURIComponent(q)}&chat_id=${chat}&offset=${offset}`);
  expect((await find('botfather')).status).toBe(404);
  expect((await find('nobody_bot')).status).toBe(404);
  const { body: first } = await find('gif_bot');
  const { body: second } = await find('gif_bot', '', first.next_offset);
  // A missing `next_offset` marks the last page.
  expect(second.next_offset).toBeUndefined();
  const all = [...first.results, ...second.results].map(({ id }) => id);
  expect(new Set(all).size).toBe(8);

  // The query is in capitals and isn't part of the title, so the search ignores case and looks
  // beyond titles.
  const { body } = await find('cricket_bot', 'БУЛГАКОВ');
  expect(body.results).toMatchObject([{ type: 'article', title: 'Мастер и Маргарита' }]);
  const send = (query_id: string, result_id: string) => anna.ask('POST', '/api/inline/send', { query_id, result_id, chat_id: chat });
  expect((await send(body.query_id, body.results[0].id)).status).toBe(200);
  const sent = await boris.hear<Message>('message', ({ via_bot }) => !!via_bot);
  expect(sent).toMatchObject({ sender: { id: anna.me.id }, via_bot: { username: 'cricket_bot' } });
  // Boris has only received the message and never wrote to the bot here, yet he may press its
  // button.
  expect((await boris.ask('POST', `/api/messages/${sent.id}/callback`, { data: keysOf(sent)[0].callback_data })).status).toBe(200);
  // The eighth result goes out under the query id of the first page. Its id is also the address of
  // the gif.
  await send(first.query_id, all[7]);
  expect((await boris.hear<Message>('message', ({ type }) => type === 'gif')).media).toMatchObject({ url: all[7] });
  // A real result id doesn't help when the query id is empty or made up.
  for (const query of ['', 'gif_bot кит', 'nobody_bot x']) expect((await send(query, all[0])).status, query).toBe(404);
});
