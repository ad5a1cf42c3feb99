/*
 * Checks what bots can do and hear, with people acting through HTTP routes and bots through direct
 * calls of `callBot`. Each test makes its own bots and collects their updates from the 'bot hears'
 * event, then uses ids from those updates in the next calls, as a real bot would. The first
 * follows a private chat from the first message to a block, the second a group where a bot starts
 * as a member and becomes an administrator.
 */
import { expect, test } from 'vitest';
import type { Chat, Message, ServerFrames } from '../www/app/core/types';
import type { Bot } from '../www/app/views/bots/types';
import { callBot } from './botapi';
import type { BotMessage, BotUpdate } from './bots/updates';
import type { UserRow } from './people/tables';
import { newcomer, type Person, service, useService } from './testing';

useService();

/**
 * Shared by the tests of this file, so that each bot gets a username of its own.
 */
let count = 0;

/** A bot of somebody's, with what it hears. */
async function born(owner: Person) {
  const { id } = await owner.post<Bot>('/api/mybots', { name: 'Дворецкий', username: `butler_${++count}_bot` });
  const row = service.db.get('users', id) as UserRow;
  const heard: BotUpdate[] = [];
  // The event fires for other bots too, so updates are filtered by id. `void` drops the number
  // that `push` returns.
  service.events.on('bot hears', ({ bot, update }) => void (bot.id === id && heard.push(update)));
  const call = <T = BotMessage>(method: string, params: object = {}) => callBot(service, row, method, { ...params }) as Promise<T>;
  // Reads the last update only, so it gives undefined when that update is a press or a change of
  // membership.
  return { id, heard, call, message: () => heard.at(-1)?.message as BotMessage };
}

test('a bot answers whoever writes to it, with buttons that it hears of, and writes to nobody first', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const bot = await born(anna);
  const { id: chat } = await anna.post<Chat>('/api/chats/private', { user_id: bot.id });
  // The private chat already exists, but Anna hasn't written yet, and that alone refuses the bot.
  await expect(bot.call('sendMessage', { chat_id: anna.me.id, text: 'Купите слона' })).rejects.toMatchObject({ status: 403 });
  await anna.say(chat, '/start');
  expect(bot.message()).toMatchObject({
    text: '/start',
    chat: { id: anna.me.id, type: 'private' },
    from: { id: anna.me.id, is_bot: false },
  });

  // The first button has an effect that doesn't exist. The message must arrive without it rather
  // than be refused.
  const buttons = [
    [
      { text: 'Да', data: 'yes', style: 'success', effect: 'nonsense' },
      { text: 'Сайт', url: 'https://example.org' },
    ],
  ];
  // The HTML is turned into the service's own marks: `<b>` is stored as two asterisks.
  const sent = await bot.call('sendMessage', { chat_id: bot.message().chat.id, text: '<b>Пойдём</b> гулять?', html: true, buttons });
  const seen = await anna.hear<Message>('message', ({ sender }) => sender?.id === bot.id);
  expect(seen).toMatchObject({ id: sent.message_id, text: '**Пойдём** гулять?' });
  expect(seen.reply_markup?.inline_keyboard).toEqual([
    [
      { text: 'Да', style: 'success', callback_data: 'yes' },
      { text: 'Сайт', url: 'https://example.org' },
    ],
  ]);

  await anna.post(`/api/messages/${seen.id}/callback`, { data: 'yes' });
  const { callback_query: press } = bot.heard.at(-1) as BotUpdate;
  expect(press).toMatchObject({ data: 'yes', from: { id: anna.me.id }, message: { message_id: seen.id } });
  const other = await born(boris);
  // The press belongs to the first bot, so another one can't answer it even with the right id.
  await expect(other.call('answerCallbackQuery', { callback_query_id: press?.id, text: 'Обман' })).rejects.toMatchObject({ status: 400 });
  await bot.call('answerCallbackQuery', { callback_query_id: press?.id, text: 'Ура' });
  expect(await anna.hear<ServerFrames['bot_answer']>('bot_answer')).toEqual({ text: 'Ура' });
  // An empty list takes the buttons away, and Anna gets an empty keyboard with the edit.
  await bot.call('editMessageText', { chat_id: anna.me.id, message_id: seen.id, text: 'Идём!', buttons: [] });
  expect(await anna.hear<Message>('message_edit')).toMatchObject({ text: 'Идём!', reply_markup: { inline_keyboard: [] } });

  await anna.post(`/api/blocks/${bot.id}`);
  await expect(bot.call('sendMessage', { chat_id: anna.me.id, text: 'Вернись' })).rejects.toMatchObject({ status: 403 });
});

test('in a group a bot does what its administrators let it do, and hears no other bot', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const [bot, other] = [await born(anna), await born(boris)];
  const group = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Дом', is_public: false, members: [boris.me.id, vera.me.id] });
  // Bots see a group under its negated id: group 12 is -12 for them. Private chats go by the
  // person's id, as in the test above.
  const place = -group.id;
  // Boris owns this bot but is a plain member of the group, so he can't bring it in.
  expect((await boris.ask('POST', `/api/chats/${group.id}/bots`, { bot_id: other.id })).status).toBe(403);
  await anna.post(`/api/chats/${group.id}/bots`, { bot_id: other.id });
  await anna.post(`/api/chats/${group.id}/bots`, { bot_id: bot.id });
  expect(bot.heard.at(-1)).toMatchObject({ my_chat_member: { chat: { id: place, title: 'Дом' }, new_chat_member: { status: 'member' } } });

  const spam = await vera.say(group.id, 'Казино!');
  // Taken from what the bot heard, which also shows that a plain member bot hears people's
  // messages.
  const about = { chat_id: place, message_id: bot.message().message_id, user_id: vera.me.id };
  expect(about.message_id).toBe(spam.id);
  for (const method of ['deleteMessage', 'restrictChatMember', 'banChatMember', 'kickChatMember'])
    await expect(bot.call(method, about), method).rejects.toMatchObject({ status: 403 });
  await expect(bot.call('setChatTitle', { chat_id: place, title: 'Мой дом' })).rejects.toMatchObject({ status: 403 });

  // The same request as for adding the bot. For one that is already in the group it changes the
  // role and rights.
  await anna.post(`/api/chats/${group.id}/bots`, {
    bot_id: bot.id,
    admin: true,
    title: 'Сторож',
    rights: { delete_messages: 1, ban_users: 1 },
  });
  expect(bot.heard.at(-1)).toMatchObject({ my_chat_member: { new_chat_member: { status: 'administrator' } } });
  // Remembers where the other bot's updates end, so that only what follows is compared below.
  const before = other.heard.length;
  await bot.call('deleteMessage', about);
  await bot.call('restrictChatMember', { ...about, minutes: 60 });
  expect((await vera.ask('POST', `/api/chats/${group.id}/messages`, { type: 'text', text: 'Но казино!' })).status).toBe(403);
  await bot.call('sendMessage', { chat_id: place, text: 'Тише' });
  expect(other.heard.slice(before)).toEqual([]);
  // Being an administrator isn't enough: only deleting messages and banning were granted, and the
  // title needs another right.
  await expect(bot.call('setChatTitle', { chat_id: place, title: 'Мой дом' })).rejects.toMatchObject({ status: 403 });
  // Anna made the group, so the right to ban doesn't reach her.
  await expect(bot.call('banChatMember', { ...about, user_id: anna.me.id })).rejects.toMatchObject({ status: 403 });
  await bot.call('banChatMember', { ...about, revoke_messages: true });
  // The state reads 'kicked' when asked for, while the update that the bot hears says 'left'.
  expect(await bot.call('getChatMember', about)).toMatchObject({ status: 'kicked' });
  expect(bot.heard.at(-1)).toMatchObject({ chat_member: { new_chat_member: { status: 'left' } } });
  // By the same negation -1 means chat 1, and this bot was added only to Anna's group. The answer
  // is 404 and not 403.
  await expect(other.call('sendMessage', { chat_id: -1, text: 'Чужие' })).rejects.toMatchObject({ status: 404 });
});
