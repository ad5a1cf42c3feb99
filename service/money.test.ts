/*
 * Tests paid posts and giveaways through the API of a running service, and then checks the books
 * in its database. Each person from `newcomer` starts with 1000 roubles, which the expected
 * balances build on. People act through requests, and those who called `listen` also wait for
 * realtime events with `hear`. Giveaways are ended by moving their timers into the past, and every
 * test finishes with `expectSoundBooks`.
 */
import { expect, test } from 'vitest';
import type { Chat, GiveawayMedia, Message, Notice, UploadResult, User, WalletInfo } from '../www/app/core/types';
import { newcomer, type Person, service, useService } from './testing';

useService();

const balance = async (who: Person): Promise<number> => (await who.get<WalletInfo>('/api/wallet')).balance;

/** Whatever happens: what somebody has, somebody else has given, and each balance is the sum of its entries. */
function expectSoundBooks(): void {
  const { db } = service;
  // Since newcomers start with money, some other account has to hold the matching minus.
  expect(db.number`SELECT sum(balance) FROM accounts`).toBe(0);
  // In SQLite `total` gives 0 where `sum` gives NULL, so an account without entries is checked
  // too: its balance must be 0.
  expect(db.number`SELECT count(*) FROM accounts WHERE balance <> (SELECT total(amount) FROM entries WHERE account_id = accounts.id)`).toBe(
    0,
  );
  // Checked for each operation, as two wrong operations could cancel out in the overall sum.
  expect(db.number`SELECT count(*) FROM (SELECT 1 FROM entries GROUP BY operation HAVING sum(amount) <> 0)`).toBe(0);
}

/**
 * The owner's id in the username keeps the channels of different owners from clashing.
 */
async function channelOf(owner: Person, ...readers: Person[]): Promise<number> {
  const { id } = await owner.post<Chat>('/api/chats', {
    type: 'channel',
    title: 'Крыши',
    is_public: true,
    username: `roofs_${owner.me.id}`,
  });
  for (const reader of readers) await reader.post(`/api/chats/${id}/join`);
  return id;
}

test('a paid post shows its cover until it is bought, once, whatever is asked twice', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const chat = await channelOf(anna, boris, vera);
  const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': 'image/png' };
  const file = await fetch(`${service.url}/api/upload?name=roof.png`, { method: 'PUT', body: 'roof', headers });
  const { url } = (await file.json()) as UploadResult;
  const post = (price: number) =>
    anna.ask<Message>('POST', `/api/chats/${chat}/messages`, { type: 'image', media: { url, w: 3, h: 4 }, price });
  expect((await post(0.5)).status).toBe(400);
  const { id } = (await post(149.9)).body;

  // What a reader may know before paying: the kind and the size, but no `url`. The `toEqual`
  // checks below fail if the address slips in.
  const cover = { locked: true, kind: 'image', w: 3, h: 4 };
  expect(await boris.hear<Message>('message')).toMatchObject({ price: 149.9, media: cover });
  const seen = async (who: Person) => (await who.get<Message[]>(`/api/chats/${chat}/messages`)).at(-1)?.media;
  expect(await seen(boris)).toEqual(cover);
  expect(await seen(anna)).toMatchObject({ url });

  const buy = () => boris.ask('POST', `/api/messages/${id}/unlock`);
  // Both requests are sent before either is answered. Each must return the media, but only one may
  // charge: 1000 − 149.9 = 850.1, where a double charge would leave 700.2.
  const answers = await Promise.all([buy(), buy()]);
  expect(answers.map(({ body }) => body)).toEqual([
    { media: expect.objectContaining({ url }) },
    { media: expect.objectContaining({ url }) },
  ]);
  expect(await boris.hear('wallet', ({ balance }: WalletInfo) => balance < 1000)).toEqual({ balance: 850.1 });
  // The author gets nine tenths of the price: 149.9 × 0.9 = 134.91. The remaining 14.99 must turn
  // up in another account for the books to balance.
  expect([await balance(anna), await balance(boris)]).toEqual([1134.91, 850.1]);
  // One reader's purchase opens the post for that reader only.
  expect([await seen(boris), await seen(vera)]).toEqual([expect.objectContaining({ url }), cover]);

  // The price is above the 1000 that Vera has, so the purchase is refused and her balance must
  // stay whole.
  const dear = (await post(2000)).body;
  expect(await vera.ask('POST', `/api/messages/${dear.id}/unlock`)).toMatchObject({
    status: 402,
    body: { error: 'Недостаточно рублей на балансе' },
  });
  expect(await balance(vera)).toBe(1000);
  expectSoundBooks();
});

test('a giveaway is paid at once, drawn at its time among those who stayed, and gives back what nobody won', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const [vera, gleb] = [await newcomer(), await newcomer()];
  const chat = await channelOf(anna, boris, vera, gleb);
  const begin = { kind: 'coins', prize: 50.5, winners: 3, hours: 1, title: 'Для своих', key: 'one' };
  expect((await boris.ask('POST', `/api/chats/${chat}/giveaways`, begin)).status).toBe(403);
  // The same `key` is sent twice, and only one giveaway is paid for: 3 × 50.5 = 151.5, which
  // leaves 848.5.
  for (const _ of [1, 2]) await anna.post(`/api/chats/${chat}/giveaways`, begin);
  expect(await balance(anna)).toBe(848.5);

  const { media } = await anna.hear<Message<'giveaway'>>('message', ({ type }) => type === 'giveaway');
  const giveaway = media as GiveawayMedia;
  const join = (who: Person) => who.ask('POST', `/api/giveaways/${giveaway.giveaway_id}/join`);
  expect((await join(boris)).body).toEqual({ count: 1, already: false });
  expect((await join(boris)).body).toEqual({ count: 1, already: true });
  expect((await join(vera)).body).toMatchObject({ count: 2 });
  // Vera leaves the channel and comes back. That costs her the entry, and she can't join this
  // giveaway again.
  await vera.ask('DELETE', `/api/chats/${chat}`);
  await vera.post(`/api/chats/${chat}/join`);
  expect((await join(vera)).body.error).toContain('выходили');
  expect(await vera.get(`/api/giveaways/${giveaway.giveaway_id}`)).toEqual({ joined: false, left: true });

  // Makes the timer due and has the timers looked at again, instead of waiting an hour.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
  service.timers.begin();
  const result = await anna.hear<Message<'giveaway_result'>>('message', ({ type }) => type === 'giveaway_result');
  // Boris is the only entry left, so one prize of the three is won.
  expect(result.media).toMatchObject({ title: 'Для своих', entries: 1, winners_list: [{ id: boris.me.id }] });
  expect(await anna.hear('message_edit', ({ media }: Message<'giveaway'>) => media?.status === 'done')).toMatchObject({
    media: { count: 1 },
  });
  const won = await boris.hear('notify', ({ kind }: Notice) => kind === 'giveaway_won');
  expect(won).toMatchObject({ amount: 50.5, title: 'Для своих', chat_id: chat });
  // Two prizes nobody won return to Anna: 848.5 + 2 × 50.5 = 949.5.
  expect([await balance(anna), await balance(boris), await balance(vera)]).toEqual([949.5, 1050.5, 1000]);
  expect((await join(gleb)).status).toBe(400);
  expectSoundBooks();
});

test('winners have their subscription or gift, and a chat that is gone gives the money back', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const chat = await channelOf(anna, boris);
  const run = (prize: object) => anna.post(`/api/chats/${chat}/giveaways`, { winners: 1, hours: 24, ...prize });
  const end = () => {
    service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
    service.timers.begin();
  };
  await run({ kind: 'premium', item: 'm1' });
  await run({ kind: 'gift', item: 'comet' });
  const open = service.db.values<number>`SELECT id FROM giveaways WHERE drawn IS NOT TRUE`;
  for (const id of open) await boris.post(`/api/giveaways/${id}/join`);
  end();
  // The draw isn't awaited by `end`, so its result is polled for.
  await expect.poll(() => service.db.values`SELECT gift FROM gifts WHERE user_id = ${boris.me.id}`).toEqual(['comet']);
  expect(await anna.get<User>(`/api/users/${boris.me.id}`)).toMatchObject({ premium: true });
  // The subscription and the gift cost 299 together, and both were won, so nothing comes back.
  expect(await balance(anna)).toBe(701);

  await run({ kind: 'coins', prize: 100 });
  await anna.ask('DELETE', `/api/chats/${chat}`);
  // Deleting the chat doesn't return the prize by itself. The 100 comes back when the giveaway's
  // timer runs.
  expect(await balance(anna)).toBe(601);
  end();
  await expect.poll(() => balance(anna)).toBe(701);
  expectSoundBooks();
});
