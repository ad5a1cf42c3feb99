/*
 * Tests buying and wearing frames, and the three ways to get an official sticker pack, through
 * requests of fresh accounts. Both tests compare balances to show that repeats cost nothing, and
 * end by checking the books.
 */
import { expect, test } from 'vitest';
import type { ShopCatalog, StorePack } from '#common/records/shop';
import type { User, WalletInfo } from '#common/types';
import { grantPremium } from '../premium';
import { expectSoundBooks, newcomer, type Person, service, useService } from '../testing';

useService();

const balance = async (who: Person): Promise<number> => (await who.get<WalletInfo>('/api/wallet')).balance;

test('a frame is bought once, worn by who owns it, and seen by others', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const wear = (frame: unknown) => anna.ask('POST', '/api/shop/equip', { frame });
  const seen = async () => (await boris.get<User>(`/api/users/${anna.me.id}`)).frame;
  expect((await wear('frame_ice')).status).toBe(403);
  // Two requests at once with the same key stand for a repeated click; the next one has a new key,
  // but the frame is already owned.
  await Promise.all([1, 2].map(() => anna.ask('POST', '/api/shop/buy', { item: 'frame_ice', key: 'one' })));
  await anna.post('/api/shop/buy', { item: 'frame_ice', key: 'two' });
  // A newcomer has 1000, so 810 means a single charge of 190. A second one would leave 620.
  expect(await balance(anna)).toBe(810);
  expect(await anna.get<ShopCatalog>('/api/shop')).toMatchObject({ owned: ['frame_ice'] });
  // Buying alone doesn't put the frame on.
  expect(await seen()).toBeUndefined();
  expect((await wear('frame_ice')).status).toBe(200);
  expect(await seen()).toBe('frame_ice');
  expect((await wear('polar')).status).toBe(403);
  await wear(null);
  expect(await seen()).toBeUndefined();
  expectSoundBooks(service.db);
});

test('official packs are free, part of the subscription, or for sale', async () => {
  const [anna, vera] = [await newcomer(), await newcomer()];
  grantPremium(service, vera.me.id, 1);
  const packs = await anna.get<StorePack[]>('/api/stickers/store');
  const [free, premium, paid] = ['Уголёк', 'Ночная смена', 'Переменная облачность'].map(
    (name) => packs.find(({ title }) => title === name)!,
  );
  const add = async (who: Person, { id }: StorePack) => (await who.ask('POST', `/api/stickers/store/${id}/add`)).status;
  // Anna has no subscription and gets 403 for the premium pack, which Vera may add.
  expect([await add(anna, free), await add(anna, premium), await add(vera, premium)]).toEqual([200, 403, 200]);
  // The request that adds a pack from a chat must not get around the price.
  expect((await anna.ask('POST', `/api/stickers/packs/${premium.id}/install`)).status).toBe(403);
  expect((await anna.ask('POST', `/api/stickers/packs/${paid.id}/install`)).status).toBe(402);
  // The price has risen since it was shown.
  const seen = { price: paid.price - 1 };
  expect([(await anna.ask('POST', `/api/stickers/store/${paid.id}/add`, seen)).status, await balance(anna)]).toEqual([409, 1000]);
  // The elements are awaited in order, so the balance is read after both additions and shows one
  // payment.
  expect([await add(anna, paid), await add(anna, paid), await balance(anna)]).toEqual([200, 200, 1000 - paid.price]);
  await anna.ask('DELETE', `/api/stickers/packs/${paid.id}`);
  // Removing the pack keeps the purchase: it is no longer owned, but costs her nothing to add
  // again.
  expect(await anna.get(`/api/stickers/store/${paid.id}`)).toMatchObject({ owned: false, my_price: 0, price: paid.price });
  expectSoundBooks(service.db);
});
