/*
 * Runs the readers of WhatsApp and Telegram exports, the JSON reader below them and the clock on
 * short texts, without a service or files. `pieces` delivers a text as a stream of buffers, and
 * `all` collects what a reader yields, so each test compares plain lists.
 */
import { expect, test } from 'vitest';
import { clockOf } from './clock';
import type { ExportedMessage } from './draft';
import { type Found, jsonValues } from './json';
import { readTelegram } from './telegram';
import { readWhatsApp } from './whatsapp';

/** A text that arrives in pieces of this size. */
async function* pieces(text: string, size: number): AsyncGenerator<Buffer> {
  // Cuts bytes and not characters: a Cyrillic letter has two bytes in UTF-8 and may be split
  // between two pieces, which a reader must join again.
  const bytes = Buffer.from(text);
  for (let at = 0; at < bytes.length; at += size) yield bytes.subarray(at, at + size);
}

async function all<T>(source: AsyncIterable<T>): Promise<T[]> {
  const found: T[] = [];
  for await (const one of source) found.push(one);
  return found;
}

const greenwich = clockOf('UTC');

// Each row means 5 February 2024, with the day, the month or the year first. In the sixth row,
// `2/5/24` alone could be either day, but the later `2/13/24` can't have 13 as its month, so the
// month comes first.
test.each([
  ['a phone in Russia', '05.02.2024, 10:15 - Аня: Привет', Date.UTC(2024, 1, 5, 10, 15)],
  ['a phone in America', '2/5/24, 1:15\u202FPM - Аня: Привет', Date.UTC(2024, 1, 5, 13, 15)],
  ['an iPhone in Russia', '\u200E[05.02.2024, 10:15:07] Аня: Привет', Date.UTC(2024, 1, 5, 10, 15, 7)],
  ['an iPhone in America', '[2/5/24, 12:15:07 AM] ~\u202FАня: Привет', Date.UTC(2024, 1, 5, 0, 15, 7)],
  ['a phone in Britain', '05/02/2024, 10:15 - Аня: Привет', Date.UTC(2024, 1, 5, 10, 15)],
  ['a phone that some later day gives away', '2/5/24, 10:15 - Аня: Привет\n2/13/24, 10:15 - Аня: Пока', Date.UTC(2024, 1, 5, 10, 15)],
  ['a phone in Sweden', '2024-02-05, 10:15 - Аня: Привет', Date.UTC(2024, 1, 5, 10, 15)],
])('the dates of %s', async (_, text, at) => {
  const found = await all(readWhatsApp(() => pieces(text, 7), greenwich));
  expect(found[0]).toMatchObject({ at, type: 'text', text: 'Привет', author: { name: 'Аня' } });
});

// In Berlin the clock jumps from 02:00 to 03:00 on this day. For 01:30, the first look at the
// offset finds +2 hours, which leads to 23:30 of the day before; the second look there finds +1,
// so the result is 00:30. St. John's is 3:30 behind, so 14:05 becomes 17:35.
test.each([
  ['Europe/Moscow', '05.02.2024, 14:05', Date.UTC(2024, 1, 5, 11, 5)],
  ['Europe/Berlin', '31.03.2024, 01:30', Date.UTC(2024, 2, 31, 0, 30)],
  ['Europe/Berlin', '31.03.2024, 03:30', Date.UTC(2024, 2, 31, 1, 30)],
  ['America/St_Johns', '05.02.2024, 14:05', Date.UTC(2024, 1, 5, 17, 35)],
])('the clocks of %s on %s', async (zone, shown, at) => {
  const [found] = await all(readWhatsApp(() => pieces(`${shown} - Аня: Привет`, 1000), clockOf(zone)));
  expect(found.at).toBe(at);
});

// `undefined` expects the reader to yield nothing at all. An empty `file` still tells that there
// was one, and a file name with other words after it stays plain text.
test.each<[string, Partial<ExportedMessage> | undefined]>([
  ['IMG-20240205-WA0001.jpg (файл добавлен)\nВот *так*', { type: 'image', file: 'IMG-20240205-WA0001.jpg', text: 'Вот **так**' }],
  ['\u200E<attached: 00000012-AUDIO-2024-02-05-10-15-00.opus>', { type: 'voice', file: '00000012-AUDIO-2024-02-05-10-15-00.opus' }],
  ['<Media omitted>', { type: 'file', file: '' }],
  ['\u200Eгеопозиция: https://maps.google.com/?q=59.93,-30.31', { type: 'location', media: { lat: 59.93, lng: -30.31 } }],
  ['смета.pdf (вчерашняя)', { type: 'text', text: 'смета.pdf (вчерашняя)' }],
  ['2 * 3 * 4 и snake_case_name', { type: 'text', text: '2 * 3 * 4 и snake_case_name' }],
  ['Исправил <Сообщение изменено>', { type: 'text', text: 'Исправил', edited: true }],
  ['Данное сообщение удалено', undefined],
])('%s', async (words, expected) => {
  const [found] = await all(readWhatsApp(() => pieces(`05.02.2024, 10:15 - Аня: ${words}`, 1000), greenwich));
  if (expected) expect(found).toMatchObject(expected);
  else expect(found).toBeUndefined();
});

// The title has a colon too. A reader that looks just for the first colon would take the words
// before it for an author.
test('what the service tells of a group has no author, whatever its title', async () => {
  const text = '05.02.2024, 10:15 - Аня создал(-а) группу «Дача: лето»\n05.02.2024, 10:16 - Аня: Ура';
  expect(await all(readWhatsApp(() => pieces(text, 1000), greenwich))).toMatchObject([{ text: 'Ура', author: { name: 'Аня' } }]);
});

test.each([1, 3, 1000])('a document in pieces of %d bytes', async (size) => {
  const messages = [{ text: 'Скобка } и кавычка \\" и \\\\' }, { list: [[1, -2.5e3], {}], none: null }, 'ё', true];
  const text = JSON.stringify({ name: 'Чат', chats: { list: [{ id: 7, messages }, []] }, last: false }, null, 1);
  // Each value directly in `messages` comes whole, and outside of it each plain value comes by
  // itself. The empty list beside the chat yields nothing. Pieces of one byte split escapes and
  // letters, and the brace in the string must not close the object.
  const found: Found[] = (await all(jsonValues(pieces(text, size), (path) => path.at(-2) === 'messages'))).flat();
  expect(found.map(({ path, value }) => [path.join('.'), value])).toEqual([
    ['name', 'Чат'],
    ['chats.list.0.id', 7],
    ...messages.map((message, at) => [`chats.list.0.messages.${at}`, message]),
    ['last', false],
  ]);
});

test('calls, notes of a group, and texts with links and code', async () => {
  const by = { id: 1, date_unixtime: '1600000000', from: null, from_id: 'user5', type: 'message' };
  // The spread of `by` gives each entry a date and a sender without a name; later fields replace
  // its type.
  const messages = [
    { ...by, type: 'service', action: 'phone_call', actor: 'Аня', actor_id: 'user1', duration_seconds: 61, discard_reason: 'hangup' },
    { ...by, type: 'service', action: 'invite_members', actor: 'Аня', members: ['Илья', null] },
    { ...by, text: [{ type: 'text_link', text: 'сюда', href: 'https://example.org' }, ' ', { type: 'bold', text: 'раз\nдва' }] },
    { ...by, text: [{ type: 'text_link', text: 'не сюда', href: 'javascript:alert(1)' }] },
    { ...by, text: '', poll: { question: 'Едем?', answers: [{ text: 'Да', voters: 3 }] } },
  ];
  const found = await all(readTelegram(pieces(JSON.stringify({ name: 'Дача', type: 'private_group', messages }), 1000), greenwich));
  // A call has no text, so its media is compared instead. Bold text over two lines gets its marks
  // on each line, and a link that isn't an ordinary address keeps only its words.
  expect(found.map(({ message }) => [message?.type, message?.text ?? message?.media])).toEqual([
    ['call', { status: 'ended', duration: 61 }],
    ['system', 'Аня добавил(а): Илья'],
    ['text', '[сюда](https://example.org) **раз**\n**два**'],
    ['text', 'не сюда'],
    ['text', '📊 **Едем?**\n• Да — 3'],
  ]);
  expect(found[2].message?.author).toEqual({ key: 'user5', name: 'Удалённый аккаунт' });
});
