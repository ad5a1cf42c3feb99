/*
 * Checks the pack market over HTTP, from making and listing a pack to selling, searching and
 * removing it. New people act as author, buyer and bystander, and the helpers upload a picture,
 * publish a pack with one picture and send an order. Balances start at 1000, so the expected sums
 * follow from the price and the fee. The tests go round the requests only for what these don't
 * offer, such as a moderator's command, a granted subscription or closing an account directly.
 */
import { expect, test } from 'vitest';
import type { CreatorPacks, MarketPack, OpenCreatorPack, OpenMarketPack } from '#common/records/packmarket';
import type { CustomEmoji, EmojiPack, StickerPack, UploadResult, WalletInfo } from '#common/types';
import { closeAccount } from '../auth/closing';
import { runCommand } from '../base/commands';
import { grantPremium } from '../premium';
import { expectSoundBooks, newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

const balance = async (who: Person): Promise<number> => (await who.get<WalletInfo>('/api/wallet')).balance;

/**
 * `size` is the length of the filler text in the picture, so a test can go over the size limit on
 * purpose.
 */
async function upload(person: Person, size = 7): Promise<string> {
  const headers = { Authorization: `Bearer ${person.token}`, 'Content-Type': 'image/png' };
  const answer = await fetch(`${service.url}/api/upload?name=a.png`, {
    method: 'PUT',
    headers,
    body: sampleOf('image/png', 'a'.repeat(size)),
  });
  return ((await answer.json()) as UploadResult).url;
}

/**
 * Publishes a pack with one picture. Each change is a request of its own, and `listed` goes last
 * because a pack has to have a picture before it can be listed, and its price should be set by
 * then.
 */
async function packOf(author: Person, changes: object = {}): Promise<number> {
  const { id } = await author.post<OpenCreatorPack>('/api/creator/packs', { title: 'Ёжики', type: 'stickers' });
  await author.post(`/api/creator/packs/${id}/items`, { url: await upload(author), emoji: '🦔' });
  for (const [name, value] of Object.entries({ ...changes, listed: true }))
    expect((await author.ask('PATCH', `/api/creator/packs/${id}`, { [name]: value })).status).toBe(200);
  return id;
}

/**
 * Returns the whole answer instead of failing on a refusal, since many tests expect one.
 */
const buy = (who: Person, id: number, order: object = {}) => who.ask('POST', `/api/packmarket/${id}/buy`, order);

test('an author gets their share of a pack, whoever has paid once has it for good, and there is no way around the price', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const id = await packOf(anna, { price: 99.9, description: 'Колючие' });
  // The buyer hasn't paid yet, so they see the author's price. The fee is the percentage that the
  // service keeps.
  expect(await boris.get(`/api/packmarket/${id}`)).toMatchObject({ price: 99.9, owned: false, mine: false, fee: 5, sales: 0, count: 1 });
  // Installing a pack directly is the way around the market, and it asks for payment too.
  expect((await boris.ask('POST', `/api/stickers/packs/${id}/install`)).status).toBe(402);
  // The price has changed since it was shown, so nothing is bought.
  expect((await buy(boris, id, { price: 50 })).status).toBe(409);
  expect(await balance(boris)).toBe(1000);

  // Two requests at the same time with one key count as one purchase. The third, with another key,
  // comes from somebody who already has the pack, so it costs nothing either.
  await Promise.all([1, 2].map(() => buy(boris, id, { key: 'one', price: 99.9 })));
  await buy(boris, id, { key: 'two' });
  // Five percent of 99.9 is 4.995, rounded to 5. The author gets 94.9 on top of 1000, and the
  // buyer is left with 1000 - 99.9 = 900.1.
  expect([await balance(anna), await balance(boris)]).toEqual([1094.9, 900.1]);
  expect(await boris.get('/api/stickers')).toMatchObject([{ id, installed: true }]);
  expect(await anna.get('/api/creator/packs')).toMatchObject({
    total_earned: 94.9,
    packs: [{ id, sales: 1, earned: 94.9, cover: { emoji: '🦔' } }],
  });

  await boris.ask('DELETE', `/api/stickers/packs/${id}`);
  // Taking the pack out of one's collection ends `owned` but not the payment: the price is now 0,
  // and installing it again below is free.
  expect(await boris.get(`/api/packmarket/${id}`)).toMatchObject({ price: 0, owned: false });
  // A deleted pack stays with its buyers, even when its author closes their account.
  expect((await anna.ask('DELETE', `/api/stickers/packs/${id}`)).status).toBe(409);
  await boris.post(`/api/stickers/packs/${id}/install`);
  // Unlike the request above, which is refused with 409, this one takes the pack off the market
  // and leaves it with its buyer.
  await anna.ask('DELETE', `/api/creator/packs/${id}`);
  expect((await (await newcomer()).ask('GET', `/api/packmarket/${id}`)).status).toBe(404);
  // Closing the account is called directly, in a transaction, so that all its changes are made
  // together.
  service.db.transaction(() => closeAccount(service, service.db.get('users', anna.me.id)!));
  expect(await boris.get<StickerPack[]>('/api/stickers')).toMatchObject([{ id, stickers: [{ emoji: '🦔' }] }]);
  expect(await balance(boris)).toBe(900.1);
  expectSoundBooks(service.db);
});

test('nobody pays for pictures that are gone, and those who have paid keep them', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const id = await packOf(anna, { price: 100 });
  const path = `/api/creator/packs/${id}`;
  await anna.post(`${path}/items`, { url: await upload(anna), emoji: '🦔' });
  const { items } = await anna.get<OpenCreatorPack>(path);
  // Takes a place in `items`, which was read once and doesn't shrink when pictures are removed, so
  // 0 and 1 are two different pictures.
  const drop = async (at: number) => (await anna.ask('DELETE', `/api/creator/items/${items[at].id}`)).status;
  expect(await drop(0)).toBe(200);
  expect(await drop(1)).toBe(200);
  // With its last picture gone the pack leaves the market by itself, which is why the purchase
  // below ends in 404 and costs nothing.
  expect(await anna.get(path)).toMatchObject({ count: 0, listed: false });
  expect((await buy(boris, id, { price: 100 })).status).toBe(404);
  expect(await balance(boris)).toBe(1000);

  const sold = await packOf(anna, { price: 100 });
  expect((await buy(boris, sold, { price: 100, count: 1 })).status).toBe(200);
  // The picture of the second pack becomes number 2 in `items`, so `drop` can reach it as well.
  items.push(...(await anna.get<OpenCreatorPack>(`/api/creator/packs/${sold}`)).items);
  // The second removal finds nothing: for the author the picture is gone, although a buyer still
  // has it.
  expect([await drop(2), await drop(2)]).toEqual([200, 404]);
  const count = async (who: Person) => (await who.ask<OpenMarketPack>('GET', `/api/packmarket/${sold}`)).body.count;
  expect(await anna.get(`/api/creator/packs/${sold}`)).toMatchObject({ count: 0, listed: false });
  // The author counts no pictures, but the buyer still has the one they paid for, both in the
  // market's view and among their stickers.
  expect([await count(boris), (await boris.get<StickerPack[]>('/api/stickers'))[0].stickers.length]).toEqual([1, 1]);
  // Later buyers get the pictures of that time.
  await anna.post(`/api/creator/packs/${sold}/items`, { url: await upload(anna), emoji: '🦊' });
  await anna.ask('PATCH', `/api/creator/packs/${sold}`, { listed: true });
  const clara = await newcomer();
  await buy(clara, sold);
  // The first buyer has the removed picture and the new one. The second came after the removal and
  // has only the new one.
  expect([await count(boris), await count(clara)]).toEqual([2, 1]);
  // A picture that is removed and added again is there once.
  await anna.post(`/api/creator/packs/${sold}/items`, { url: items[2].url, emoji: '🦔' });
  // The picture that came back isn't counted twice for the first buyer, who stays at 2, while the
  // second buyer now gets it and goes from 1 to 2.
  expect([await count(boris), await count(clara)]).toEqual([2, 2]);
});

test('only one’s own pictures are sold, within their limits, and not what a moderator has taken out', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.post<OpenCreatorPack>('/api/creator/packs', { title: ' Лисы ', type: 'stickers' });
  const change = (body: object, who = anna) => who.ask<OpenCreatorPack>('PATCH', `/api/creator/packs/${id}`, body);
  const add = (url: string, emoji = '🙂') => anna.ask<CustomEmoji>('POST', `/api/creator/packs/${id}/items`, { url, emoji });
  // An empty pack can't be listed.
  expect((await change({ listed: true })).status).toBe(400);
  const foreign = await upload(boris);
  expect((await add(foreign)).status).toBe(403);
  // The filler alone is one byte longer than 2 MiB.
  expect((await add(await upload(anna, 2 * 1024 * 1024 + 1))).status).toBe(413);
  expect((await add(await upload(anna), 'лиса')).status).toBe(400);
  // People can put pictures from chats into their own packs, but can't offer these.
  await anna.post(`/api/stickers/packs/${id}/stickers`, { url: foreign });
  // The pack now holds a picture that somebody else uploaded, and that is enough to refuse the
  // listing.
  expect((await change({ listed: true })).status).toBe(403);
  const [{ id: item }] = (await anna.get<OpenCreatorPack>(`/api/creator/packs/${id}`)).items;
  expect((await boris.ask('DELETE', `/api/creator/items/${item}`)).status).toBe(403);
  await anna.ask('DELETE', `/api/creator/items/${item}`);
  // This emoji is made of several code points, which must still count as one.
  await add(await upload(anna), '👩‍🚀');
  expect((await change({ listed: true }, boris)).status).toBe(403);
  expect((await change({ listed: true })).body).toMatchObject({ listed: true, title: 'Лисы' });
  // Once the pack is listed, the way that let the foreign picture in before is closed too.
  expect((await anna.ask('POST', `/api/stickers/packs/${id}/stickers`, { url: foreign })).status).toBe(403);
  // Below zero, under the lowest price, not a number, and over the highest price. Fractions as
  // such are fine, as the 99.9 in the first test shows.
  for (const price of [-1, 0.5, '5', 1e9]) expect((await change({ price })).status).toBe(400);

  runCommand(service, `ban ${id}`);
  // While the ban lasts, the author can't undo it by listing the pack again.
  expect((await change({ listed: true })).status).toBe(403);
  expect(await anna.get('/api/creator/packs')).toMatchObject({ packs: [{ banned: true, listed: false }] });
  await anna.ask('DELETE', `/api/creator/packs/${id}`);
  expect((await anna.get<CreatorPacks>('/api/creator/packs')).packs).toEqual([]);
});

test('what is sold isn’t given away in another pack', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const sold = await packOf(anna, { price: 100 });
  const { items } = await boris.get<OpenMarketPack>(`/api/packmarket/${sold}`);
  const { id } = await boris.post<StickerPack>('/api/stickers/packs', { title: 'Даром' });
  await boris.post(`/api/stickers/packs/${id}/stickers`, { url: items[0].url });
  // The free pack holds a picture that is on sale for 100 elsewhere, so others can't install it.
  // When the author drops the price to 0, the same request works.
  expect((await vera.ask('POST', `/api/stickers/packs/${id}/install`)).status).toBe(403);
  await anna.ask('PATCH', `/api/creator/packs/${sold}`, { price: 0 });
  expect((await vera.ask('POST', `/api/stickers/packs/${id}/install`)).status).toBe(200);
});

test('subscribers make emoji, which stand in the texts of those who take them', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const make = () => anna.ask<OpenCreatorPack>('POST', '/api/creator/packs', { title: 'Знаки', type: 'emoji' });
  // An emoji pack can't be made without a subscription. Taking one needs none, as the buyer below
  // shows.
  expect((await make()).status).toBe(403);
  grantPremium(service, anna.me.id, 1);
  const { id } = (await make()).body;
  await anna.post(`/api/creator/packs/${id}/items`, { url: await upload(anna), emoji: '✨' });
  await anna.ask('PATCH', `/api/creator/packs/${id}`, { listed: true });
  expect((await buy(boris, id)).status).toBe(200);
  expect(await boris.get<EmojiPack[]>('/api/emoji/mine')).toMatchObject([{ title: 'Знаки', items: [{ emoji: '✨' }] }]);
});

test('the market is searched by words and sorted', async () => {
  const anna = await newcomer();
  const found = async (query: string) => (await anna.get<MarketPack[]>(`/api/packmarket?${query}`)).map(({ title }) => title);
  expect(await found('type=stickers&sort=top')).toContain('Кот Борщ');
  expect(await found('type=emoji&sort=new')).toContain('Капельки');
  // The beginning of a word is enough, in upper or lower case.
  expect(await found(`type=stickers&q=${encodeURIComponent('ПЕЛЬМ')}`)).toEqual(['Пельмени с характером']);
  expect(await found(`type=stickers&q=${encodeURIComponent('"*')}`)).toEqual([]);
  const prices = (await anna.get<OpenMarketPack[]>('/api/packmarket?type=stickers&sort=cheap')).map(({ price }) => price);
  // `toSorted` returns a new array. With `sort`, the prices would be put in order in place and
  // then compared with themselves.
  expect(prices).toEqual(prices.toSorted((a, b) => a - b));
});
