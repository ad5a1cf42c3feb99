/*
 * Tests the import through the HTTP interface of a running service, as a client would use it. An
 * export is uploaded, `/api/import/parse` reads it and returns a token, and `/api/import/run` uses
 * this token. With a peer, the run only sends a request, and the history moves when the peer
 * accepts it; without one, a new chat is made at once. The tests then compare the pages, which are
 * sorted from old to new, and check that what existed before still works.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Chat, FoundMessage, HistoryLine, Message, Notice, UploadResult } from '#common/types';
import { writeZip } from '#common/zip/write';
import { newcomer, type Person, service, useService } from '../testing';

useService();

/**
 * The answer to a parse. For a whole account it has `choose` instead, and a second parse with
 * `chat_index` then picks one of these chats.
 */
interface Parsed {
  token: string;
  source: string;
  title: string;
  count: number;
  media: number;
  missing: number;
  first_date: number;
  authors: { key: string; name: string; count: number; me: boolean }[];
  choose?: { index: number; name: string; count: number; type: string }[];
}

async function upload(person: Person, name: string, content: BodyInit): Promise<string> {
  const answer = await fetch(`${service.url}/api/upload?name=${encodeURIComponent(name)}`, {
    method: 'PUT',
    body: content,
    headers: { Authorization: `Bearer ${person.token}` },
  });
  return ((await answer.json()) as UploadResult).url;
}

/**
 * Returns the status together with the body, so that refusals can be checked too. Each call
 * uploads the content anew and so gets its own token.
 */
async function parse(person: Person, name: string, content: BodyInit, more: object = {}) {
  return person.ask<Parsed>('POST', '/api/import/parse', { url: await upload(person, name, content), name, ...more });
}

/**
 * `atob` returns a string with one character for each byte, which becomes real bytes here. The
 * first test compares them with the imported picture, so they must come through unchanged.
 */
const PIXEL = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='),
  (sign) => sign.charCodeAt(0),
);

/**
 * Noon UTC on a day of May 2020, since months count from 0: `at(3)` is 3 May, 12:00.
 */
const at = (day: number) => Date.UTC(2020, 4, day, 12);
/**
 * The id is also the day, so a higher id means a later message. `more` comes last and can replace
 * the date, as the album test does.
 */
const line = (id: number, who: 1 | 2, text: unknown, more: object = {}) => ({
  id,
  type: 'message',
  date_unixtime: String(at(id) / 1000),
  from: ['Лёша', 'Марина'][who - 1],
  from_id: `user${who}`,
  text,
  ...more,
});

/**
 * Six entries, of which five count, since the pinning is not imported. User 1 has the messages 1,
 * 5 and 6, user 2 has 3 and 4. The picture is the one file that exists, and the voice message is
 * the one that is missing.
 */
const HISTORY = {
  name: 'Марина',
  type: 'personal_chat',
  id: 2,
  messages: [
    line(1, 1, 'Едем на Ладогу?'),
    { id: 2, type: 'service', action: 'pin_message', date_unixtime: '1588420800', actor: 'Лёша', actor_id: 'user1', text: '' },
    line(3, 2, ['Да! ', { type: 'bold', text: 'Палатка' }, ' моя #поход'], {
      reply_to_message_id: 1,
      reactions: [{ type: 'emoji', emoji: '🔥', count: 1, recent: [{ from_id: 'user1' }] }],
    }),
    line(4, 2, 'Вот тут', { photo: 'photos/Линейка.png', width: 800, height: 600 }),
    line(5, 1, '', {
      file: '(File not included. Change data exporting settings to download.)',
      media_type: 'voice_message',
      duration_seconds: 7,
    }),
    line(6, 1, 'Ещё помнишь?', { forwarded_from: 'Дед Мороз' }),
  ],
};

/**
 * The history names its picture without the folder `Export/`, so the import must find out where
 * the export begins inside the archive.
 */
const archive = (history: unknown = HISTORY) =>
  writeZip(
    [
      ['Export/result.json', JSON.stringify(history)],
      // macOS writes "й" as two characters.
      ['Export/photos/Линейка.png'.normalize('NFD'), PIXEL],
    ],
    'application/zip',
  );

const pageOf = (person: Person, chat: number) => person.get<Message[]>(`/api/chats/${chat}/messages`);

test('a history comes into the private chat once the other one agrees, each message in the place of its time', async () => {
  const [lesha, marina] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id: chat } = await lesha.chatWith(marina);
  // A reply, a pin and two read marks exist before the import. Ids follow the order of the page,
  // so older messages that are put in front change the ids of these, and the end of the test
  // checks that each reference still finds its message.
  const hello = await lesha.say(chat, 'Теперь я здесь');
  const answer = await marina.say(chat, 'И я!', { reply_to: hello.id });
  await marina.post(`/api/chats/${chat}/pin`, { message_id: answer.id });
  await lesha.post(`/api/chats/${chat}/read`, { message_id: answer.id });
  await marina.post(`/api/chats/${chat}/read`, { message_id: answer.id });

  const { body } = await parse(lesha, 'export.zip', await archive());
  expect(body).toMatchObject({
    source: 'telegram',
    title: 'Марина',
    count: 5,
    media: 1,
    missing: 1,
    first_date: at(1),
    media_in_archive: true,
  });
  expect(body.authors).toEqual([
    { key: 'user1', name: 'Лёша', count: 3, me: true },
    { key: 'user2', name: 'Марина', count: 2, me: false },
  ]);
  // `peer_key` tells which author of the export is Marina, and `me` which one is Lesha. The chat
  // is the one that they have already.
  const run = await lesha.post<{ chat: Chat; pending: boolean }>('/api/import/run', {
    token: body.token,
    me: ['user1'],
    peer_id: marina.me.id,
    peer_key: 'user2',
    title: 'x',
  });
  expect(run).toMatchObject({ chat: { id: chat }, pending: true, imported: 5, media: 1 });
  const request = await marina.hear<Message<'import_req'>>('message', ({ type }) => type === 'import_req');
  expect(request.media).toMatchObject({ req_id: request.id, source: 'telegram', count: 5, status: 'pending' });
  // The two greetings and the request: nothing is imported before she agrees.
  expect(await pageOf(marina, chat)).toHaveLength(3);
  // Lesha can see the request but can't accept it himself. Someone from outside the chat gets the
  // same answer as for a request that doesn't exist.
  expect((await lesha.ask('POST', `/api/import/requests/${request.id}/accept`)).status).toBe(403);
  expect((await (await newcomer()).ask('POST', `/api/import/requests/${request.id}/accept`)).status).toBe(404);

  // Marina can read the history before she agrees, since it may have words that she never wrote.
  const { items } = await marina.get<{ items: HistoryLine[] }>(`/api/import/requests/${request.id}/messages`);
  // The names are those of the accounts and not of the export, and `mine` is seen from Marina's
  // side.
  expect(items.map(({ name, mine, text }) => [name, mine, text]).slice(0, 2)).toEqual([
    [lesha.me.name, false, 'Едем на Ладогу?'],
    [marina.me.name, true, 'Да! **Палатка** моя #поход'],
  ]);

  await marina.post(`/api/import/requests/${request.id}/accept`);
  expect(await lesha.hear<Notice>('notify')).toMatchObject({ kind: 'import_done', title: 'История перенесена' });
  await lesha.hear('chat_reload');
  const page = await pageOf(marina, chat);
  // Five imported messages, then the two greetings, then the request with its empty text. Own
  // messages have no `imported` field, hence the default.
  expect(page.map(({ text, sender, imported = false }) => [text, sender?.id, imported])).toEqual([
    ['Едем на Ладогу?', lesha.me.id, true],
    ['Да! **Палатка** моя #поход', marina.me.id, true],
    ['Вот тут', marina.me.id, true],
    ['🎤 Голосовое сообщение — нет в экспорте', lesha.me.id, true],
    ['Ещё помнишь?', lesha.me.id, true],
    ['Теперь я здесь', lesha.me.id, false],
    ['И я!', marina.me.id, false],
    ['', lesha.me.id, false],
  ]);
  // Copies also show that the message was imported, and reports about it go to the importer.
  const { id: notes } = await lesha.chatWith(lesha);
  const copyOf = async ({ id }: Message) => (await lesha.post<Message[]>(`/api/messages/${id}/forward`, { chat_ids: [notes] }))[0];
  const copies = [await copyOf(page[1]), await copyOf(page[4])];
  // A copy of a copy: the word for the import must not be added a second time.
  copies.push(await copyOf(copies[1]));
  expect(copies.map(({ forward_from }) => forward_from)).toEqual([
    { name: `${marina.me.name} · импорт` },
    { name: 'Дед Мороз · импорт' },
    { name: 'Дед Мороз · импорт' },
  ]);
  // Marina is the sender of this message, but Lesha imported it, so his report would be about
  // himself.
  expect((await lesha.ask('POST', '/api/reports', { kind: 'message', id: page[1].id, reason: 'spam' })).status).toBe(400);
  // The authors of the reply and the reaction are found by their keys in the export: `user1` has
  // become Lesha's account.
  expect(page[1]).toMatchObject({
    created_at: at(3),
    reply_to: { id: page[0].id, text: 'Едем на Ладогу?' },
    reactions: [{ emoji: '🔥', users: [lesha.me.id] }],
  });
  expect(page[2]).toMatchObject({ type: 'image', media: { w: 800, h: 600, mime: 'image/png' } });
  expect(page[4].forward_from).toEqual({ name: 'Дед Мороз' });
  const picture = await fetch(service.url + (page[2].media as { url: string }).url);
  expect(new Uint8Array(await picture.arrayBuffer())).toEqual(PIXEL);

  // The earlier messages got new ids, and everything that refers to them has followed.
  expect(page[6].reply_to).toMatchObject({ id: page[5].id, text: 'Теперь я здесь' });
  // The request has moved as well, and the id inside its media must be the new one.
  expect(page[7].media).toMatchObject({ status: 'done', req_id: page[7].id });
  // The import moves the read marks to its newest message at least, so none of the five counts as
  // unread.
  expect(await lesha.chat(chat)).toMatchObject({ unread: 0, pinned_message: { id: page[6].id }, last_message: { id: page[7].id } });
  // One word is from an imported message and one from an earlier one. The search must know both
  // under their present ids.
  expect(await marina.get<FoundMessage[]>('/api/search/messages?q=палатка')).toMatchObject([{ id: page[1].id }]);
  expect(await marina.get<FoundMessage[]>('/api/search/messages?q=теперь')).toMatchObject([{ id: page[5].id }]);
  expect(await marina.get('/api/hashtags/search?scope=chat&tag=поход&chat_id='.concat(String(chat)))).toMatchObject({
    items: [{ id: page[1].id }],
  });
  expect((await marina.ask('POST', `/api/import/requests/${page[7].id}/accept`)).body.error).toBe('Этот запрос уже закрыт');
  // The unpacked export is deleted once the import is done.
  expect(readdirSync(join(service.folder, 'imports'))).toEqual([]);
  // New messages must go on after the highest id, also after the import has given out new ones.
  expect((await marina.say(chat, 'Как хорошо')).id).toBeGreaterThan(page[7].id as number);
});

test('a second history goes between the messages of the first; what was cleared or not read stays as it was', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  // Imports a text into the chat and accepts it. The request is the newest message at that moment,
  // which is how it is found.
  const bring = async (text: string) => {
    const { body } = await parse(anna, 'WhatsApp Chat with Boris.txt', text);
    await anna.post('/api/import/run', { token: body.token, me: ['Anna'], peer_id: boris.me.id, peer_key: 'Boris', title: 'x' });
    const request = (await pageOf(boris, chat)).at(-1) as Message;
    await boris.post(`/api/import/requests/${request.id}/accept`);
  };
  await bring('01.02.2020, 10:00 - Anna: один\n03.02.2020, 10:00 - Boris: три\n13.02.2020, 10:00 - Anna: пять');
  // Hides the first history and its request from Anna, but not from Boris.
  await anna.post(`/api/chats/${chat}/clear`);
  await boris.say(chat, 'новое');
  await bring('02.02.2020, 10:00 - Anna: два\n14.02.2020, 10:00 - Boris: шесть');
  // The second history doesn't go strictly by date: `два` is of 2 February but comes after `три`
  // of 3 February. It stands behind all that Anna cleared and before `новое`, so she sees it whole
  // while the cleared part stays hidden.
  expect((await pageOf(anna, chat)).map(({ text }) => text)).toEqual(['два', 'шесть', 'новое', '']);
  expect((await pageOf(boris, chat)).map(({ text }) => text)).toEqual(['один', 'три', 'пять', '', 'два', 'шесть', 'новое', '']);
  // This is `новое`. The read mark moves only up to the newest imported message, which stands
  // before it.
  expect((await anna.chat(chat)).unread).toBe(1);
});

test('what was sent, bought and begun before stays what it was, also for a device that knows the earlier numbers', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  // Returns the id that the message has before the import. The test goes on using these ids
  // afterwards on purpose, as a device would that hasn't loaded the chat again.
  const send = async (type: string, media: object, more: object = {}) =>
    (await anna.post<Message>(`/api/chats/${chat}/messages`, { type, media, ...more })).id as number;
  const picture = async () => ({ url: await upload(anna, 'x.png', new Blob([PIXEL], { type: 'image/png' })), w: 1, h: 1 });
  const bought = await send('image', await picture(), { price: 10 });
  const dear = await send('image', await picture(), { price: 2000 });
  const once = await send('image', { ...(await picture()), once: true });
  const poll = await send('poll', { question: 'Куда?', options: ['Лес', 'Море'] });
  const walk = await send('location', { lat: 1, lng: 2, live_period: 3600 });
  const wrong = await send('text', {}, { text: 'Апечатка' });
  const { id: group } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Палатки', is_public: false });
  await anna.post(`/api/chats/${group}/ownership`, { user_id: boris.me.id, price: 10, hours: 24 });
  // The offer to take over the group arrives as a message in the private chat, and is its newest
  // one now.
  const sale = (await pageOf(boris, chat)).at(-1)?.id;
  // Written straight into the database, so Boris has the picture without paying from his balance.
  service.db.add('purchases', { message_id: bought, user_id: boris.me.id });
  // Leaves a busy machine enough time before the reminder.
  await boris.post('/api/reminders', { message_id: poll, at: Date.now() + 1500, note: '', tz: 0 });
  // Waits until the reminder has arrived, since its link to the poll must exist before the import
  // changes the poll's id.
  const reminder = await boris.hear<Message>('message', ({ sender }) => !!sender?.is_bot);

  const { body } = await parse(anna, 'result.json', JSON.stringify(HISTORY));
  await anna.post('/api/import/run', { token: body.token, me: ['user1'], peer_id: boris.me.id, peer_key: 'user2', title: 'x' });
  const request = (await pageOf(boris, chat)).at(-1)?.id;
  await boris.post(`/api/import/requests/${request}/accept`);

  // From here on, the requests name ids from before the import, and the service must find the
  // messages that have them no longer.
  const answer = await boris.say(chat, 'Исправь', { reply_to: wrong });
  expect(answer.reply_to).toMatchObject({ text: 'Апечатка' });
  expect(await anna.ask('PATCH', `/api/messages/${wrong}`, { text: 'Опечатка' })).toMatchObject({
    status: 200,
    body: { text: 'Опечатка' },
  });
  expect(await boris.post(`/api/messages/${poll}/vote`, { option: 1 })).toMatchObject({ media: { question: 'Куда?' } });
  // The answer contains the present id, which is compared with the page below.
  const { id: now } = await anna.post<{ id: number }>(`/api/messages/${walk}/location`, { lat: 3, lng: 4 });
  expect((await boris.post<{ url: string }>(`/api/messages/${once}/open-once`)).url).toMatch(/^\/once\//);
  expect((await boris.ask('POST', `/api/messages/${dear}/unlock`)).status, 'it costs more than there is').toBe(402);
  const buy = async () => (await boris.ask('POST', `/api/chat-sales/${sale}/accept`)).status;
  // The sale goes through once. The second try finds it closed, though it names the same earlier
  // id.
  expect([await buy(), await buy()]).toEqual([200, 400]);

  // Skips the imported messages: six entries without the pinning are five.
  const page = (await pageOf(boris, chat)).slice(HISTORY.messages.length - 1);
  expect(page.map(({ type }) => type)).toEqual(['image', 'image', 'image', 'poll', 'location', 'text', 'chat_sale', 'import_req', 'text']);
  // The bought picture has its address, the dear one is still locked, and the one for a single
  // view counts as seen after it was opened above.
  expect(page.slice(0, 5).map(({ media }) => media)).toMatchObject([
    ...[{ url: expect.any(String) }, { locked: true }, { viewed: true }, { question: 'Куда?' }, { lat: 3 }],
  ]);
  expect(now).toBe(page[4].id);
  // The link inside the button of the reminder must lead to the poll under its new id.
  const [{ reply_markup }] = await pageOf(boris, reminder.chat_id);
  expect(reply_markup?.inline_keyboard?.[0][0].url).toBe(`vantiro://chat/${chat}/${page[3].id}`);
  // Deletes by the earlier id too. The reply to it, which is the last message, must notice that.
  await anna.post('/api/messages/delete', { ids: [wrong], for_all: true });
  expect((await pageOf(boris, chat)).at(-1)?.reply_to).toMatchObject({ deleted: true });
});

test('the pictures of an album come together again, with what answers one of them', async () => {
  const me = await newcomer();
  const photo = (id: number, text: string, at: number) =>
    line(id, 2, text, { photo: `photos/${id}.png`, width: 10, height: 10, date_unixtime: String(1_600_000_000 + at) });
  const messages = [photo(1, 'Наш поход', 0), photo(2, '', 0), photo(3, '', 1), line(4, 1, 'Вот эта!', { reply_to_message_id: 2 })];
  const files = [1, 2, 3].map((id): [string, typeof PIXEL] => [`photos/${id}.png`, PIXEL]);
  const history = JSON.stringify({ ...HISTORY, messages });
  const { body } = await parse(me, 'x.zip', await writeZip([['result.json', history], ...files], 'application/zip'));
  // Counts the messages as they are in the export, so the album still counts as two.
  expect(body).toMatchObject({ count: 4, media: 3 });
  // With an empty `me` nobody in the history is the importer, and without a peer a new chat is
  // made, which ends with a note about the import.
  const { chat } = await me.post<{ chat: Chat }>('/api/import/run', { token: body.token, me: [], title: 'Фото' });
  const page = await pageOf(me, chat.id);
  expect(page.map(({ type, text }) => [type, text])).toEqual([
    ['album', 'Наш поход'],
    ['image', ''],
    ['text', 'Вот эта!'],
    ['system', 'История перенесена из Telegram'],
  ]);
  expect(page[0].media).toMatchObject({ items: [{ type: 'image', w: 10 }, { type: 'image' }] });
  expect(page[2].reply_to).toMatchObject({ id: page[0].id, sender_name: 'Марина' });
});

test('a group of strangers becomes a new group, with their names; a whole account lets one choose', async () => {
  const owner = await newcomer();
  const account = {
    personal_information: { user_id: 1 },
    chats: { list: [{ ...HISTORY }, { name: 'Дача', type: 'private_group', id: 9, messages: [line(1, 2, 'Шашлык?'), line(2, 1, 'Еду')] }] },
  };
  // One upload is parsed twice here, so the first parse must leave it in place.
  const url = await upload(owner, 'result.json', JSON.stringify(account));
  const { choose } = await owner.post<Parsed>('/api/import/parse', { url, name: 'result.json' });
  expect(choose).toEqual([
    { index: 0, name: 'Марина', count: 5, type: 'personal_chat' },
    { index: 1, name: 'Дача', count: 2, type: 'private_group' },
  ]);
  const parsed = await owner.post<Parsed>('/api/import/parse', { url, name: 'result.json', chat_index: 1 });
  // The account's own id is 1, which makes `user1` the importer without any choice by the user.
  expect(parsed.authors.filter(({ me }) => me).map(({ name }) => name)).toEqual(['Лёша']);
  const run = { token: parsed.token, me: ['user1'], title: 'Импорт: Дача' };
  const { chat } = await owner.post<{ chat: Chat }>('/api/import/run', run);
  expect(chat).toMatchObject({ type: 'group', title: 'Импорт: Дача', role: 'owner', unread: 0 });
  const page = await pageOf(owner, chat.id);
  expect(page.map(({ text, sender }) => [text, sender?.name])).toEqual([
    ['Шашлык?', 'Марина'],
    ['Еду', owner.me.name],
    ['История перенесена из Telegram', undefined],
  ]);
  // This Marina is just a name from the export and has no account; an id below zero sets her
  // apart.
  expect(page[0].sender?.id).toBeLessThan(0);
  // Sent again, as after a lost answer.
  expect(await owner.post('/api/import/run', run)).toMatchObject({ chat: { id: chat.id }, pending: false, imported: 2 });
  // The same token gives the same chat again and adds nothing: two messages and the note.
  expect(await pageOf(owner, chat.id)).toHaveLength(3);
});

test('a request can be refused and withdrawn, and the export is gone then', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // The same address serves both sides, and who calls it decides the status. The second round
  // sends the same history without `twice` and gets through, so a refused request doesn't count as
  // an import.
  for (const [who, status] of [
    [boris, 'declined'],
    [anna, 'cancelled'],
  ] as const) {
    const { body } = await parse(anna, 'result.json', JSON.stringify(HISTORY));
    const { chat } = await anna.post<{ chat: Chat }>('/api/import/run', {
      token: body.token,
      me: ['user1'],
      peer_id: boris.me.id,
      title: 'x',
    });
    const { id } = chat.last_message as Message;
    await who.post(`/api/import/requests/${id}/decline`);
    expect((await pageOf(boris, chat.id)).at(-1)?.media).toMatchObject({ status });
    expect((await boris.ask('POST', `/api/import/requests/${id}/accept`)).status).toBe(404);
  }
  expect(readdirSync(join(service.folder, 'imports'))).toEqual([]);
});

/** An archive with some changed bytes in its directory. */
async function forged(path: string, change: (bytes: Buffer, entry: number) => void): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = Buffer.from(
    await (
      await writeZip(
        [
          ['result.json', JSON.stringify(HISTORY)],
          [path, 'x'.repeat(1000)],
        ],
        'application/zip',
      )
    ).arrayBuffer(),
  );
  // The last directory entry belongs to `path`, since it is written second. `change` gets the
  // position of this entry and counts its offsets from there.
  change(bytes, bytes.lastIndexOf('PK\x01\x02', undefined, 'latin1'));
  return new Uint8Array(bytes);
}

test('broken and hostile files are refused with clear words', async () => {
  const me = await newcomer();
  // So many open brackets would exhaust the stack of a parser that calls itself for each level.
  const deep = `{"messages":[${'['.repeat(100_000)}`;
  // All are uploaded as `export.zip`, even plain text, so the content must decide how a file is
  // read. The changed bytes are in the ZIP directory: 38 holds the file attributes, here those of
  // a symbolic link, 24 the unpacked size, 8 the flags, whose lowest bit means encrypted. At 42 is
  // the start of the data: with 0, the entry `same` shares the bytes of `result.json`.
  const cases: [BodyInit, RegExp][] = [
    ['Просто текст', /нет сообщений/],
    ['{"name":"Марина","messages":[{"id":1', /повреждён/],
    [deep, /повреждён/],
    ['PK и больше ничего', /повреждён/],
    [await forged('../../etc/passwd', () => {}), /за его пределы/],
    [await forged('link', (bytes, entry) => bytes.writeUInt32LE(0xa1ff0000, entry + 38)), /за его пределы/],
    [await forged('big', (bytes, entry) => bytes.writeUInt32LE(0xf0000000, entry + 24)), /слишком большие/],
    [await forged('same', (bytes, entry) => bytes.writeUInt32LE(0, entry + 42)), /слишком большие/],
    [await forged('secret', (bytes, entry) => bytes.writeUInt16LE(1, entry + 8)), /паролем/],
    [await writeZip([['messages.html', '<html>']], 'application/zip'), /HTML/],
    [await writeZip([['cat.png', PIXEL]], 'application/zip'), /нет переписки/],
  ];
  for (const [content, words] of cases) {
    const { status, body } = await parse(me, 'export.zip', content);
    expect([status, body.error]).toEqual([400, expect.stringMatching(words)]);
  }
  const stranger = await newcomer();
  const url = await upload(me, 'result.json', JSON.stringify(HISTORY));
  // An upload can be parsed only by the one who made it; for others it doesn't seem to exist.
  expect((await stranger.ask('POST', '/api/import/parse', { url, name: 'x' })).status).toBe(404);
});

test('the same history asks before it comes a second time', async () => {
  const lesha = await newcomer();
  // Each run uploads and parses again and has a new token, so the 409 must come from the history
  // itself. A repeated token would simply return the first result.
  const run = async (more: object = {}) => {
    const { body } = await parse(lesha, 'export.zip', await archive());
    return lesha.ask('POST', '/api/import/run', { token: body.token, me: ['user1'], title: 'Ладога', ...more });
  };
  expect((await run()).status).toBe(200);
  expect(await run()).toMatchObject({ status: 409, body: { twice: true } });
  expect((await run({ twice: true })).status).toBe(200);
});
