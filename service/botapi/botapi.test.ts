/*
 * Drives the bot API as its users meet it: people act through HTTP requests, and bots either call
 * callBot within the process or send real requests with their token. Most tests start with born,
 * which makes a bot and gathers its updates in an array; a person then does something, and the
 * newest element shows what the bot was told. What people receive in turn is awaited with hear,
 * which works for those who have called listen. The order of steps matters within a test, since
 * each builds on the chats, roles and queued updates left by the steps before.
 */
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, readlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Bot, BotStats } from '#common/records/bots';
import type { InlineAnswer } from '#common/records/chat';
import type { Chat, Message, ServerFrames } from '#common/types';
import { Refusal } from '../base/refusal';
import { botFor } from '../bots/mine';
import type { BotMessage, BotUpdate } from '../bots/updates';
import { roleFields } from '../duty/roles';
import type { UserRow } from '../people/tables';
import { ban, unban } from '../staff/bans';
import { expectSoundBooks, newcomer, type Person, sampleOf, service, useService } from '../testing';
import { callBot } from '.';
import { METHODS } from './call';
import { withFile } from './files';
import { payLink } from './payments';
import { nextFor, tellBot } from './queue';

useService();

/**
 * Grows with each bot, so that no two in the file ask for the same username: butler_1_bot, then
 * butler_2_bot.
 */
let count = 0;

/** A new bot of this person, with the updates that it gets. */
async function born(owner: Person) {
  const { id } = await owner.post<Bot>('/api/mybots', { name: 'Дворецкий', username: `butler_${++count}_bot` });
  const row = service.db.get('users', id) as UserRow;
  const heard: BotUpdate[] = [];
  // The event isn't tied to one bot, so the id picks out the updates of this one. They are kept in
  // the order in which they were emitted, which every look at the last element relies on.
  service.events.on('bot update', ({ bot, update }) => void (bot.id === id && heard.push(update)));
  // The row goes straight to callBot, so these calls need no token. Parameters are copied, since
  // some tests pass one object to several calls. T is only a cast: nothing checks the shape of the
  // answer.
  const call = <T = BotMessage>(method: string, params: object = {}) => callBot(service, () => row, method, { ...params }) as Promise<T>;
  // message is a function so that it reads the newest update at the time of asking. It gives
  // undefined if that update is of another kind, whatever the cast says.
  return { id, heard, call, message: () => heard.at(-1)?.message as BotMessage };
}

test('a bot answers whoever writes to it, with buttons that it hears of, and writes to nobody first', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const bot = await born(anna);
  const { id: chat } = await anna.post<Chat>('/api/chats/private', { user_id: bot.id });
  // Opening the chat isn't enough: until Anna has said something in it, the bot may not write to
  // her.
  await expect(bot.call('sendMessage', { chat_id: anna.me.id, text: 'Купите слона' })).rejects.toMatchObject({ status: 403 });
  // Bots name a person by the user id, and a group or channel by its negated chat id. A private
  // chat can't be reached by its own negated id, hence 404.
  await expect(bot.call('sendMessage', { chat_id: -chat, text: 'Купите слона' })).rejects.toMatchObject({ status: 404 });
  await anna.say(chat, '/start');
  expect(bot.message()).toMatchObject({
    text: '/start',
    chat: { id: anna.me.id, type: 'private' },
    from: { id: anna.me.id, is_bot: false },
  });

  // The bot's short form of buttons: data must come out as callback_data, and the unknown effect
  // must be dropped, which the exact toEqual below proves.
  const buttons = [
    [
      { text: 'Да', data: 'yes', style: 'success', effect: 'nonsense' },
      { text: 'Сайт', url: 'https://example.org' },
    ],
  ];
  // HTML from the bot is turned into the service's own markup, so the b tag reaches Anna as two
  // asterisks on each side.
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
  // A press belongs to the bot whose button it was. Another bot that knows the id is refused.
  await expect(other.call('answerCallbackQuery', { callback_query_id: press?.id, text: 'Обман' })).rejects.toMatchObject({ status: 400 });
  const answer = { callback_query_id: press?.id, text: 'Ура' };
  // The elements are awaited one after the other, so the first answer is accepted and the second,
  // to the same press, gives false instead of an error.
  expect([await bot.call('answerCallbackQuery', answer), await bot.call('answerCallbackQuery', answer)]).toEqual([true, false]);
  expect(await anna.hear<ServerFrames['bot_answer']>('bot_answer')).toEqual({ bot: 'Дворецкий', text: 'Ура' });
  // An empty list of buttons takes the keyboard away, and people see it as an empty
  // inline_keyboard, not as a missing reply_markup.
  await bot.call('editMessageText', { chat_id: anna.me.id, message_id: seen.id, text: 'Идём!', buttons: [] });
  expect(await anna.hear<Message>('message_edit')).toMatchObject({ text: 'Идём!', reply_markup: { inline_keyboard: [] } });

  // A block outweighs the earlier permission: Anna has written to the bot, yet it is refused
  // again.
  await anna.post(`/api/blocks/${bot.id}`);
  await expect(bot.call('sendMessage', { chat_id: anna.me.id, text: 'Вернись' })).rejects.toMatchObject({ status: 403 });
});

test('in a group a bot does what its administrators let it do, and hears no other bot', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const [bot, other] = [await born(anna), await born(boris)];
  const group = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Дом', is_public: false, members: [boris.me.id, vera.me.id] });
  const place = -group.id;
  // Boris owns this bot and is in the group, but only as a plain member, so he can't bring it in.
  // Anna, who made the group, can.
  expect((await boris.ask('POST', `/api/chats/${group.id}/bots`, { bot_id: other.id })).status).toBe(403);
  await anna.post(`/api/chats/${group.id}/bots`, { bot_id: other.id });
  await anna.post(`/api/chats/${group.id}/bots`, { bot_id: bot.id });
  expect(bot.heard.at(-1)).toMatchObject({ my_chat_member: { chat: { id: place, title: 'Дом' }, new_chat_member: { status: 'member' } } });

  const spam = await vera.say(group.id, 'Казино!');
  const about = { chat_id: place, message_id: bot.message().message_id, user_id: vera.me.id };
  // A bot that is a plain member hears what people say, and the message_id in its update is the
  // service's own message id. The calls below can therefore use it as it is.
  expect(about.message_id).toBe(spam.id);
  // The method's name is passed as the message of expect, so that a failure tells which of the
  // four went through.
  for (const method of ['deleteMessage', 'restrictChatMember', 'banChatMember', 'kickChatMember'])
    await expect(bot.call(method, about), method).rejects.toMatchObject({ status: 403 });
  await expect(bot.call('setChatTitle', { chat_id: place, title: 'Мой дом' })).rejects.toMatchObject({ status: 403 });

  // The same route that added the bot now promotes it. Only two rights are given, so deleting and
  // banning start to work while setChatTitle below stays refused.
  await anna.post(`/api/chats/${group.id}/bots`, {
    bot_id: bot.id,
    admin: true,
    title: 'Сторож',
    rights: { delete_messages: 1, ban_users: 1 },
  });
  expect(bot.heard.at(-1)).toMatchObject({ my_chat_member: { new_chat_member: { status: 'administrator' } } });
  // Marks where the other bot's updates end for now. The slice from here must stay empty after
  // this bot deletes, restricts and writes.
  const before = other.heard.length;
  await bot.call('deleteMessage', about);
  await bot.call('restrictChatMember', { ...about, minutes: 60 });
  // The restriction holds for ordinary requests too: Vera is still a member but can't write for
  // the 60 minutes.
  expect((await vera.ask('POST', `/api/chats/${group.id}/messages`, { type: 'text', text: 'Но казино!' })).status).toBe(403);
  await bot.call('sendMessage', { chat_id: place, text: 'Тише' });
  expect(other.heard.slice(before)).toEqual([]);
  await expect(bot.call('setChatTitle', { chat_id: place, title: 'Мой дом' })).rejects.toMatchObject({ status: 403 });
  // The right to ban doesn't reach the group's creator.
  await expect(bot.call('banChatMember', { ...about, user_id: anna.me.id })).rejects.toMatchObject({ status: 403 });
  await bot.call('banChatMember', { ...about, revoke_messages: true });
  // The same ban is told in two ways: asking about Vera gives kicked, while the update about her
  // leaving says left.
  expect(await bot.call('getChatMember', about)).toMatchObject({ status: 'kicked' });
  expect(bot.heard.at(-1)).toMatchObject({ chat_member: { new_chat_member: { status: 'left' } } });
  await expect(other.call('sendMessage', { chat_id: -1, text: 'Чужие' })).rejects.toMatchObject({ status: 404 });
});

/** A call from the bot's own server. */
const over = async <T>(token: string, method: string, params: object | FormData = {}) => {
  const form = params instanceof FormData;
  // For a form, fetch sets the Content-Type itself, because it has to include the boundary between
  // the parts. Setting it here would make the body unreadable.
  const headers = form ? undefined : { 'Content-Type': 'application/json' };
  const answer = await fetch(`${service.url}/bot${token}/${method}`, {
    method: 'POST',
    headers,
    body: form ? params : JSON.stringify(params),
  });
  return (await answer.json()) as { ok: boolean; result: T; description?: string };
};
/**
 * The offset is the id of the first update wanted. With a timeout of 0 the answer comes at once; a
 * larger one lets the request wait for something to happen.
 */
const news = (token: string, offset: number, timeout = 0) => over<BotUpdate[]>(token, 'getUpdates', { offset, timeout });

test('in a channel a bot puts its buttons under the posts of others, and hears who presses them', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const bot = await born(anna);
  const channel = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Новости', is_public: true, username: 'bot_news' });
  // Called again later with more rights, so each call names the full set and not just what is new.
  const add = (rights: object) => anna.post(`/api/chats/${channel.id}/bots`, { bot_id: bot.id, admin: true, rights });
  // A channel takes a bot only as an administrator; without admin the request is refused.
  expect((await anna.ask('POST', `/api/chats/${channel.id}/bots`, { bot_id: bot.id })).status).toBe(400);
  await add({ post_messages: 1 });
  // An array in toMatchObject must also have the same length, so this proves that the refused
  // attempt above told the bot nothing.
  expect(bot.heard).toMatchObject([{ my_chat_member: { new_chat_member: { status: 'administrator' } } }]);
  const { id } = await anna.say(channel.id, 'Пост');
  const { channel_post: post } = bot.heard.at(-1) as BotUpdate;
  expect(post).toMatchObject({ message_id: id, text: 'Пост', chat: { username: 'bot_news' } });
  // A public channel can be named by its username with an @ instead of the negated id.
  const buttons = { chat_id: '@bot_news', message_id: id, buttons: [[{ text: '👍', data: 'like' }]] };
  // The post is Anna's. The right to post doesn't cover changing the posts of others; that takes
  // edit_messages, given next.
  await expect(bot.call('editMessageReplyMarkup', buttons)).rejects.toMatchObject({ status: 403 });
  await add({ post_messages: 1, edit_messages: 1 });
  await bot.call('editMessageReplyMarkup', buttons);
  await boris.post(`/api/chats/${channel.id}/join`);
  await boris.post(`/api/messages/${id}/callback`, { data: 'like' });
  expect(bot.heard.at(-1)).toMatchObject({ callback_query: { data: 'like', from: { id: boris.me.id } } });
  const own = await bot.call('sendMessage', { chat_id: '@bot_news', text: 'Свой' });
  // Whatever name the bot used for the channel, the answer carries the negated id.
  expect(own.chat.id).toBe(-channel.id);

  // Another bot adds a mini-app to the post: the page gets launch data signed for that other bot.
  const second = await born(boris);
  await anna.post(`/api/chats/${channel.id}/bots`, { bot_id: second.id, admin: true, rights: { edit_messages: 1 } });
  const url = 'https://second.example/';
  await second.call('editMessageReplyMarkup', {
    chat_id: '@bot_news',
    message_id: own.message_id,
    buttons: [[{ text: 'Играть', webApp: url }]],
  });
  const open = async (bot_id: number) => (await boris.ask('POST', '/api/webapp/open', { bot_id, url, chat_id: channel.id })).status;
  // The post was sent by the first bot, but the button was put there by the second, and only the
  // one who put it can have its page opened.
  expect([await open(bot.id), await open(second.id)]).toEqual([403, 200]);

  // A private chat has to exist before the bot is deleted, so that both kinds of leftovers can be
  // checked: posts in a channel and a conversation with nobody at the other end.
  const talk = await boris.post<Chat>('/api/chats/private', { user_id: bot.id });
  await boris.say(talk.id, 'Привет');
  await bot.call('sendMessage', { chat_id: boris.me.id, text: 'Здравствуйте' });
  await anna.ask('DELETE', `/api/mybots/${bot.id}`);
  // Deleting a bot keeps what it has written; only the sender's name changes.
  expect(await boris.get<Message[]>(`/api/chats/${channel.id}/messages`)).toContainEqual(
    expect.objectContaining({ text: 'Свой', sender: expect.objectContaining({ name: 'Удалённый бот' }) }),
  );
  expect((await boris.chat(talk.id)).write_restricted, 'nobody is there to read').toBe(true);
  await expect(boris.say(talk.id, 'Ау')).rejects.toThrow('403');
});

test('a ban reaches the bots: those of whoever is banned, and one alone', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const bot = await born(anna);
  const { id } = await boris.post<Chat>('/api/chats/private', { user_id: bot.id });
  // Gives three answers at once: whether the bot hears a person, the status that its token gets
  // over HTTP, and whether it can write.
  const works = async (text: string) => {
    await boris.say(id, text);
    // Nothing arrives while the ban lasts, so the last update is then an older one. This can be
    // told by the text only because neighbouring calls use different ones: after Три, a lost Два
    // leaves Три at the end.
    const hears = bot.heard.at(-1)?.message?.text === text;
    // The token is taken from the database directly, so that no request by a banned owner is
    // needed for it.
    const { token } = service.db.transaction(() => botFor(service, service.db.get('users', bot.id) as UserRow));
    const status = (await fetch(`${service.url}/bot${token}/getMe`)).status;
    // Turns a refusal into false, so that it can be compared along with the other two.
    return [
      hears,
      status,
      await bot.call('sendMessage', { chat_id: boris.me.id, text: 'Ответ' }).then(
        () => true,
        () => false,
      ),
    ];
  };
  // ban and unban want the row of a staff member who acts, so Boris gets the role of an
  // administrator first.
  const staff = service.db.change('users', service.db.get('users', boris.me.id) as UserRow, roleFields('admin'));
  expect(await works('Раз')).toEqual([true, 200, true]);
  // First the owner is banned and then the bot alone. Both must silence the bot completely, and
  // lifting the ban must bring everything back.
  for (const who of [anna.me.id, bot.id]) {
    const row = service.db.get('users', who) as UserRow;
    ban(service, staff, row, 'Спам');
    expect(await works('Два')).toEqual([false, 403, false]);
    unban(service, staff, row);
    expect(await works('Три')).toEqual([true, 200, true]);
  }
});

test('people ask a bot from other conversations, and send what it has found', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const bot = await born(anna);
  const { username } = await anna.get<Bot>(`/api/mybots/${bot.id}`);
  const { id: chat } = await anna.chatWith(boris);
  const path = `/api/inline?bot=${username}&q=${encodeURIComponent('Кот')}&chat_id=${chat}`;
  // The bot exists, but its inline mode is off until the PATCH below, and until then it can't be
  // found here.
  expect((await anna.ask('GET', path)).status).toBe(404);
  await anna.ask('PATCH', `/api/mybots/${bot.id}`, { inline: true, inline_placeholder: 'Кого найти?' });
  // Not awaited on purpose: the request stays open until the bot answers, and that happens only
  // further down. Waiting here would hold up the answer itself.
  const asked = anna.get<InlineAnswer>(path);
  // The request is still on its way when this runs, so the update is polled for and then read
  // again for its query id.
  const { inline_query: query } = await expect
    .poll(() => bot.heard.at(-1))
    .toMatchObject({ inline_query: { query: 'Кот' } })
    .then(() => bot.heard.at(-1) as BotUpdate);
  // A loose result as scripts send it: the number 7 becomes the string '7', and the missing type
  // becomes article. The message itself isn't shown to Anna among the results, which the exact
  // comparison confirms.
  const results = [{ id: 7, title: 'Васька', input_message_content: { message_text: '*Мяу*', parse_mode: 'Markdown' } }];
  await bot.call('answerInlineQuery', { inline_query_id: query?.id, results });
  const { query_id, placeholder, results: shown } = await asked;
  expect([placeholder, shown]).toEqual(['Кого найти?', [{ id: '7', type: 'article', title: 'Васька' }]]);
  const choice = { query_id, result_id: '7', chat_id: chat };
  // Results belong to whoever asked. Boris is in the same chat and knows both ids, yet for him
  // there is nothing to send.
  expect((await boris.ask('POST', '/api/inline/send', choice)).status).toBe(404);
  await anna.post('/api/inline/send', choice);
  // In the bot's Markdown single asterisks mean bold, which the service writes with double ones.
  expect(await boris.hear<Message>('message', ({ via_bot }) => !!via_bot)).toMatchObject({ text: '**Мяу**', via_bot: { username } });
});

test('a bot on a server of its own asks for its news, or has it sent; what it has is told once', async () => {
  const anna = await (await newcomer()).listen();
  const bot = await born(anna);
  const { token } = await anna.get<Bot>(`/api/mybots/${bot.id}`);
  // A token begins with the bot's id, which isn't secret; a wrong rest gives 401.
  expect(await over(`${bot.id}:guess`, 'getMe')).toMatchObject({ ok: false, error_code: 401 });
  expect(await over(token, 'getMe')).toMatchObject({ ok: true, result: { id: bot.id, is_bot: true } });

  const { id: chat } = await anna.post<Chat>('/api/chats/private', { user_id: bot.id });
  // The request starts before there is any news and isn't awaited yet, so the next message has to
  // wake it up.
  const waits = news(token, 0, 30);
  await anna.say(chat, 'Раз');
  const { result } = await waits;
  expect(result.map(({ message }) => message?.text)).toEqual(['Раз']);
  const { id: asked } = await anna.say(chat, 'Два');
  // Handing an update over doesn't remove it: Раз has been received but still counts, hence 2.
  expect(await anna.get(`/api/mybots/${bot.id}`)).toMatchObject({ pending_updates: 2 });
  // An offset one past the first update confirms that one, so just Два is left. Два itself is
  // never confirmed, and the webhook below will get it again.
  expect((await news(token, result[0].update_id + 1)).result.map(({ message }) => message?.text)).toEqual(['Два']);

  const form = new FormData();
  form.set('chat_id', String(anna.me.id));
  // Every field of a form is a string, and some hold JSON. This caption would parse as an array,
  // but it must arrive as the text that it is.
  form.set('caption', '[1]');
  // Here the string is meant as JSON, and a button given as a bare string turns into an object
  // with text.
  form.set('reply_markup', '{"keyboard":[["Ещё"]]}');
  form.set(
    'photo',
    new Blob([Buffer.from('R0lGODlhAwAFAAAAACH5BAEAAAAALAAAAAADAAUAAAIAOw==', 'base64')], { type: 'image/gif' }),
    'dot.gif',
  );
  // The id comes as a string too and still has to find the message.
  form.set('reply_to_message_id', String(asked));
  expect(await over(token, 'sendPhoto', form)).toMatchObject({ ok: true });
  expect(await anna.hear<Message>('message', ({ type }) => type === 'image')).toMatchObject({
    text: '[1]',
    reply_to: { id: asked },
    media: { w: 3, h: 5, mime: 'image/gif' },
    reply_markup: { keyboard: [[{ text: 'Ещё' }]] },
  });

  const photo = new File([sampleOf('image/png')], 'a.png');
  // Both uploads run at the same time, so neither can rely on the other having finished. They must
  // still end with the same description of the photo.
  const both = [1, 2].map(() => bot.call('sendPhoto', { chat_id: anna.me.id, photo }));
  expect(new Set((await Promise.all(both)).map((message) => JSON.stringify(message.photo))).size).toBe(1);

  const taken: string[] = [];
  // So many requests get a 500 before the server starts to accept. With 1, the first request sees
  // 1 and fails, the next sees 0 and succeeds.
  let fails = 1;
  const server = createServer((request, response) => {
    let body = '';
    request.on('data', (part) => void (body += part));
    request.on('end', () => {
      const ok = fails-- <= 0;
      // Only accepted updates are noted. One without a message text is noted as test.
      if (ok) taken.push((JSON.parse(body) as BotUpdate).message?.text ?? 'test');
      response.writeHead(ok ? 200 : 500).end();
    });
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens; the
  // address is therefore read after this.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => void server.close());
  const at = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  await anna.ask('PATCH', `/api/mybots/${bot.id}`, { webhook: `http://${at}/hook` });
  // An address on the local machine isn't reached by default: the error speaks of the internet,
  // and there is no status of any server.
  expect(await anna.post(`/api/mybots/${bot.id}/webhook/test`)).toMatchObject({ ok: false, error: expect.stringContaining('интернет') });
  // Names the one host and port that webhooks may now reach in spite of that. The variable belongs
  // to the whole process, so it is removed when the test ends.
  process.env.BOTS_REACH = at;
  onTestFinished(() => void delete process.env.BOTS_REACH);
  // Now the server is reached and spends its one failure, and its status 500 is passed on to the
  // owner.
  expect(await anna.post(`/api/mybots/${bot.id}/webhook/test`)).toMatchObject({ ok: false, status: 500 });
  expect((await news(token, 0)).ok, 'the webhook has them').toBe(false);
  // One more failure, so that a delivery has to be repeated. The list below shows that nothing is
  // lost, doubled or put out of order by it.
  fails = 1;
  await anna.say(chat, 'Три');
  // The long timeout leaves room for the pause before a repeated delivery.
  await expect.poll(() => taken, { timeout: 20_000 }).toEqual(['Два', 'Три']);
  expect(await anna.post(`/api/mybots/${bot.id}/webhook/test`)).toMatchObject({ ok: true, status: 200 });
  await expect.poll(async () => (await anna.get<Bot>(`/api/mybots/${bot.id}`)).pending_updates).toBe(0);
});

test('the documentation names every method, and its first bot answers', async () => {
  const page = await (await fetch(`${service.url}/docs`)).text();
  // Picks names in camel case only: sendMessage matches, while a parameter such as chat_id
  // doesn't.
  const named = [...page.matchAll(/<code>([a-z]+[A-Z]\w+)<\/code>/g)].map(([, name]) => name);
  // Sets are compared both ways, so a method without documentation fails as well as a documented
  // one that doesn't exist. getUpdates is added by hand because METHODS doesn't hold it.
  expect(new Set(named)).toEqual(new Set([...Object.keys(METHODS), 'getUpdates']));
  const anna = await (await newcomer()).listen();
  const { id } = await born(anna);
  // The example is run exactly as it stands in the page's source. HTML entities aren't decoded, so
  // it has to do without characters that need escaping.
  const [, text] = /<code id="first">([\s\S]*?)<\/code>/.exec(page) ?? [];
  const { token } = await anna.get<Bot>(`/api/mybots/${id}`);
  // The script runs in a Node process of its own and gets only TOKEN as its environment. Its
  // output goes to that of the tests, where its errors can be seen.
  const bot = spawn(process.execPath, ['--input-type=module', '-e', text], { env: { TOKEN: token }, stdio: 'inherit' });
  // The script isn't expected to end by itself, so it is stopped even if the test fails.
  onTestFinished(() => void bot.kill());
  const chat = await anna.post<Chat>('/api/chats/private', { user_id: id });
  await anna.say(chat.id, 'Привет');
  expect(await anna.hear<Message>('message', ({ sender }) => sender?.id === id)).toMatchObject({ text: 'Вы написали: Привет' });
});

test('whoever pays a bot pays its owner, and the bot hears what for', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const bot = await born(anna);
  const { id: chat } = await boris.post<Chat>('/api/chats/private', { user_id: bot.id });
  await boris.say(chat, 'Сколько?');
  const ask = { chat_id: boris.me.id, title: 'Чай', amount: 30, payload: 'tea-7' };
  await expect(bot.call('sendInvoice', ask), 'nobody has voted for it').rejects.toMatchObject({ status: 403 });
  // Adds the votes straight to the table. The same invoice that was refused above then goes
  // through.
  service.db.add('boosts', { bot_id: bot.id, count: 5 });
  const { message_id } = await bot.call('sendInvoice', ask);
  const seen = await boris.hear<Message>('message', ({ type }) => type === 'invoice');
  // The payload is meant for the bot alone, so the whole message is searched for it, whichever
  // field might carry it.
  expect(JSON.stringify(seen)).not.toContain('tea-7');
  const balance = async (who: Person) => (await who.get<{ balance: number }>('/api/wallet')).balance;
  // The balance is compared with this one, so the test doesn't depend on what a newcomer starts
  // with: 30 more after the first payment and 60 after the second.
  const before = await balance(anna);
  await boris.post(`/api/invoices/${message_id}/pay`);
  expect(bot.message()).toMatchObject({ successful_payment: { total_amount: 30, invoice_payload: 'tea-7' }, chat: { id: boris.me.id } });
  expect(await balance(anna)).toBe(before + 30);

  const vera = await newcomer();
  const link = await bot.call<string>('createInvoiceLink', { ...ask, payload: 'link' });
  // The last part of the link is what payLink looks it up by. Vera pays without ever having opened
  // a chat with the bot.
  service.db.transaction(() => payLink(service, link.split('/').at(-1) as string, service.db.get('users', vera.me.id) as UserRow));
  expect(bot.message()).toMatchObject({ successful_payment: { invoice_payload: 'link' }, from: { id: vera.me.id } });
  // Having paid is enough for the bot to write to her, though she has said nothing to it.
  await bot.call('sendMessage', { chat_id: vera.me.id, text: 'Спасибо!' });
  expect(await balance(anna)).toBe(before + 60);
  expectSoundBooks(service.db);

  // Even after thousands of updates, those about payments aren't lost.
  const row = service.db.get('users', bot.id) as UserRow;
  // The queue is flooded with empty updates in one transaction, which is far quicker than 10,001
  // separate ones.
  service.db.transaction(() => {
    for (let at = 0; at < 10_001; at++) tellBot(service, row, {});
  });
  // The bot heard Сколько? before either payment, yet the first update left is the payment tea-7:
  // ordinary ones were dropped and both payments were kept, in their order.
  const first = nextFor(service, bot.id, 0);
  const second = nextFor(service, bot.id, first?.id ?? 0);
  expect([first, second].map((one) => one?.body.message?.successful_payment?.invoice_payload)).toEqual(['tea-7', 'link']);

  const button = await bot.call('sendMessage', { chat_id: boris.me.id, text: 'Жмите', buttons: [[{ text: 'Да', data: 'yes' }]] });
  // All 60 presses are started together, to go over the limit on presses. The check asks only that
  // some are refused, not how many.
  const presses = Array.from({ length: 60 }, () => boris.ask('POST', `/api/messages/${button.message_id}/callback`, { data: 'yes' }));
  expect((await Promise.all(presses)).map(({ status }) => status)).toContain(429);
});

test('a broadcast reaches those who use the bot, once, and the figures count them', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const bot = await born(anna);
  const path = `/api/mybots/${bot.id}`;
  const body = { text: '**Скидки**', buttons: [[{ text: 'Смотреть', url: 'https://example.org', style: 'primary' }]], key: 'once' };
  // Nobody has written to the bot yet, so there is no one to send to. Another key is used, so that
  // once is still fresh for the real broadcast.
  expect((await anna.ask('POST', `${path}/broadcast`, { ...body, key: 'early' })).status).toBe(400);
  for (const user of [boris, vera]) {
    const { id } = await user.post<Chat>('/api/chats/private', { user_id: bot.id });
    await user.say(id, '/start');
  }
  // Vera has used the bot but now blocks it. She must stay in the figures and yet be left out of
  // the broadcast.
  await vera.post(`/api/blocks/${bot.id}`);
  expect((await boris.ask('POST', `${path}/broadcast`, body)).status).toBe(404);
  await anna.post(`${path}/broadcast`, body);
  // The same request with the same key, as after a lost answer. The list below must still have a
  // single broadcast.
  await anna.post(`${path}/broadcast`, body);
  expect(await boris.hear<Message>('message', ({ text }) => text === '**Скидки**')).toMatchObject({
    reply_markup: { inline_keyboard: [[{ text: 'Смотреть', url: 'https://example.org', style: 'primary' }]] },
  });
  // Sending goes on after the request has been answered, hence the polling. Skipped is 0 because
  // Vera was never among the recipients, so total is 1 as well.
  await expect.poll(() => anna.get(`${path}/broadcasts`)).toMatchObject([{ status: 'done', total: 1, sent: 1, skipped: 0 }]);
  const stats = await anna.get<BotStats>(`${path}/stats`);
  // Vera counts in total and in blocked but not in reachable. The two messages are the two /start;
  // what the bot sent isn't counted.
  expect(stats).toMatchObject({ total: 2, today: 2, reachable: 1, blocked: 1, wau: 2, mau: 2, new_30: 2, messages_30: 2 });
  expect(stats.series).toHaveLength(30);
  // The series has one entry for each of 30 days, and today's comes last.
  expect(stats.series.at(-1)).toMatchObject({ active: 2, new: 2, messages: 2 });
});

/** Wrong values that a script may send. */
const WRONG: unknown[] = [null, true, -1, 'слово', [null], [[7]], { toString: 1 }, { url: 7 }, { inline_keyboard: [[{ text: 1 }]] }];

test('whatever a bot says, it is done or refused, and never fails', async () => {
  const anna = await newcomer();
  const bot = await born(anna);
  service.db.add('boosts', { bot_id: bot.id, count: 5 });
  const { id: chat } = await anna.post<Chat>('/api/chats/private', { user_id: bot.id });
  await anna.say(chat, 'Привет');
  const { message_id } = await bot.call('sendMessage', { chat_id: anna.me.id, text: 'И вам' });
  // One object with fields for all methods at once; each method reads those that it needs. Not
  // everything in it can succeed, since ids such as 'a' belong to nothing, but a refusal is a good
  // outcome here.
  const right = {
    chat_id: anna.me.id,
    user_id: anna.me.id,
    message_id,
    text: 'Да',
    caption: 'Да',
    title: 'Да',
    amount: 5,
    question: 'Да?',
    options: ['Да', 'Нет'],
    latitude: 1,
    longitude: 2,
    commands: [{ command: 'a' }],
    name: 'Бот',
    description: '',
    menu_button: {},
    action: 'typing',
    url: '',
    results: [],
    photo: new File(['a'], 'a.png'),
    reply_markup: {},
    buttons: [[{ text: 'Да', data: 1 }]],
    minutes: 5,
    theme: 'a',
    permissions: {},
    parse_mode: 'HTML',
    reply_to_message_id: message_id,
    reply_parameters: {},
    message_thread_id: 0,
    callback_query_id: 'a',
    inline_query_id: 'a',
  };
  const row = service.db.get('users', bot.id) as UserRow;
  const faults = new Set<string>();
  const refused = (error: unknown) => expect(error).toBeInstanceOf(Refusal);
  const run = async (method: string, said: object) => {
    // Files are prepared before the transaction, as this has to be awaited. A refusal here rejects
    // run itself, which is why the loop below has a catch of its own.
    const params = await withFile(service, row, method, { ...said });
    const read = new Set<string>();
    // Notes each parameter that the method reads. add returns the set, which is truthy, so the
    // value always follows.
    const seen = new Proxy(params, { get: (all, name: string) => read.add(name) && all[name] });
    // Undoes each call, so that the next one finds the same data.
    const undone = new Refusal(200, '');
    // Starting from a resolved promise turns anything thrown at once into a rejection, so that a
    // single catch gets it.
    const error = await Promise.resolve()
      .then(() =>
        service.db.transaction(() => {
          METHODS[method]({ service, bot: row, params: seen });
          throw undone;
        }),
      )
      .catch((error) => error);
    // A method that succeeds ends in undone, which is a Refusal too, so only unexpected errors
    // remain. They are collected instead of thrown, and one run shows them all.
    if (!(error instanceof Refusal)) faults.add(`${method} ${JSON.stringify(said).slice(0, 200)}: ${error}`);
    return read;
  };
  // The first run tells which fields the method reads, and each of them is then replaced by every
  // wrong value in turn. A method that reads two fields runs 1 + 2 × 9 = 19 times.
  for (const method of Object.keys(METHODS))
    for (const field of await run(method, right)) for (const wrong of WRONG) await run(method, { ...right, [field]: wrong }).catch(refused);
  expect([...faults]).toEqual([]);
});

// Open files are listed through /proc, which not every system has; elsewhere the test is skipped.
test.skipIf(!existsSync('/proc/self/fd'))('a file that a bot sends again and again lies here once, and stays open nowhere', async () => {
  const { id } = await born(await newcomer());
  const row = service.db.get('users', id) as UserRow;
  const path = join(service.folder, 'price.txt');
  writeFileSync(path, 'Чай 50 ₽');
  const sent = new Set<string>();
  // The last argument turns the name that the bot gave into a path on the disk. Twenty sendings
  // must give one and the same description.
  for (let at = 0; at < 20; at++)
    sent.add(JSON.stringify(await withFile(service, row, 'sendDocument', { document: 'price.txt' }, () => path)));
  expect(sent.size).toBe(1);
  const links = readdirSync('/proc/self/fd').map((one) => {
    // The listing includes the descriptor that was used to read the folder itself. It is closed by
    // now, so reading its link fails and must not end the test.
    try {
      return readlinkSync(`/proc/self/fd/${one}`);
    } catch {
      return '';
    }
  });
  expect(links).not.toContain(path);
});
