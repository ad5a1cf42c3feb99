/*
 * Checks against the running service that requests with a `key` can be repeated without a second
 * effect. The first test sends many kinds of writing requests twice with one key and compares a
 * snapshot of row counts and media length, then looks at what a repeated answer says after a like
 * or a deletion. The second does the same for a wallet transfer and asks late about keys that did
 * and didn't arrive.
 */
import { expect, test } from 'vitest';
import type { InlineAnswer } from '#common/records/chat';
import type { Chat, Message, Post, WalletInfo } from '#common/types';
import { Sql } from './base/sql';
import { newcomer, type Person, service, useService } from './testing';

useService();

/** Counts what the requests have written so far. */
const written = () => [
  service.db.number`SELECT sum(length(media)) FROM messages`,
  ...['messages', 'posts', 'comments', 'packs', 'saved_folders', 'themes', 'timers'].map(
    (table) => service.db.number`SELECT count(*) FROM ${new Sql([table], [])}`,
  ),
];

test('what arrives twice for want of an answer happens once, and each answer tells how things stand by now', async () => {
  const anna = await newcomer();
  // The greeting of the support would be counted, too.
  await expect.poll(() => service.db.number`SELECT count(*) FROM timers WHERE name = 'support greets'`).toBe(0);
  const { id: notes } = await anna.chatWith(anna);
  const channel = await anna.post<Chat>('/api/chats', {
    type: 'channel',
    title: 'Пироги',
    is_public: true,
    username: 'pies_daily',
    members: [],
  });
  const { id: said } = await anna.say(channel.id, 'С вишней');
  // Adding an item to this list creates no message, so the row counts alone would miss it. The
  // total length of the media in the snapshot grows instead.
  const list = await anna.post<Message>(`/api/chats/${notes}/messages`, { type: 'checklist', media: { items: ['Мука'] } });
  // The inline request below needs a real query id and the id of one of its results, so the query
  // is made first.
  const { query_id, results } = await anna.get<InlineAnswer>(`/api/inline?bot=gif_bot&q=&chat_id=${notes}`);

  const requests: [path: string, body: object][] = [
    [`/api/chats/${notes}/messages`, { type: 'text', text: 'Купить вишню' }],
    [`/api/messages/${said}/forward`, { chat_ids: [notes, channel.id] }],
    [`/api/messages/${said}/repost`, { text: 'Пробуйте' }],
    [`/api/messages/${said}/comments`, { text: 'С косточками?' }],
    [`/api/chats/${notes}/dice`, { emoji: '🎲' }],
    [`/api/chats/${notes}/game`, { game: 'ttt' }],
    [`/api/messages/${list.id}/checklist`, { action: 'add', text: 'Вишня' }],
    ['/api/inline/send', { query_id, result_id: results[0].id, chat_id: notes }],
    ['/api/reminders', { message_id: said, at: Date.now() + 3_600_000 }],
    ['/api/saved/folders', { name: 'Рецепты' }],
    ['/api/stickers/packs', { title: 'Пироги' }],
    ['/api/themes', { name: 'Вишня', data: { accent: '#aa2244', bg: '#ffffff', text: '#111111' } }],
  ];
  // The snapshot is taken after the first sending. The repetition must leave it equal and return
  // the same answer.
  for (const [path, body] of requests) {
    const send = (key: string, who: Person = anna) => who.post(path, { ...body, key });
    const first = await send('one');
    const before = written();
    expect(await send('one'), path).toEqual(first);
    expect(written(), path).toEqual(before);
    // A new key with the same body has to write again. This also proves that the snapshot notices
    // this kind of request, without which the equality above would mean nothing.
    await send('two');
    expect(written(), path).not.toEqual(before);
  }

  // The like falls between two sendings with one key. The second answer has the same post id but
  // already one like, so it isn't a stored copy of the first.
  const pass = () => anna.post<Post>(`/api/messages/${said}/repost`, { text: 'Ещё раз', key: 'three' });
  const { id } = await pass();
  await anna.post(`/api/posts/${id}/like`);
  expect(await pass()).toMatchObject({ id, likes: 1 });

  // `ask` is used here because the test needs the status of a refused answer.
  const write = () => anna.ask<Message>('POST', `/api/chats/${notes}/messages`, { type: 'text', text: 'Секрет', key: 'three' });
  const { body } = await write();
  await anna.post('/api/messages/delete', { ids: [body.id], for_all: true });
  expect((await write()).status, 'what was deleted meanwhile is not written anew').toBe(404);
  // The table of keys must not keep the text of a message that was deleted for everybody.
  expect(service.db.number`SELECT count(*) FROM keyed WHERE made LIKE '%Секрет%'`).toBe(0);
});

test('whoever asks late learns what became of an order; one that hadn’t arrived by then has no effect any more', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const order = { to_user_id: boris.me.id, amount: 100, comment: '' };
  const send = (body: object) => anna.post('/api/wallet/transfer', body);
  const balance = async () => (await anna.get<WalletInfo>('/api/wallet')).balance;
  const before = await balance();
  await send({ ...order, key: 'arrived' });
  // A late question carries just the key and `late`, without the order itself.
  expect(await send({ key: 'arrived', late: true })).toEqual({ ok: true });
  expect(await send({ key: 'lost', late: true })).toEqual({ never: true });
  // Asking about "lost" has settled that key, so the full order that comes afterwards is answered
  // with `never`, too.
  expect(await send({ ...order, key: 'lost' }), 'it was held up on its way').toEqual({ never: true });
  // One transfer of 100 has gone through. Had the delayed order also counted, the difference would
  // be 200.
  expect(before - (await balance())).toBe(100);
});
