import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Bot } from '#common/records/bots';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { press, shown, toasted, write } from '#kit/testing';
import { botPage } from './bot';
import { openBroadcast } from './broadcast';
import { createBot, loginFrom } from './create';
import { masked } from './parts';

/**
 * Leaves out most fields, so the pages also run on the defaults of `checkBot`.
 */
const BOT = {
  id: 9,
  name: 'Погода',
  username: 'weather_bot',
  token: '9:abcdefghijklmnop',
  users: 2,
  commands: [{ command: 'start' }, { command: 'now' }],
};

/**
 * One day is enough for a chart, and `total` for the card; the other figures become 0.
 */
const FIGURES = { total: 21, series: [{ day: '2027-01-01', active: 3 }] };

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  // Requests left over from one test must not be taken for those of the next.
  service.open = [];
  // Requests for figures and for the script's status get an empty answer, so that only the others
  // wait for a test.
  service.always = ({ path }) => (/\/stats$|\/script$/.test(path) ? {} : undefined);
});
afterEach(() => {
  closePanels();
  closeAllPages();
});

// A name that already ends in "Bot" gets no second ending. The long one is cut between words: with
// "_bot" it has 29 characters, and the next word, "rynka", would make it 35. A name without
// letters suggests nothing.
test.each([
  ['My Bot', 'My_Bot'],
  ['Weather', 'Weather_bot'],
  ['  Weather   today ', 'Weather_today_bot'],
  ['Погода в Пскове', 'pogoda_v_pskove_bot'],
  ['Кафе 24 Weather', 'kafe_24_Weather_bot'],
  ['Объявления Щёлкинского рынка и бот', 'obyavleniya_schelkinskogo_bot'],
  ['☀️ 24', ''],
])('the name %j suggests the login %j', (name, login) => expect(loginFrom(name)).toBe(login));

// The first and last four characters of the secret stay visible, between always twelve dots, so
// its length doesn't show. A secret as short as "short" is hidden completely, and so is a text
// without a colon.
test.each([
  ['738204:AAH9secretsecretk3Qz', '738204:AAH9••••••••••••k3Qz'],
  ['738204:short', '••••••••••••'],
  ['nothing', '••••••••••••'],
])('of the token %j is seen %j', (token, seen) => expect(masked(token)).toBe(seen));

test('what is said of a login is about the one that stands there', async () => {
  createBot(() => {});
  const hint = () => $('.bot-login .hint')!.textContent;
  write('username', 'weather_bot');
  // This request is taken but left open, so that its answer can arrive after the second one.
  const late = await service.next('GET /api/mybots/check?username=weather_bot');
  write('username', '@taken_bot');
  // The hint returns to its example as soon as the login changes, before any answer.
  expect(hint()).toContain('Например');
  const second = await service.next('GET /api/mybots/check?username=taken_bot');
  second.answer({ ok: false, error: 'Это имя уже занято' });
  await until(() => expect(hint()).toBe('Это имя уже занято'));
  // "Free" for the first login must not replace "taken" for the second.
  late.answer({ ok: true });
  // A login typed by hand is not overwritten by a suggestion from the name.
  write('name', 'Rain');
  expect($<HTMLInputElement>('[name="username"]')!.value).toBe('@taken_bot');
  expect(hint()).toBe('Это имя уже занято');
});

test('of two quick changes of the commands each counts', async () => {
  // The log is emptied because the number of requests is counted at the end.
  service.log = [];
  service.always = ({ path }) => (path.endsWith('/stats') ? FIGURES : path.endsWith('/script') ? {} : undefined);
  botPage(9, () => {});
  (await service.next('GET /api/mybots/9')).answer({ ...BOT });
  // Both buttons are pressed before the service has answered either change, so the second has to
  // wait in the queue.
  await press('Поднять /now');
  await press('Удалить /start');
  let bot: Partial<Bot> = BOT;
  // Plays the service for one change: it compares the commands sent, merges them into the record,
  // and returns that record for the load that follows.
  const change = async (commands: string[]) => {
    const call = await service.next('PATCH /api/mybots/9');
    expect((call.body as unknown as Bot).commands.map(({ command }) => command)).toEqual(commands);
    bot = { ...bot, ...(call.body as unknown as Bot) };
    call.answer({});
    (await service.next('GET /api/mybots/9')).answer({ ...bot });
  };
  await change(['now', 'start']);
  // Built on the first result. From the original list, the removal would also have given only now,
  // but the first call shows that raising came before it.
  await change(['now']);
  await until(() => expect($$('.bot-commands .bot-mono').map(({ textContent }) => textContent)).toEqual(['/now']));
  // Three records were drawn, but the figures were fetched for the first only, as they were
  // already on the page.
  expect(service.count('GET /api/mybots/9/stats')).toBe(1);
});

test('a refused text stays in its sheet, and a command is asked for once', async () => {
  botPage(9, () => {});
  (await service.next('GET /api/mybots/9')).answer({ ...BOT });
  (await shown(() => $('[data-id="webhook"]'))).click();
  await shown(() => $('.sheet [name="text"]'));
  write('text', 'ftp://example.org');
  await press('Сохранить');
  // The refusal comes from the service, so the text has to survive a full round trip.
  (await service.next('PATCH /api/mybots/9')).answer({ error: 'Webhook: начните с https:// или http://' }, 400);
  await shown(() => $$('.sheet .hint.error').find(({ textContent }) => textContent?.includes('https://')));
  expect($<HTMLInputElement>('.sheet [name="text"]')!.value).toBe('ftp://example.org');
  closePanels();

  await press('Добавить команду');
  await shown(() => $('.sheet [name="command"]'));
  // Compared with the existing "start", neither the slash nor the capital makes a new command.
  write('command', '/Start');
  await press('Добавить');
  await shown(() => $$('.sheet .hint.error').find(({ textContent }) => textContent === 'Такая команда уже есть'));
});

test('a change in another window shows, and a bot that is gone takes its page along', async () => {
  botPage(9, () => {});
  (await service.next('GET /api/mybots/9')).answer(BOT);
  await shown(() => $('.bot-page h2'));
  // The event carries no data; the page has to load the record again to learn what changed.
  bus.emit('ws:mybots', {});
  (await service.next('GET /api/mybots/9')).answer({ ...BOT, name: 'Дождь' });
  await until(() => expect($('.bot-page h2')!.textContent).toBe('Дождь'));
  bus.emit('ws:mybots', {});
  // The page has already shown this bot, so the 404 closes it, without a toast.
  (await service.next('GET /api/mybots/9')).answer({ error: 'У вас нет такого бота' }, 404);
  await until(() => expect($('.bot-page')).toBeNull());
  expect($('.toast')).toBeNull();
});

test('the audience of a bot leads to all its figures, and to a broadcast', async () => {
  service.always = ({ path }) => (path.endsWith('/stats') ? FIGURES : undefined);
  botPage(9, () => {});
  (await service.next('GET /api/mybots/9')).answer(BOT);
  await press('Подробнее');
  await shown(() => $('.page[aria-label="Статистика @weather_bot"] .day-bars'));
  await press('Сделать рассылку');
  await shown(() => $('.page[aria-label="Рассылка @weather_bot"]'));
  // The first step back leaves the broadcast page, the second the statistics, and the bot's own
  // page is on top again.
  await press('Назад');
  await press('Назад');
  await press('Рассылка');
  // Exactly one: the earlier broadcast page is gone, and the button has opened just one more.
  await until(() => expect($$('.page[aria-label^="Рассылка"]')).toHaveLength(1));
});

test('a broadcast whose answer was lost goes out once', async () => {
  // Without the figures, the question names no number of readers.
  await openBroadcast(BOT);
  (await service.next('GET /api/mybots/9/broadcasts')).answer([]);
  write('text', 'Дождь!');
  // Used twice with the same text. It returns the request unanswered, so the first can fail and
  // the second succeed.
  const send = async () => {
    await press('Отправить рассылку');
    const question = await shown(() => $('.modal p'));
    expect(question.textContent).toBe('Отменить уже отправленное нельзя.');
    await press('Отправить');
    return service.next('POST /api/mybots/9/broadcast');
  };
  const first = await send();
  first.answer({ error: 'Сервис не отвечает' }, 502);
  await toasted('Сервис не отвечает');
  // The second attempt has to find its own question, not the closing one of the first.
  await until(() => expect($('.modal')).toBeNull());
  const second = await send();
  // The same key lets the service recognise the repeated message.
  expect((second.body as { key: string }).key).toBe((first.body as { key: string }).key);
  second.answer({});
  await toasted('Рассылка запущена 🚀');
  const cast = { id: 1, text: 'Дождь!', status: 'done', sent: 2, total: 3, skipped: 1, created_at: 5 };
  // After a success the history is loaded again, which brings the new broadcast into the list.
  (await service.next('GET /api/mybots/9/broadcasts')).answer([cast]);
  const row = await shown(() => $$('.page .item').find(({ textContent }) => textContent?.includes('Дождь!')));
  expect(row.textContent).toContain('готово · доставлено 2 из 3 · пропущено 1');
});
