/*
 * Plays a conversation with a hosted bot for each script in the documentation and compares what
 * people receive with fixed answers. The runner near the end uploads the files in `FILES`, splits
 * the sample of a section into project files, and hands the bot to the entry in `CHECKS` with the
 * same title. That entry prepares what the sample needs, starts the script and talks to it, after
 * which the runner searches the logs for errors. Two more tests keep the table and the terminal's
 * reference complete.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { Chat, Message, ServerFrames } from '#common/types';
import { SECTIONS } from '../../www/app/views/studio/docs/sections';
import { tellBot } from '../botapi/queue';
import type { UserRow } from '../people/tables';
import { newcomer, service, useService } from '../testing';
import { launchData } from '../webapps/launch';
import { hostedBot } from './testing';

/** Runs all examples of the documentation as they stand there. */

useService();

const PIXEL = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
/**
 * Uploaded before every sample. The samples read these files, so their contents return in the
 * expected answers: `/about` must give the text of `README.md`.
 */
const FILES: Record<string, string | Buffer> = {
  'README.md': 'О кафе',
  'img/cat.png': PIXEL,
  'files/price.txt': 'Чай — 90 ₽',
  'music/hello.mp3': Buffer.from('ID3'),
};

/** A web server with the addresses in the examples. */
async function web(): Promise<string> {
  const server = createServer((request, response) => {
    if (request.url?.startsWith('/now')) response.end(JSON.stringify({ degrees: request.headers.authorization === 'k7' ? 7 : 0 }));
    else response.writeHead(200, { 'Content-Type': 'image/png' }).end(PIXEL);
  });
  // Port 0 lets the system pick a free port, so the address can be read only after this wait.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  process.env.BOTS_REACH = host;
  onTestFinished(() => {
    // Deleted, because assigning `undefined` would leave the string "undefined" for later tests in
    // this process.
    delete process.env.BOTS_REACH;
    server.close();
  });
  return `http://${host}`;
}

type Hosted = Awaited<ReturnType<typeof hostedBot>> & {
  /** Writes the example into the project. */
  lay: (change?: (sample: string) => string) => Promise<void>;
};

const words = async ({ owner, hears }: Hosted, talk: Record<string, string>) => {
  // Said one after another in the order written, since an answer can depend on earlier ones: the
  // second `/note` must count 2. The phrase is also the label of a failure.
  for (const [said, answer] of Object.entries(talk)) expect((await hears(owner, said)).text, said).toBe(answer);
};

/**
 * Gives an object with each right set to 1, such as `{ change_info: 1, post_messages: 1 }` for the
 * first two.
 */
const RIGHTS = Object.fromEntries(
  ['change_info', 'post_messages', 'edit_messages', 'delete_messages', 'ban_users', 'invite_users'].map((right) => [right, 1]),
);

/**
 * Reads the row anew on each call, so it shows what the script has changed meanwhile.
 */
const rowOf = (id: number): UserRow => service.db.get('users', id) as UserRow;

/**
 * The keys must equal the titles of the sections, because the runner finds the sample by them.
 * Each check calls `run` itself, so it can first set up whatever the script needs at its start.
 */
const CHECKS: Record<string, (hosted: Hosted) => Promise<void>> = {
  'Команды и сообщения': async (hosted) => {
    await hosted.run();
    await words(hosted, {
      '/start': `Привет, ${hosted.owner.me.name}!`,
      '/помощь': 'Спросите о чём угодно',
      '/remind 10 вынести чай': 'Через 10 мин. напомню: 10 вынести чай',
      'Меня зовут Оля': 'Рад знакомству, Оля!',
      'Как дела?': 'Как дела?',
    });
  },

  'Кнопки и клавиатуры': async ({ run, owner, hears }) => {
    await run();
    const { id, reply_markup } = await hears(owner, '/drinks');
    expect(reply_markup?.inline_keyboard?.map((row) => row.map(({ text }) => text))).toEqual([['Чай', 'Кофе'], ['Меню на сайте']]);
    // A press sends the data of the button and not its label, hence the small letter here.
    await owner.post(`/api/messages/${id}/callback`, { data: 'кофе' });
    expect(await owner.hear<ServerFrames['bot_answer']>('bot_answer')).toMatchObject({ text: 'Записали!' });
    expect((await owner.hear<Message>('message_edit')).text).toBe('Ваш заказ: кофе');
    expect((await hears(owner, '/keyboard')).reply_markup?.keyboard).toHaveLength(2);
  },

  'Модули проекта': async (hosted) => {
    await hosted.run();
    await words(hosted, { '/menu': 'Чай: 90 ₽\nКофе: 180 ₽', '/about': 'О кафе' });
  },

  'Картинки и файлы из проекта': async ({ lay, run, owner, hears }) => {
    const address = await web();
    // The runner has already laid the sample unchanged, and this overwrites it. `replace` with a
    // string changes only the first occurrence.
    await lay((sample) => sample.replace('https://cafe.example', address));
    await run();
    // The width and height are those of `PIXEL`, so another picture there needs other numbers
    // here.
    expect(await hears(owner, '/cat')).toMatchObject({ type: 'image', text: 'Это наш кот', media: { w: 1, h: 1 } });
    expect(await hears(owner, '/price')).toMatchObject({ type: 'file', text: 'Цены на сегодня', media: { name: 'price.txt' } });
    expect(await hears(owner, '/song')).toMatchObject({ type: 'audio', media: { name: 'hello.mp3' } });
    expect(await hears(owner, '/photo')).toMatchObject({ type: 'image', text: 'Наш зал' });
    expect(await hears(owner, '/logo')).toMatchObject({ type: 'image' });
  },

  'Хранилище и файлы данных': async (hosted) => {
    await hosted.run();
    const { id, name } = hosted.owner.me;
    await words(hosted, {
      '/count': `${name}, вы у нас 1-й гость`,
      '/all': `visits, user ${id}`,
      '/note хлеб': 'Заметок: 1',
      '/note соль': 'Заметок: 2',
    });
    // Two notes leave two lines in the order they were said, each with the sender's id.
    expect((await hosted.read('data/log.txt')).body.text).toBe(`${id}: хлеб\n${id}: соль\n`);
  },

  'Переменные окружения': async (hosted) => {
    const address = await web();
    await hosted.lay((sample) => sample.replace('https://weather.example', address));
    // The server in `web` gives 7 degrees only for this key and 0 otherwise. So the answer 7°
    // proves that the variable reached the header of the script's request.
    await hosted.term('env WEATHER_KEY=k7');
    await hosted.run();
    await words(hosted, { '/weather': 'Сейчас 7°' });
  },

  'Сайт и HTTP API бота': async ({ run, owner, bot, hears }) => {
    await run();
    const site = `${service.url}/b/${bot.username}/api`;
    // The id comes from the path and stays a string, while the script turns `full=1` into a
    // boolean.
    expect(await (await fetch(`${site}/orders/7?full=1`)).json()).toEqual({ id: '7', full: true });
    // Opens the private chat with the bot, where the news of the order is expected below.
    await owner.say((await owner.post<Chat>('/api/chats/private', { user_id: bot.id })).id, 'Здравствуйте');
    const body = JSON.stringify({ chat: owner.me.id, drink: 'чай' });
    expect(await (await fetch(`${site}/orders`, { method: 'POST', body })).json()).toEqual({ ok: true });
    expect((await hears(owner)).text).toBe('Новый заказ: чай');
  },

  Расписание: async ({ run, owner, hears, reads }) => {
    await run();
    await reads(/Прошла секунда/);
    // The first call says `/tea` and takes the reply, the second says nothing and takes the
    // message after it. Elements are evaluated from left to right, so the order holds.
    expect([(await hears(owner, '/tea')).text, (await hears(owner)).text]).toEqual(['Завариваю…', 'Готово!']);
  },

  'Красивые кнопки: цвет, анимация, эмодзи': async ({ run, owner, hears }) => {
    await run();
    const { text, reply_markup } = await hears(owner, '/sale');
    expect(text).toBe('**Скидка** ~~100 ₽~~ 50 ₽. Промокод: ||VANTIRO10||');
    // `flat` joins the rows, so this checks the number and order of the buttons but not how they
    // are divided into rows.
    expect(reply_markup?.inline_keyboard?.flat()).toMatchObject([
      { icon: '🔥', style: 'success', effect: 'pulse', callback_data: 'buy' },
      { copy_text: { text: 'VANTIRO10' }, color: '#7b2ff7', color2: '#f107a3' },
      { url: 'https://cafe.example/sale' },
    ]);
  },

  'Группы: приветствие и антиспам': async ({ run, owner, bot, hears, reads }) => {
    await run();
    const [vera, boris] = [await (await newcomer()).listen(), await newcomer()];
    const { id } = await owner.post<Chat>('/api/chats', { type: 'group', title: 'Клуб', is_public: false, members: [vera.me.id] });
    await owner.post(`/api/chats/${id}/bots`, { bot_id: bot.id, admin: true, rights: RIGHTS });
    expect(await reads(/Бот в группе/)).toBe('Бот в группе «Клуб»: administrator');
    await owner.post(`/api/chats/${id}/members`, { user_ids: [boris.me.id] });
    expect((await hears(owner)).text).toBe(`Добро пожаловать, ${boris.me.name}!`);
    const spam = await vera.say(id, 'Лучшее КАЗИНО');
    await vera.hear('message_delete', (gone: { id: number }) => gone.id === spam.id);
    // The ban on writing may come a moment after the deletion, so Vera tries again until she is
    // refused.
    await expect.poll(async () => (await vera.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'А?' })).status).toBe(403);
    const word = await boris.say(id, 'Ну и ну');
    // The command names nobody: the script learns whom to remove from the message that is replied
    // to.
    await owner.say(id, '/kick', { reply_to: word.id });
    expect(await reads(/Ушёл/)).toBe(`Ушёл: ${boris.me.name}`);
    const { link } = await owner.post<{ link: string }>(`/api/chats/${id}/invites`, { approval: true });
    const gleb = await (await newcomer()).listen();
    // The code of an invitation follows the plus sign in its link. With `approval`, joining is
    // only a request, so Gleb gets the chat below once the script has let him in.
    await gleb.post(`/api/invite/${link.split('+')[1]}/join`);
    await gleb.hear<Chat>('chat', (chat) => chat.id === id);
  },

  'Каналы: публикации с кнопками': async ({ run, owner, bot }) => {
    const { id } = await owner.post<Chat>('/api/chats', { type: 'channel', title: 'Кафе', username: 'nashe_kafe', is_public: true });
    await owner.post(`/api/chats/${id}/bots`, { bot_id: bot.id, admin: true, rights: RIGHTS });
    // Started only now, because the script works on the channel at once and must find it with the
    // bot as its administrator.
    await run();
    await owner.hear<Message>('message_edit', ({ reply_markup }) => !reply_markup?.inline_keyboard?.length);
    await owner.hear('message_delete');
    await owner.hear<Chat>('chat', ({ theme }) => theme === 'ocean');
    expect(await owner.chat(id)).toMatchObject({ title: 'Наше кафе', avatar: expect.stringContaining('/uploads/') });
    const post = await owner.say(id, 'Мы открылись');
    // The button is added by editing the post, so the edit with this id is awaited, not one left
    // from the start of the script.
    const { reply_markup } = await owner.hear<Message>('message_edit', (message) => message.id === post.id && !!message.reply_markup);
    expect(reply_markup?.inline_keyboard?.[0][0].text).toBe('Обсудить');
  },

  'Мини-приложение (сайт внутри Vantiro)': async ({ run, owner, bot, hears }) => {
    service.db.add('boosts', { bot_id: bot.id, count: 5 });
    await run();
    const site = `${service.url}/b/${bot.username}/`;
    expect((await hears(owner, '/start')).reply_markup?.inline_keyboard?.[0][0].web_app).toEqual({ url: site });
    expect(rowOf(bot.id) && service.db.get('own_bots', bot.id)?.menu).toMatchObject({ text: 'Кошелёк', web_app: { url: site } });
    expect(await (await fetch(site)).text()).toContain('/js/web-app.js');
    const ask = async (path: string, data = '') => (await fetch(`${site}api/${path}`, { headers: { 'X-Init-Data': data } })).json();
    expect(await ask('balance')).toEqual({ error: 'Откройте страницу в Vantiro' });
    // The same request as above, now with launch data for this bot and the owner, so the script
    // knows the visitor and gives a balance instead of the error.
    expect(await ask('balance', launchData(service, rowOf(bot.id), rowOf(owner.me.id), {}))).toEqual({ balance: 0 });
    expect(await ask('invoice')).toEqual({ link: expect.stringContaining('/invoice/') });
    const message = { message_id: 0, date: 0, chat: { id: owner.me.id, type: 'private' as const } };
    // No page runs in this test, so what a mini-app would send is put into the bot's updates
    // directly.
    service.db.transaction(() =>
      tellBot(service, rowOf(bot.id), { message: { ...message, web_app_data: { data: 'всё', button_text: '' } } }),
    );
    expect((await hears(owner)).text).toBe('Получено: всё');
  },

  Оплата: async ({ run, owner, bot, hears }) => {
    service.db.add('boosts', { bot_id: bot.id, count: 5 });
    await run();
    const buyer = await (await newcomer()).listen();
    // The id of the message with the invoice is also what the payment below refers to.
    const { id } = await hears(buyer, '/buy');
    await buyer.post(`/api/invoices/${id}/pay`);
    expect((await hears(buyer)).text).toBe('Оплачено 180 ₽ за coffee-1. Спасибо!');
    expect((await hears(owner, '/gift')).reply_markup?.inline_keyboard?.[0][0]).toMatchObject({ pay: true, effect: 'shine' });
  },

  'Любые методы Bot API': async ({ run, owner, bot, hears, reads }) => {
    await run();
    expect(await reads(/Это/)).toBe(`Это @${bot.username}`);
    // The script sets its commands through the API, and the database shows whether they arrived.
    expect(rowOf(bot.id).bot_commands).toHaveLength(2);
    expect(await hears(owner, '/poll')).toMatchObject({ type: 'poll', media: { question: 'Что пьём?' } });
    expect(await hears(owner, '/where')).toMatchObject({ type: 'location', media: { lat: 55.7522 } });
  },
};

test('every example that is a script is tried', () => {
  // Order counts too, so a new section needs its check at the same position. The last two sections
  // aren't scripts and have no entry in `CHECKS`.
  expect(SECTIONS.map(([title]) => title)).toEqual([...Object.keys(CHECKS), 'Терминал', 'Ограничения песочницы']);
});

test.each(Object.entries(CHECKS))('%s', async (title, check) => {
  const hosted = await hostedBot();
  for (const [path, content] of Object.entries(FILES))
    await hosted.send('PUT', `upload?path=${encodeURIComponent(path)}`, new Uint8Array(Buffer.from(content)));
  const lay = async (change = (sample: string) => sample) => {
    const [, sample = ''] = SECTIONS.find(([name]) => name === title) ?? [];
    // The group in the pattern keeps the names in the result, so after the first part, names and
    // contents alternate. `A`, a line `// Файл menu.js` and `B` give `A`, `menu.js` and `B`, and
    // the loop then takes two at a time.
    const [first, ...files] = change(sample).split(/^\/\/ Файл (\S+)\n/m);
    // Empty when the sample starts with the name of a file, and then `main.js` comes from its own
    // part, if at all.
    if (first) await hosted.write('main.js', first);
    for (let at = 0; at < files.length; at += 2) await hosted.write(files[at], files[at + 1]);
  };
  await lay();
  await check({ ...hosted, lay });
  const { out = '' } = await hosted.term('logs');
  // Finds errors that no message to a person shows. The pattern is broad: an ordinary log line
  // with «мне » would fail as well, because it contains «не ».
  expect(out).not.toMatch(/Error|ошибк|не |нельзя/i);
});

test('the terminal has every command that the reference names', async () => {
  const { term, run } = await hostedBot();
  await run(`bot.storage.set('visits', 3)`);
  const [, lines] = SECTIONS.find(([title]) => title === 'Терминал') ?? [];
  for (const line of (lines ?? '').trim().split('\n')) {
    // Two or more spaces end the command, so one with a single space, like `cd lib`, stays whole.
    const [command] = line.split(/\s{2,}/);
    const { error, out } = await term(command);
    // This test makes no folder `lib`, so that one command must fail. For the others, `error` must
    // be absent.
    expect(error, `${command}: ${out}`).toBe(command === 'cd lib' ? true : undefined);
  }
});
