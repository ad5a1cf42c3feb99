import { createHmac } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { AppOpening, InvoiceLink } from '#common/records/webapp';
import type { WalletInfo } from '#common/types';
import { callBot } from '../botapi';
import { invoiceLink } from '../botapi/payments';
import type { BotMessage } from '../bots/updates';
import { startService } from '../main';
import { ask, expectSoundBooks, newcomer, type Person, service, useService } from '../testing';
import { launchData, visitorOf } from './launch';

useService();
afterEach(() => void vi.useRealTimers());

test('a bot knows by its token who has opened its page', async () => {
  const anna = await newcomer();
  const made = (username: string) => anna.post<Bot>('/api/mybots', { name: 'Афиша', username });
  const [poster, other] = [await made('poster_bot'), await made('other_bot')];
  const rowOf = ({ id }: Bot) => service.db.get('users', id)!;
  const person = service.db.get('users', anna.me.id)!;
  const data = launchData(service, rowOf(poster), person, { query_id: 'q=1&x', start_param: '' });

  // Verifies the data as bot libraries do.
  const fields = new URLSearchParams(data);
  const { hash, ...rest } = Object.fromEntries(fields);
  const lines = Object.keys(rest)
    .sort()
    .map((name) => `${name}=${rest[name]}`);
  const key = createHmac('sha256', 'WebAppData').update(poster.token).digest();
  expect(hash).toBe(createHmac('sha256', key).update(lines.join('\n')).digest('hex'));
  expect(rest).toEqual({ query_id: 'q=1&x', user: expect.any(String), auth_date: expect.stringMatching(/^\d{10}$/) });

  expect(visitorOf(service, rowOf(poster), data)).toMatchObject({ id: anna.me.id, username: anna.me.username });
  expect(visitorOf(service, rowOf(other), data)).toBeUndefined();

  // Runs the example from the documentation.
  const page = await (await fetch(`${service.url}/docs`)).text();
  const [, shown] = /<code id="visitor">([\s\S]*?)<\/code>/.exec(page) ?? [];
  const program = shown.replaceAll('process.env.TOKEN', JSON.stringify(poster.token)).replaceAll('&gt;', '>');
  const { visitor } = await import(/* @vite-ignore */ `data:text/javascript,${encodeURIComponent(`${program}export { visitor };`)}`);
  expect(visitor(data)).toMatchObject({ id: anna.me.id });
  expect(visitor(data.replace('auth_date=1', 'auth_date=2'))).toBeNull();

  for (const forged of [undefined, '', data.replace('auth_date=1', 'auth_date=2'), data.replace(String(anna.me.id), '1'), `${data}&more=1`])
    expect(visitorOf(service, rowOf(poster), forged)).toBeUndefined();
  vi.useFakeTimers({ now: Date.now() + 25 * 3_600_000, toFake: ['Date'] });
  expect(visitorOf(service, rowOf(poster), data)).toBeUndefined();
});

const born = (owner: Person, username: string) => owner.post<Bot>('/api/mybots', { name: 'Афиша', username });

test('a mini-app opens at the address of its button or of its menu, and sends something back from a keyboard alone', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const bot = await born(anna, 'stage_bot');
  const open = (more: object = {}) => boris.ask<AppOpening>('POST', '/api/webapp/open', { bot_id: bot.id, url: null, ...more });
  expect((await open()).status).toBe(404);
  await anna.ask('PATCH', `/api/mybots/${bot.id}`, { menu: { text: '', url: 'https://stage.example/#/all' } });
  for (const [more, status] of [
    [{ bot_id: boris.me.id }, 404],
    [{ url: 'javascript:alert(1)' }, 403],
    [{ url: 'https://other.example/' }, 403],
  ] as const)
    expect((await open(more)).status).toBe(status);
  // The client uses another address than the bot knows.
  const away = {
    method: 'POST',
    headers: { Authorization: `Bearer ${boris.token}`, Origin: service.url.replace('127.0.0.1', 'localhost') },
  };
  const { url: site } = (await (
    await fetch(`${away.headers.Origin}/api/webapp/open`, {
      ...away,
      body: JSON.stringify({ bot_id: bot.id, url: `${service.url}/b/stage_bot/` }),
    })
  ).json()) as AppOpening;
  expect(site).toBe(`${away.headers.Origin}/b/stage_bot/`);
  const { body: menu } = await open({ source: 'menu', start_param: 'зал' });
  expect(menu).toMatchObject({ url: 'https://stage.example/#/all', bot: { id: bot.id, name: 'Афиша' } });
  expect(Object.fromEntries(new URLSearchParams(menu.init_data))).toMatchObject({ query_id: menu.query_id, start_param: 'зал' });

  const { id: chat_id } = await boris.chatWith({ me: bot } as never);
  await boris.say(chat_id, 'Где сесть?');
  const url = 'https://stage.example/seats';
  await callBot(service, () => service.db.get('users', bot.id)!, 'sendMessage', {
    chat_id: boris.me.id,
    text: 'Тут',
    keyboard: [[{ text: 'Места', web_app: { url } }]],
  });
  const heard: BotMessage[] = [];
  service.events.on('bot update', ({ update: { message } }) => void (message && heard.push(message)));
  const { body: app } = await open({ url, chat_id, source: 'keyboard', button_text: 'Места' });
  const send = (who: Person, query_id: string, key = 'k') => who.ask('POST', '/api/webapp/data', { query_id, data: ' ряд 5 ', key });
  expect([(await send(boris, menu.query_id)).status, (await send(anna, app.query_id)).status]).toEqual([404, 404]);
  expect([(await send(boris, app.query_id)).status, (await send(boris, app.query_id)).status]).toEqual([200, 200]);
  expect(heard).toEqual([
    expect.objectContaining({
      from: expect.objectContaining({ id: boris.me.id }),
      web_app_data: { data: ' ряд 5 ', button_text: 'Места' },
    }),
  ]);
});

test('what is paid by a link comes to the owner of the bot, once for each question', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const bot = await born(anna, 'ticket_bot');
  const asked = { bot_id: bot.id, title: 'Билет', description: 'Ряд 5', amount: 300.5, payload: 'row5' };
  const link = invoiceLink(service, asked);
  const slug = link.split('/').at(-1);
  expect(link).toMatch(/^http:\/\/[^/]+\/invoice\/[\w-]{8,40}$/);
  expect(await boris.get<InvoiceLink>(`/api/invoice-links/${slug}`)).toEqual({
    title: 'Билет',
    description: 'Ряд 5',
    amount: 300.5,
    bot: { name: 'Афиша', username: 'ticket_bot' },
    mark: expect.any(String),
  });
  const pay = (key: string) => boris.ask('POST', `/api/invoice-links/${slug}/pay`, { key });
  expect([(await pay('1')).status, (await pay('1')).status, (await pay('2')).status]).toEqual([200, 200, 200]);
  const balance = async (who: Person) => (await who.get<WalletInfo>('/api/wallet')).balance;
  expect([await balance(boris), await balance(anna)]).toEqual([399, 1601]);
  expect((await pay('3')).status).toBe(200);
  expect((await pay('4')).status).toBe(402);
  expect((await fetch(link, { redirect: 'manual' })).headers.get('location')).toBe('/web/#@ticket_bot');
  await anna.ask('DELETE', `/api/mybots/${bot.id}`);
  expect((await pay('5')).status).toBe(404);
  expectSoundBooks(service.db);
});

test('the mini-app that comes along lies behind the same proxy as the service, and is a stranger there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const lines: string[] = [];
  const settings = { port: 0, address: 'https://chat.example', data: folder, print: (line: string) => lines.push(line) };
  const own = await startService(settings);
  onTestFinished(own.close);
  const at = `http://127.0.0.1:${own.port}`;
  const password = lines.join('\n').match(/Sign in as anya with the password (\S+)/)?.[1];
  const { body: anya } = await ask<{ token: string }>('POST', '/api/auth/login', { username: 'anya', password }, undefined, at);
  const { id } = own.db.one<{ id: number }>`SELECT id FROM users WHERE username = 'coffee_bot'` ?? { id: 0 };
  const { body: app } = await ask<AppOpening>('POST', '/api/webapp/open', { bot_id: id, url: null }, anya.token, at);
  expect(app.url).toBe('https://chat.example/cafe/');
  const page = await fetch(app.url.replace('https://chat.example', at));
  expect(await page.text()).toContain('/js/web-app.js');
  expect(page.headers.get('content-security-policy')).toMatch(/^sandbox (?!.*same-origin)/);
  const order = (data: string) =>
    fetch(`${at}/cafe/order`, {
      method: 'POST',
      headers: { 'X-Init-Data': data },
      body: JSON.stringify({ order: { 'Фильтр, Эфиопия': 2 }, wait: 8 }),
    });
  expect((await order('user=1')).status).toBe(401);
  const { link } = (await (await order(app.init_data)).json()) as { link: string };
  const paid = await ask<InvoiceLink>('GET', `/api/invoice-links/${link.split('/').at(-1)}`, undefined, anya.token, at);
  expect(paid.body).toMatchObject({ title: 'Фильтр, Эфиопия × 2', amount: 420 });
});
