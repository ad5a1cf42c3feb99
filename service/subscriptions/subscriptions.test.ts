/*
 * Plays paid channels through the HTTP routes, with newcomers who start with 1000 rubles each. The
 * sums follow from a price of 100 a month: a year costs 960, which is 80 a month, and the owner
 * gets 72 of that after a fee of 10 %. No test waits for a month to pass; they move timers and
 * deals in the database instead.
 */
import { expect, test } from 'vitest';
import type { ChatInvites } from '#common/records/invites';
import type { Chat, Message, Notice, WalletInfo } from '#common/types';
import { expectSoundBooks, newcomer, type Person, service, useService } from '../testing';
import type { DealRow } from '../wallet/tables';

useService();

const balance = async (who: Person): Promise<number> => (await who.get<WalletInfo>('/api/wallet')).balance;

test('a paid channel is read by those who pay, as long as they have paid', async () => {
  // `early` joins while the channel is free, Boris comes when it costs money. He alone listens,
  // because a live notice is expected for him later.
  const [anna, boris, early] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const channel = { type: 'channel', title: 'Свет', is_public: true, username: 'light_lessons', members: [] };
  const { id } = await anna.post<Chat>('/api/chats', channel);
  const said = await anna.say(id, 'Урок первый');
  await early.post(`/api/chats/${id}/join`);
  const subscribe = (who: Person, months: number, key?: string) =>
    who.ask<{ chat: Chat; until: number }>('POST', `/api/chats/${id}/subscribe`, { months, key });
  expect((await subscribe(boris, 1)).status, 'it costs nothing yet').toBe(400);
  // `early` is a plain member, and only the owner may set a price.
  expect((await early.ask('POST', `/api/chats/${id}/subprice`, { price: 1 })).status).toBe(403);
  expect(await anna.post(`/api/chats/${id}/subprice`, { price: 100 })).toMatchObject({ sub_price: 100 });

  const lessons = (who: Person) => who.get<Message[]>(`/api/chats/${id}/messages`);
  expect(await lessons(boris)).toEqual([]);
  expect(await boris.chat(id)).toMatchObject({ sub_price: 100, member: false, last_message: null });
  // Even with no chats to forward to, the message has to look absent to him, since forwarding
  // would be a way around the payment.
  expect((await boris.ask('POST', `/api/messages/${said.id}/forward`, { chat_ids: [] })).status).toBe(404);
  expect((await boris.ask('POST', `/api/chats/${id}/join`)).status).toBe(402);
  expect(await lessons(early), 'who came before has a month').not.toEqual([]);

  const bought = await Promise.all([subscribe(boris, 12, 'one tap'), subscribe(boris, 12, 'one tap')]);
  expect(bought[0].body).toMatchObject({ chat: { member: true }, until: expect.any(Number) });
  expect(bought[1].body.until, 'a request that arrives twice pays once').toBe(bought[0].body.until);
  // Boris pays 1000 - 960 = 40. Anna has 1000 + 72 for the first month only; the other eleven
  // reach her as they begin.
  expect([await balance(boris), await balance(anna)], 'later months wait with the service').toEqual([40, 1072]);
  expect(await lessons(boris)).not.toEqual([]);
  // A single month costs 100, and he has 40 left.
  expect((await subscribe(boris, 1)).body.error).toBe('Недостаточно рублей на балансе');
  await boris.ask('DELETE', `/api/chats/${id}`);
  expect(await boris.post(`/api/chats/${id}/join`), 'who leaves may come back').toMatchObject({ member: true });

  // His year ends now instead of in twelve months. The handler then deletes the row and puts him
  // out of the channel.
  service.timers.set('subscription ends', Date.now(), { chat_id: id, user_id: boris.me.id });
  expect(await boris.hear('notify', ({ kind }: Notice) => kind === 'sub_expired')).toMatchObject({ title: 'Свет', chat_id: id });
  expect(await lessons(boris)).toEqual([]);
  expect(await anna.post(`/api/chats/${id}/subprice`, { price: 0 })).not.toHaveProperty('sub_price');
  // His subscription is gone by now, so he gets in only because the channel is free again.
  expect(await boris.post(`/api/chats/${id}/join`)).toMatchObject({ member: true });
});

test('an invitation leads into a paid channel that is not public, for whoever pays', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Закрытый свет', is_public: false, members: [] });
  await anna.post(`/api/chats/${id}/subprice`, { price: 100 });
  const { invites } = await anna.get<ChatInvites>(`/api/chats/${id}/invites`);
  const join = `/api/invite/${invites[0].code}/join`;
  expect((await boris.ask('POST', join)).status).toBe(402);
  const { invites: after } = await anna.get<ChatInvites>(`/api/chats/${id}/invites`);
  expect(after[0].uses, 'who stays outside has not used the link').toBe(0);
  expect(await boris.post(`/api/chats/${id}/subscribe`, { months: 1 })).toMatchObject({ chat: { id, member: true } });
  expect(await boris.post(join)).toMatchObject({ chat: { id } });

  await anna.post(`/api/chats/${id}/ban/${boris.me.id}`);
  // Read after the ban, so that whatever the ban gave back is already in it. `subscribe` sells
  // before it joins, and an equal balance afterwards shows that the refusal leaves no payment
  // behind.
  const paid = await balance(boris);
  expect((await boris.ask('POST', `/api/chats/${id}/subscribe`, { months: 1 })).status).toBe(403);
  expect(await balance(boris)).toBe(paid);
});

test('what was paid ahead is the owner’s month by month, and comes back however it ends', async () => {
  const [anna, boris, clara, vera, dina] = [await newcomer(), await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Свет', is_public: true, username: 'back_again' });
  // Vera is in before the price is set, so she reads for a free month and her balance stays at
  // 1000.
  await vera.post(`/api/chats/${id}/join`);
  await anna.post(`/api/chats/${id}/subprice`, { price: 100 });
  for (const who of [boris, clara, dina]) await who.post(`/api/chats/${id}/subscribe`, { months: 12 });
  // A refund shrinks with every moment of the month that has passed, so the sums are rounded to
  // whole rubles.
  const balances = async () => Promise.all([anna, boris, clara, vera, dina].map(async (who) => Math.round(await balance(who))));
  // Anna has 1000 + 3 × 72 = 1216, for the first month of three buyers.
  expect(await balances()).toEqual([1216, 40, 40, 1000, 40]);

  // As if half of his first month were over.
  const month = service.db.one<DealRow>`SELECT * FROM deals WHERE buyer_id = ${boris.me.id} ORDER BY id`!;
  const half = (month.until! - month.since!) / 2;
  // Both ends move back by the same half, so the month keeps its length and now lies in its
  // middle.
  service.db.change('deals', month, { since: month.since! - half, until: month.until! - half });
  const owed = async (query = '') => Math.round((await anna.get<{ amount: number }>(`/api/chats/${id}/owed${query}`)).amount);
  // Anna owes half of 72 for Boris, which is 36, and the full 72 each for Clara and Dina, together
  // 180. Later months aren't in the sum, as she hasn't got their money.
  expect([await owed(), await owed(`?user_id=${boris.me.id}`), (await boris.ask('GET', `/api/chats/${id}/owed`)).status]).toEqual([
    180, 36, 403,
  ]);
  // Vera removes Boris from the channel that she got from Anna. His refund comes from Anna, who has the money.
  await anna.post(`/api/chats/${id}/ownership`, { user_id: vera.me.id, confirm: 'Свет' });
  await anna.ask('DELETE', `/api/chats/${id}/members/${boris.me.id}`);
  // Boris gets half of his first month, 40, and eleven whole ones, 880, on top of his 40: 960.
  // Anna gives 36 of it, which leaves 1180, and Vera gives nothing.
  expect(await balances()).toEqual([1180, 960, 40, 1000, 40]);

  // The money for Clara's next month goes to the owner at its beginning.
  const [next] = service.db.values<number>`SELECT id FROM deals WHERE buyer_id = ${clara.me.id} AND waits ORDER BY id`;
  // The timer of Clara's second month becomes overdue, and `begin` sets it off. The payment isn't
  // there at once, hence the polling for the balance.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'deal begins' AND key = ${String(next)}`;
  service.timers.begin();
  await expect.poll(() => balance(vera)).toBe(1072);

  // A channel can't be deleted while its owner lacks the money for the refunds.
  await vera.post('/api/wallet/transfer', { to_user_id: boris.me.id, amount: 1072 });
  expect((await vera.ask('DELETE', `/api/chats/${id}`, { for_all: true })).status).toBe(402);
  await boris.post('/api/wallet/transfer', { to_user_id: vera.me.id, amount: 1072 });
  expect((await vera.ask('DELETE', `/api/chats/${id}`, { for_all: true })).status).toBe(200);
  // Anna returns 72 each for the first months of Clara and Dina: 1180 - 144 = 1036. Vera returns
  // the 72 for Clara's second month and is back at 1000.
  expect(await balances()).toEqual([1036, 960, 1000, 1000, 1000]);
  expect(await clara.get('/api/wallet'), 'it can only be spent, as before').toMatchObject({ tied: await balance(clara) });
  const { history } = await dina.get<WalletInfo>('/api/wallet');
  expect(history.filter(({ kind }) => kind === 'refund').length, 'a year comes back in one sum, but for the month that had begun').toBe(2);
  expectSoundBooks(service.db);
});

test('an owner gets the share that they were told, though the fee has risen', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Свет', is_public: true, username: 'same_share' });
  await anna.post(`/api/chats/${id}/subprice`, { price: 100, fee: 10 });
  service.db.put('settings', { name: 'content_fee', value: '50' });
  await boris.post(`/api/chats/${id}/subscribe`, { months: 1 });
  // 10 of the 100 rubles go to the service, as at the time the price was set. With the new fee it
  // would have been 1050.
  expect(await balance(anna)).toBe(1090);
  // The fee is 50 by now, but the request says that the owner saw 10, so the new price isn't
  // accepted on those terms.
  expect((await anna.ask('POST', `/api/chats/${id}/subprice`, { price: 200, fee: 10 })).status).toBe(409);
});
