/*
 * Checks the life of a person's bot through its requests: making, changing, refusing, giving away
 * and closing. All tests use one service, so each takes new people and a new username. Where a
 * token matters, `botByToken` is asked directly, since it decides whether a token still leads to
 * its bot.
 */
import { expect, test } from 'vitest';
import type { Bot, LoginCheck, MyBots } from '#common/records/bots';
import { newcomer, type Person, service, useService } from '../testing';
import { botByToken } from './mine';

useService();

/**
 * Grows with each bot so that no username is taken twice. Tests read it to know the username of
 * the bot made last.
 */
let count = 0;
/**
 * Fields in `more` replace the usual ones. The @ before the username must be gone in the record.
 */
const born = (owner: Person, more: object = {}) =>
  owner.post<Bot>('/api/mybots', { name: 'Погода', username: `@weather_${++count}_bot`, description: 'Говорит, брать ли зонт', ...more });
const botOf = (owner: Person, { id }: Bot) => owner.get<Bot>(`/api/mybots/${id}`);

test('whoever makes a bot decides about it, and nobody else', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const bot = await born(anna);
  expect(bot).toMatchObject({
    username: `weather_${count}_bot`,
    description: 'Говорит, брать ли зонт',
    users: 0,
    menu: null,
    commands: [],
  });
  expect(botByToken(service, bot.token)?.id).toBe(bot.id);
  // Making the bot has already told the owner's windows.
  await anna.hear('mybots', () => true);
  // This chat is why boris hears of the menu later, and why the bot counts one user.
  const chat = await boris.post<{ id: number }>('/api/chats/private', { user_id: bot.id });
  await boris.say(chat.id, 'Зонт?');

  // Both texts are empty on purpose: the description falls back to the command itself, and the
  // menu's text to a standard word.
  const changed = { commands: [{ command: 'start', description: '' }], menu: { text: '', url: 'https://example.org/app' } };
  expect(await anna.ask('PATCH', `/api/mybots/${bot.id}`, changed)).toMatchObject({
    status: 200,
    body: { users: 1, commands: [{ command: 'start', description: 'start' }] },
  });
  const menu = { type: 'web_app', text: 'Открыть', web_app: { url: 'https://example.org/app' } };
  expect(await boris.hear('bot_menu', ({ bot_id }: { bot_id: number }) => bot_id === bot.id)).toMatchObject({ menu });
  expect(await boris.get(`/api/chats/${chat.id}`)).toMatchObject({ peer: { bot_menu: menu } });

  // A stranger gets 404 and not 403, the same as for a bot that doesn't exist.
  for (const [method, path] of [
    ['GET', ''],
    ['PATCH', ''],
    ['DELETE', ''],
    ['POST', '/token'],
    ['POST', '/transfer'],
  ])
    expect((await boris.ask(method, `/api/mybots/${bot.id}${path}`, method === 'GET' ? undefined : {})).status).toBe(404);
});

test('what a bot can not be is refused with the reason', async () => {
  const anna = await newcomer();
  const bot = await born(anna);
  const check = (name: string) => anna.get<LoginCheck>(`/api/mybots/check?username=${encodeURIComponent(name)}`);
  expect(await check('free_bot')).toEqual({ ok: true });
  // One lacks the ending, one isn't Latin, and one belongs to the bot made above.
  for (const name of ['free', 'бот', `weather_${count}_bot`])
    expect(await check(name)).toMatchObject({ ok: false, error: expect.any(String) });
  // In turn: an empty name, a capital letter in a command, the same command twice, and two
  // addresses that aren't http or https.
  for (const change of [
    { name: '' },
    { commands: [{ command: 'Start' }] },
    { commands: [{ command: 'a' }, { command: 'a' }] },
    { webhook: 'javascript:alert(1)' },
    { menu: { text: 'Открыть', url: 'data:text/html,x' } },
  ])
    expect((await anna.ask('PATCH', `/api/mybots/${bot.id}`, change)).status).toBe(400);
});

test('a new token ends the old one, a new owner the token and the webhook', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const bot = await born(anna);
  const { token } = await anna.post<{ token: string }>(`/api/mybots/${bot.id}/token`);
  // The old token still begins with the right id, so this shows that the whole token is compared.
  expect(botByToken(service, bot.token)).toBeUndefined();
  expect(botByToken(service, token)?.id).toBe(bot.id);
  await anna.ask('PATCH', `/api/mybots/${bot.id}`, { webhook: 'https://example.org/hook' });
  await anna.post(`/api/mybots/${bot.id}/transfer`, { to_user_id: boris.me.id });
  // The token made just above ends as well, so the former owner can't go on using the bot.
  expect(botByToken(service, token)).toBeUndefined();
  expect(await botOf(boris, bot)).toMatchObject({ webhook: '' });
  expect((await anna.get<MyBots>('/api/mybots')).bots).toEqual([]);

  await boris.ask('DELETE', `/api/mybots/${bot.id}`);
  expect((await boris.get<MyBots>('/api/mybots')).bots).toEqual([]);
  // Closing the bot frees its username for others.
  expect(await boris.get(`/api/mybots/check?username=${bot.username}`)).toEqual({ ok: true });
});

test('whoever is given bots unasked can still make their own', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { limit } = await boris.get<MyBots>('/api/mybots');
  // Each bot leaves anna before the next is made, so she never reaches her own limit. Boris had no
  // bots, so `limit` is the plain one, and he now holds as many gifts as are allowed.
  for (let given = 0; given < limit; given++) await anna.post(`/api/mybots/${(await born(anna)).id}/transfer`, { to_user_id: boris.me.id });
  const more = { to_user_id: boris.me.id };
  expect((await anna.ask('POST', `/api/mybots/${(await born(anna)).id}/transfer`, more)).status, 'there is an end to it').toBe(400);
  await born(boris);
  const own = await boris.get<MyBots>('/api/mybots');
  // With a plain limit of 20: 20 gifts and one of his own make 21 bots, and the limit shown has
  // grown to 20 + 20 = 40.
  expect([own.bots.length, own.limit]).toEqual([limit + 1, 2 * limit]);
});
