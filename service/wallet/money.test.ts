/*
 * Follows money through the whole service by making requests as people who begin with 1000 rubles
 * each, all of it tied until `untie` or new income changes that. The tests compare balances in
 * rubles after purchases, prizes, transfers, gifts, withdrawals and refunds, and repeat requests
 * to see that nothing is charged twice. Where time or staff would be needed, they write to the
 * database, start the timers or run console commands themselves. Each test ends with
 * `expectSoundBooks`, so a change that moves money without proper entries should show up there
 * even if the balances look right.
 */
import { expect, test } from 'vitest';
import type { ChatStats } from '#common/records/stats';
import type { SupportSummary, WithdrawalRequest } from '#common/records/wallet';
import type { Chat, GiftCatalogItem, GiveawayMedia, Message, Notice, OwnedGift, UploadResult, User, WalletInfo } from '#common/types';
import { runCommand } from '../base/commands';
import { expectSoundBooks, newcomer, type Person, printed, sampleOf, service, untie, useService } from '../testing';

useService();

const balance = async (who: Person): Promise<number> => (await who.get<WalletInfo>('/api/wallet')).balance;

/**
 * The username comes from the owner's id, so different owners get different names, but a second
 * call for one owner asks for the same name again. The test that does this deletes the first
 * channel before it makes the second.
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
  const file = await fetch(`${service.url}/api/upload?name=roof.png`, { method: 'PUT', body: sampleOf('image/png', 'roof'), headers });
  const { url } = (await file.json()) as UploadResult;
  // Uses `ask` instead of `post`, because the caller needs the status of a refused price as well
  // as the body of an accepted one.
  const post = (price: number) =>
    anna.ask<Message>('POST', `/api/chats/${chat}/messages`, { type: 'image', media: { url, w: 3, h: 4 }, price });
  expect((await post(0.5)).status).toBe(400);
  const { id } = (await post(149.9)).body;

  // What a reader gets before paying: the size and kind, but no `url`. `toEqual` below would fail
  // if the address of the picture came along.
  const cover = { locked: true, kind: 'image', w: 3, h: 4, mark: expect.any(String) };
  expect(await boris.hear<Message>('message')).toMatchObject({ price: 149.9, media: cover });
  const seen = async (who: Person) => (await who.get<Message[]>(`/api/chats/${chat}/messages`)).at(-1)?.media;
  expect(await seen(boris)).toEqual(cover);
  expect(await seen(anna)).toMatchObject({ url });

  const buy = () => boris.ask('POST', `/api/messages/${id}/unlock`);
  // Both requests run at once, so the second may arrive before the first is finished. Both must
  // answer with the picture, and the balances below show that one of them was free.
  const answers = await Promise.all([buy(), buy()]);
  expect(answers.map(({ body }) => body)).toEqual([
    { media: expect.objectContaining({ url }) },
    { media: expect.objectContaining({ url }) },
  ]);
  expect(await boris.hear('wallet', ({ balance }: WalletInfo) => balance < 1000)).toEqual({ balance: 850.1 });
  // The price is 14990 kopecks. Boris pays all of it, and Anna gets 13491 after a fee of 1499, a
  // tenth. A second charge would have left him with 700.2.
  expect([await balance(anna), await balance(boris)]).toEqual([1134.91, 850.1]);
  // Buying opens the post for the buyer alone: Vera reads the same message and still gets the
  // cover.
  expect([await seen(boris), await seen(vera)]).toEqual([expect.objectContaining({ url }), cover]);

  const quiz = await anna.post<Message>(`/api/chats/${chat}/messages`, {
    type: 'poll',
    media: { question: 'Сколько крыш?', options: ['Две', 'Пять'], quiz: true, correct: 1 },
  });
  // A quiz has no price, so there is nothing to unlock. The body is searched as text, because the
  // right answer must not slip out in any field of the refusal.
  const peek = await boris.ask('POST', `/api/messages/${quiz.id}/unlock`);
  expect([peek.status, JSON.stringify(peek.body)], 'what costs nothing gives away no answer').toEqual([
    400,
    expect.not.stringContaining('correct'),
  ]);

  // The same upload is posted again as a paid audio message, since the music request takes the id
  // of a message and could hand out its file without a payment.
  const song = { type: 'audio', media: { url }, price: 50 };
  const { id: paid } = await anna.post<Message>(`/api/chats/${chat}/messages`, song);
  expect((await vera.ask('POST', `/api/music/from-message/${paid}`)).status, 'nor does another way lead past the price').toBe(400);

  // Vera has 1000 rubles and the post costs 2000. The refusal must come before anything is booked,
  // so her balance is still whole afterwards.
  const dear = (await post(2000)).body;
  expect(await vera.ask('POST', `/api/messages/${dear.id}/unlock`)).toMatchObject({
    status: 402,
    body: { error: 'Недостаточно рублей на балансе' },
  });
  expect(await balance(vera)).toBe(1000);
  expectSoundBooks(service.db);
});

test('a giveaway is paid at once, drawn at its time among those who stayed, and gives back what nobody won', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const [vera, gleb] = [await newcomer(), await newcomer()];
  const chat = await channelOf(anna, boris, vera, gleb);
  const begin = { kind: 'coins', prize: 50.5, winners: 3, hours: 1, title: 'Для своих', key: 'one' };
  expect((await boris.ask('POST', `/api/chats/${chat}/giveaways`, begin)).status).toBe(403);
  // The same key is sent twice, and the second request must not start or charge for another
  // giveaway.
  for (const _ of [1, 2]) await anna.post(`/api/chats/${chat}/giveaways`, begin);
  // All prizes are paid for at the start: 3 × 50.5 is 151.5, and 1000 − 151.5 leaves 848.5.
  expect(await balance(anna)).toBe(848.5);

  const { media } = await anna.hear<Message<'giveaway'>>('message', ({ type }) => type === 'giveaway');
  const giveaway = media as GiveawayMedia;
  const join = (who: Person) => who.ask('POST', `/api/giveaways/${giveaway.giveaway_id}/join`);
  expect((await join(boris)).body).toEqual({ count: 1, already: false });
  expect((await join(boris)).body).toEqual({ count: 1, already: true });
  expect((await join(vera)).body).toMatchObject({ count: 2 });
  // Without `for_all` this only takes Vera out of the chat. She comes back at once, but her entry
  // is gone and she can't enter again, which the state `left` tells her.
  await vera.ask('DELETE', `/api/chats/${chat}`);
  await vera.post(`/api/chats/${chat}/join`);
  expect((await join(vera)).body.error).toContain('выходили');
  expect(await vera.get(`/api/giveaways/${giveaway.giveaway_id}`)).toEqual({ joined: false, left: true });

  // Makes the draw overdue and starts the timers, so that it happens now and not in an hour. The
  // update has to come first.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
  service.timers.begin();
  const result = await anna.hear<Message<'giveaway_result'>>('message', ({ type }) => type === 'giveaway_result');
  // Vera's entry no longer counts, so Boris is the only one drawn although three prizes were
  // offered.
  expect(result.media).toMatchObject({ title: 'Для своих', entries: 1, winners_list: [{ id: boris.me.id }] });
  expect(await anna.hear('message_edit', ({ media }: Message<'giveaway'>) => media?.status === 'done')).toMatchObject({
    media: { count: 1 },
  });
  const won = await boris.hear('notify', ({ kind }: Notice) => kind === 'giveaway_won');
  expect(won).toMatchObject({ amount: 50.5, title: 'Для своих', chat_id: chat });
  // One prize of 50.5 goes to Boris without a fee. The other two, 101 together, return to Anna:
  // 848.5 + 101 = 949.5. Vera neither paid nor won.
  expect([await balance(anna), await balance(boris), await balance(vera)]).toEqual([949.5, 1050.5, 1000]);
  expect((await join(gleb)).status).toBe(400);
  expectSoundBooks(service.db);
});

test('winners have their subscription or gift, and a chat that is gone gives the money back', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const chat = await channelOf(anna, boris);
  const run = (prize: object) => anna.post(`/api/chats/${chat}/giveaways`, { winners: 1, hours: 24, ...prize });
  // Ends every giveaway that is still waiting, so people have to join before this is called.
  const end = () => {
    service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
    service.timers.begin();
  };
  await run({ kind: 'premium', item: 'm1' });
  await run({ kind: 'gift', item: 'comet' });
  // `IS NOT TRUE` also finds rows where `drawn` is null, which a comparison with false would leave
  // out.
  const open = service.db.values<number>`SELECT id FROM giveaways WHERE drawn IS NOT TRUE`;
  for (const id of open) await boris.post(`/api/giveaways/${id}/join`);
  end();
  // The prize may be handed over after `begin` has returned, so the shelf is asked again until the
  // gift is there.
  await expect.poll(() => service.db.values`SELECT gift FROM gifts WHERE user_id = ${boris.me.id}`).toEqual(['comet']);
  expect(await anna.get<User>(`/api/users/${boris.me.id}`)).toMatchObject({ premium: true });
  // The subscription and the gift cost 299 together. Both found a winner, so nothing comes back to
  // Anna.
  expect(await balance(anna)).toBe(701);

  await run({ kind: 'coins', prize: 100 });
  expect(await balance(anna)).toBe(601);
  // The chat ends while the prize of 100 is still waiting for its draw, so the money goes from 601
  // back to 701.
  await anna.ask('DELETE', `/api/chats/${chat}`, { for_all: true });
  expect(await balance(anna)).toBe(701);
  expectSoundBooks(service.db);
});

/**
 * Gives the message as `who` sees it, which matters where the two sides may see different things.
 * The cast hides an empty chat: then the result is undefined and the comparison in the test fails.
 */
const lastIn = async (who: Person, other: Person): Promise<Message> => {
  const { id } = await who.chatWith(other);
  return (await who.get<Message[]>(`/api/chats/${id}/messages`)).at(-1) as Message;
};

test('rubles go from one person to another once, however often the request comes, and both see it in their chat', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const send = (order: object) => anna.ask('POST', '/api/wallet/transfer', { to_user_id: boris.me.id, comment: 'За билеты', ...order });
  // The same order with the same key, sent at once. Both get 200, but 340.5 moves a single time,
  // or Anna would be left with 319.
  const twice = await Promise.all([send({ amount: 340.5, key: 'a' }), send({ amount: 340.5, key: 'a' })]);
  expect(twice.map(({ status }) => status)).toEqual([200, 200]);
  expect([await balance(anna), await balance(boris)]).toEqual([659.5, 1340.5]);
  expect(await lastIn(boris, anna)).toMatchObject({ type: 'transfer', text: 'За билеты', media: { amount: 340.5 } });

  // The first sum is one kopeck more than the 659.5 that Anna has left, so this also checks the
  // exact limit. The other two are a sum below zero and a transfer to herself.
  for (const [order, words] of [
    [{ amount: 659.51, key: 'b' }, 'Недостаточно рублей на балансе'],
    [{ amount: -5 }, 'минимум'],
    [{ amount: 5, to_user_id: anna.me.id }, 'собственный'],
  ] as const)
    expect((await send(order)).body.error).toContain(words);
  await boris.post(`/api/blocks/${anna.me.id}`);
  expect((await send({ amount: 5 })).status).toBe(403);
  expect(await balance(anna)).toBe(659.5);

  // Support for a group goes to its owner.
  const vera = await newcomer();
  const chat = await channelOf(vera, anna);
  // Vera now takes messages from friends only, which stops a direct transfer. The donation below
  // still reaches her, because it is made to her channel.
  service.db.change('users', service.db.get('users', vera.me.id)!, { privacy: { messages: 'friends' } });
  expect((await send({ amount: 5, to_user_id: vera.me.id })).status).toBe(403);
  await anna.post('/api/wallet/donate', { chat_id: chat, amount: 25, comment: '' });
  expect(await lastIn(vera, anna)).toMatchObject({ media: { donate: true, target: 'Крыши', amount: 25 } });
  // Vera owns this channel, so she would be paying herself.
  expect((await vera.ask('POST', '/api/wallet/donate', { chat_id: chat, amount: 25 })).status).toBe(400);
  // The whole 25 arrives: a donation has no fee, unlike a paid post.
  expect(await balance(vera)).toBe(1025);
  // No money can be sent to a banned account.
  service.db.put('account_bans', { user_id: vera.me.id, reason: '', by_id: 0, created_at: 0 });
  // Three different ways to spend money on Vera. Each must name the ban as its reason, and `path`
  // is given to `expect` so that a failure says which one didn't.
  for (const [path, order] of [
    ['wallet/donate', { chat_id: chat, amount: 25 }],
    ['gifts/send', { to_user_id: vera.me.id, gift: 'bear' }],
    ['premium/buy', { gift_to: vera.me.id, plan: 'm1' }],
  ] as const)
    expect((await anna.ask('POST', `/api/${path}`, order)).body.error, path).toContain('заблокирован');
  service.db.delete('account_bans', vera.me.id);
  expectSoundBooks(service.db);
});

test('a gift costs its price, has its number, and can be sold back, passed on and hidden', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const give = (gift: string, more: object = {}) => anna.ask('POST', '/api/gifts/send', { to_user_id: boris.me.id, gift, ...more });
  const shelf = (owner: Person, reader = owner) => reader.get<OwnedGift[]>(`/api/users/${owner.me.id}/gifts`);
  // Asks for the catalogue anew at each call, so that the stock can be compared before and after
  // the purchase.
  const lighthouse = async () => (await anna.get<GiftCatalogItem[]>('/api/gifts/catalog')).find(({ key }) => key === 'lighthouse');
  const { left = 0, limit = 0 } = (await lighthouse()) ?? {};

  expect((await give('mandarin')).status).toBe(404);
  expect((await give('snow')).body.error).toContain('разобрали');
  // Sent twice with one key: the price of 900 is taken once, which leaves 100, and the stock falls
  // by one.
  for (const _ of [1, 2]) await give('lighthouse', { message: 'Свети', anonymous: true, key: 'one' });
  expect(await balance(anna)).toBe(100);
  expect((await give('whale')).status).toBe(402);
  // Numbers follow the order of sale. With a limit of 100 and 40 left, 60 are sold and the next is
  // 61. `left` has to be the stock from before the purchase.
  const serial = limit - left + 1;
  expect(await lighthouse()).toMatchObject({ left: left - 1 });
  expect(await lastIn(boris, anna)).toMatchObject({ type: 'gift', text: 'Свети', media: { gift: 'lighthouse', serial, anonymous: true } });

  // Only the receiver learns who a gift is from.
  const [gift] = await shelf(boris);
  expect(gift).toMatchObject({ name: 'Маяк надежды', serial, message: 'Свети', from: { id: anna.me.id } });
  expect((await shelf(boris, vera))[0].from).toBeUndefined();
  // Hiding works for other people only: the owner still finds the gift on the shelf, and Vera sees
  // none.
  await boris.post(`/api/gifts/${gift.id}/hide`, { hidden: true });
  expect([(await shelf(boris)).length, (await shelf(boris, vera)).length]).toEqual([1, 0]);

  // Anna paid for the gift but no longer has it, so for her it can't be found.
  expect((await anna.ask('POST', `/api/gifts/${gift.id}/convert`)).status).toBe(404);
  await boris.post(`/api/gifts/${gift.id}/transfer`, { to_user_id: vera.me.id, key: 'on' });
  const [passed] = await shelf(vera);
  // The number stays with the gift when it is passed on, while the sender becomes Boris and Anna's
  // message is dropped.
  expect(passed).toMatchObject({ serial, acquired: 'transfer', from: { id: boris.me.id } });
  expect(passed.message).toBeUndefined();
  const sell = () => vera.post(`/api/gifts/${passed.id}/convert`, { key: 'sell' });
  // Selling back returns 720 of the 900, four fifths. The repeated key gets the same answer, but
  // Vera's balance grows once, to 1720.
  expect([await sell(), await sell()]).toEqual([{ amount: 720 }, { amount: 720 }]);
  expect([await balance(vera), (await shelf(vera)).length]).toEqual([1720, 0]);
  expectSoundBooks(service.db);
});

test('a withdrawal holds its sum until somebody at the console has decided', async () => {
  const anna = await (await newcomer()).listen();
  // Starting money can't be withdrawn, so without this every sum below would be refused for being
  // tied.
  untie(anna);
  const withdraw = (order: object) => anna.ask<WithdrawalRequest>('POST', '/api/wallet/withdraw', { method: 'card', ...order });
  const card = '2200 7001 5532 4410';
  // Each order fails for one reason. The first is a kopeck below the minimum and the last a kopeck
  // above the balance. The second card differs from the valid one in its last digit, which makes
  // its Luhn sum 41 instead of 40. The third number starts with 812, where the accepted one
  // further down starts with 921.
  for (const [order, words] of [
    [{ amount: 249.99, card }, '250'],
    [{ amount: 250, card: '2200 7001 5532 4411' }, 'номер карты'],
    [{ amount: 250, card: '+7 812 555-35-35', method: 'phone' }, 'номер телефона'],
    [{ amount: 1000.01, card }, 'Недостаточно'],
  ] as const)
    expect((await withdraw(order)).body.error).toContain(words);

  // The sum leaves the balance when it is asked for, not when it is paid: 600 stay and 400 are
  // pending. The same key leads back to the same request.
  const { id } = (await withdraw({ amount: 400, card, key: 'w' })).body;
  expect((await withdraw({ amount: 400, card, key: 'w' })).body.id).toBe(id);
  expect(await anna.get<WalletInfo>('/api/wallet')).toMatchObject({ balance: 600, pending_withdraw: 400, withdraw_min: 250 });
  expect(printed.at(-1)).toContain(`paid ${id}`);
  // A decision is final. Once the request is rejected, `paid` must not go through, or Anna would
  // have both the 400 and the payout.
  expect(runCommand(service, `reject ${id} Карта заблокирована`)).toContain('400');
  expect(runCommand(service, `paid ${id}`)).toContain('уже есть решение');
  expect(await anna.hear('notify')).toEqual({ kind: 'withdraw', status: 'rejected', amount: 400, comment: 'Карта заблокирована' });
  expect(await anna.get<WalletInfo>('/api/wallet')).toMatchObject({ balance: 1000, pending_withdraw: 0 });

  const phone = (await withdraw({ amount: 300.5, card: '+7 921 555-18-04', method: 'phone' })).body;
  runCommand(service, `paid ${phone.id}`);
  runCommand(service, `add ${anna.me.username} 0.5`);
  // The filter passes over other notices, such as one about the payout, that may come before this
  // one.
  expect(await anna.hear('notify', ({ kind }: Notice) => kind === 'topup')).toMatchObject({ amount: 0.5 });
  // The newest request comes first, and the numbers come back with their middle hidden.
  const [paid, rejected] = await anna.get<WithdrawalRequest[]>('/api/wallet/withdrawals');
  expect(paid).toMatchObject({ status: 'paid', card: '+7 921 •••-18-04', method_name: 'Мобильная связь' });
  expect(rejected).toMatchObject({ status: 'rejected', comment: 'Карта заблокирована', card: '2200 •••• 4410' });
  // The rejected 400 came back, 300.5 were paid out and 0.5 was added: 1000 − 300.5 + 0.5 = 700.
  expect(await balance(anna)).toBe(700);
  expectSoundBooks(service.db);
});

test('what accounts begin with can be spent, and never withdrawn, whoever has it in the end', async () => {
  const [anna, boris, vera, gleb] = [await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  const withdraw = (amount: number) => anna.ask('POST', '/api/wallet/withdraw', { amount, method: 'phone', card: '+7 921 555-18-04' });
  expect(await withdraw(250)).toMatchObject({ status: 402, body: { error: expect.stringContaining('только потратить') } });

  // From here on, tied money reaches Anna in three ways: this transfer brings 1000, the converted
  // gift 720 and the prize 1000. With her own 1000 that makes 3720, and all of it must still be
  // tied.
  await boris.post('/api/wallet/transfer', { to_user_id: anna.me.id, amount: 1000 });
  // Converting a gift returns most of its price.
  await vera.post('/api/gifts/send', { to_user_id: gleb.me.id, gift: 'lighthouse' });
  const [gift] = await gleb.get<OwnedGift[]>(`/api/users/${gleb.me.id}/gifts`);
  await gleb.post(`/api/gifts/${gift.id}/transfer`, { to_user_id: anna.me.id });
  // Passing a gift on makes a new row for the new owner, with the next id, so Anna sells that one
  // and not the gift that Gleb received.
  await anna.post(`/api/gifts/${gift.id + 1}/convert`);
  // The only participant wins.
  const chat = await channelOf(gleb, anna);
  await gleb.post(`/api/chats/${chat}/giveaways`, { kind: 'coins', prize: 1000, winners: 1, hours: 1 });
  const id = service.db.number`SELECT max(id) FROM giveaways`;
  await anna.post(`/api/giveaways/${id}/join`);
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
  service.timers.begin();
  await expect.poll(() => balance(anna)).toBe(3720);
  expect(await anna.get('/api/wallet')).toMatchObject({ tied: 3720 });
  expect((await withdraw(250)).status).toBe(402);

  // Earned money can be withdrawn, and purchases use up the tied money first.
  runCommand(service, `add ${anna.me.username} 300`);
  // Anna has 4020, of which 3720 are tied. The 3000 come out of the tied part and leave 720 of it,
  // so exactly the added 300 can be withdrawn. A kopeck more is refused.
  await anna.post('/api/wallet/transfer', { to_user_id: boris.me.id, amount: 3000 });
  expect([(await withdraw(300.01)).status, (await withdraw(300)).status]).toEqual([402, 200]);
  expectSoundBooks(service.db);
});

test('each deal gives back what it took: no way around leads starting money out, and none ties what was earned', async () => {
  const [thief, honest, friend] = [await newcomer(), await newcomer(), await newcomer()];
  untie(honest, friend);
  // Rounds to whole rubles, because refunds for time depend on the moment they are made and may be
  // some kopecks short. A missing value counts as nothing tied.
  const tied = async (who: Person) => Math.round((await who.get<WalletInfo>('/api/wallet')).tied ?? 0);
  for (const who of [honest, thief]) {
    const chat = await channelOf(who, friend);
    await who.post(`/api/chats/${chat}/giveaways`, { kind: 'coins', prize: 500, winners: 1, hours: 1 });
  }
  // The chats end in the opposite order to that in which the giveaways began. If tied money were
  // kept in one common pool, the first refund could take the share of the other person; each deal
  // has to remember its own.
  for (const who of [thief, honest]) {
    const [chat] = service.db.values<number>`SELECT chat_id FROM members WHERE user_id = ${who.me.id} AND role = 'owner'`;
    await who.ask('DELETE', `/api/chats/${chat}`, { for_all: true });
  }
  expect([await tied(thief), await tied(honest)]).toEqual([1000, 0]);

  // A seller who has withdrawn everything pays refunds from the tied money.
  const chat = await channelOf(thief, honest);
  await thief.post(`/api/chats/${chat}/subprice`, { price: 300 });
  // Friend pays 300 from money that isn't tied, and Thief earns 270 after the fee. That can be
  // withdrawn at once, since the only month has already begun.
  await friend.post(`/api/chats/${chat}/subscribe`, { months: 1 });
  const withdraw = () => thief.post<WithdrawalRequest>('/api/wallet/withdraw', { amount: 270, method: 'phone', card: '+7 921 555-18-04' });
  runCommand(service, `paid ${(await withdraw()).id}`);
  await thief.post(`/api/chats/${chat}/ban/${friend.me.id}`);
  // After the payout Thief has 1000, all tied. `takeBack` finds no free money there, so 270 leave
  // as tied and arrive as tied. Friend has the full 1000 again, 270 of it tied, and Thief keeps
  // 730. If the tie were dropped on the way, starting money could be withdrawn by Friend.
  expect([await balance(friend), await tied(friend), await tied(thief)].map(Math.round)).toEqual([1000, 270, 730]);

  // Throwing a subscriber out doesn't stop a payout that may be on its way to the seller.
  await thief.post('/api/wallet/transfer', { to_user_id: friend.me.id, amount: await balance(thief) });
  const vera = await newcomer();
  untie(vera);
  await vera.post(`/api/chats/${chat}/subscribe`, { months: 1 });
  // The request has to come before the ban. It takes the 270 out of the balance, which is then
  // empty, and `takeBack` never takes more than the balance. The other way round, the refund would
  // use up the money first.
  const { id } = await withdraw();
  await thief.post(`/api/chats/${chat}/ban/${vera.me.id}`);
  expect(runCommand(service, `paid ${id}`)).toContain('are paid out');
  expectSoundBooks(service.db);
});

test('an invoice is paid once, and a chat that is sold changes its owner together with the money', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const [bot] = await boris.get<User[]>('/api/users/search?q=coffee_bot');
  const { id: talk } = await boris.post<Chat>('/api/chats/private', { user_id: bot.id });
  await boris.say(talk, 'Сырники');
  const invoice = await boris.hear('message', ({ type }: Message) => type === 'invoice');
  // The key is a parameter, so that a repeated request can be told from a new attempt to pay the
  // same invoice.
  const pay = (who: Person, key: string) => who.ask('POST', `/api/invoices/${invoice.id}/pay`, { key });
  expect((await pay(vera, 'v')).status).toBe(404);
  // A repeat with the key `p` gets the answer of the first payment. The key `q` is a new attempt,
  // and the invoice is already paid. For Vera, who isn't in the chat with the bot, it doesn't
  // exist.
  expect([(await pay(boris, 'p')).status, (await pay(boris, 'p')).status, (await pay(boris, 'q')).status]).toEqual([200, 200, 400]);
  expect(await boris.hear('message_edit')).toMatchObject({ media: { invoice_id: invoice.id, status: 'paid', amount: 390 } });
  expect(await balance(boris)).toBe(610);

  const chat = await channelOf(anna, vera);
  const offer = (price: number) => anna.ask('POST', `/api/chats/${chat}/ownership`, { user_id: boris.me.id, price, hours: 24 });
  expect((await offer(9)).status).toBe(400);
  // A fee that has changed since it was shown is refused.
  expect((await anna.ask('POST', `/api/chats/${chat}/ownership`, { user_id: boris.me.id, price: 10, hours: 24, fee: 4 })).status).toBe(409);
  await offer(600);
  // A new offer replaces the one before it, so the first card is cancelled and can't be accepted
  // any more.
  await offer(99.99);
  const [withdrawn, open] = (await boris.get<Message<'chat_sale'>[]>(`/api/chats/${(await boris.chatWith(anna)).id}/messages`)).slice(-2);
  expect([withdrawn.media?.status, open.media?.status]).toEqual(['cancelled', 'pending']);
  const take = (who: Person, id = open.id) => who.ask<{ chat: Chat }>('POST', `/api/chat-sales/${id}/accept`);
  // The refusals differ: the first offer is cancelled, Vera isn't part of the deal, and Anna can't
  // accept her own offer.
  expect([(await take(boris, withdrawn.id)).status, (await take(vera)).status, (await take(anna)).status]).toEqual([400, 404, 403]);
  await anna.post(`/api/blocks/${boris.me.id}`);
  expect((await take(boris)).status, 'the seller has blocked him since').toBe(400);
  await anna.ask('DELETE', `/api/blocks/${boris.me.id}`);
  // The buyer joins the chat, even if banned there before, and counts as a new member.
  const joined = async (who: Person) => (await who.get<ChatStats>(`/api/chats/${chat}/stats?days=7`)).summary.joined;
  const before = await joined(anna);
  // Written straight to the table, so that the sale meets an old ban. It must lift the ban, and
  // the empty list below shows that it did.
  service.db.put('bans', { chat_id: chat, user_id: boris.me.id });
  // The fee is the one that the seller was told.
  service.db.put('settings', { name: 'chat_fee', value: '50' });
  expect((await take(boris)).body.chat).toMatchObject({ id: chat, role: 'owner' });
  expect([(await anna.chat(chat)).role, await joined(boris), await boris.get(`/api/chats/${chat}/bans`)]).toEqual([
    'member',
    before + 1,
    [],
  ]);
  // Boris had 610 and pays 99.99. The offer was made at 5 percent: 499.95 of 9999 kopecks is
  // rounded to 500, so Anna gets 94.99. The new fee of 50 percent would have left her with about
  // half.
  expect([await balance(anna), await balance(boris)]).toEqual([1094.99, 510.01]);
  service.db.delete('settings', 'chat_fee');
  expectSoundBooks(service.db);
});

test('what people give for the service stands in its open report, which only its staff change', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // The report may already hold entries, so everything below is compared with this state and not
  // with fixed sums.
  const before = await anna.get<SupportSummary>('/api/support');
  const given = await anna.post<SupportSummary>('/api/support', { amount: 50, comment: 'Так держать', anonymous: true });
  expect(given).toMatchObject({ total: before.total + 50, count: before.count + 1, my: 50 });
  // The entry is compared as a whole: a name or id of the giver in it would fail the test, since
  // the gift is anonymous.
  expect(given.recent[0]).toEqual({ amount: 50, comment: 'Так держать', created_at: expect.any(Number) });
  // Called twice with the same contents, so the only difference between the refusal and the
  // success is the right given in between.
  const spend = () => boris.ask<SupportSummary>('POST', '/api/support/spend', { title: 'Диск', amount: 30, date: '2026-01-05' });
  expect((await spend()).status).toBe(403);
  service.db.run`UPDATE users SET is_admin = 1 WHERE id = ${boris.me.id}`;
  const { spending, left } = (await spend()).body;
  const entry = spending.find(({ title }) => title === 'Диск');
  // 50 came in and 30 were spent, which is 20 more than before. The refused attempt has left no
  // trace.
  expect(left).toBe(before.left + 20);
  expectSoundBooks(service.db);
  // Deleting the expense gives its 30 back to the report. The books are checked before and after,
  // because the deletion moves money too.
  expect((await boris.ask<SupportSummary>('DELETE', `/api/support/spend/${entry?.id}`)).body.left).toBe(before.left + 50);
  expectSoundBooks(service.db);
});
