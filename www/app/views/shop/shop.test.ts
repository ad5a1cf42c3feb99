/*
 * Tests the shop page in a real document against a simulated service, whose requests are awaited
 * and answered one by one. They cover the labels and prices of sticker packs, the purchase of a
 * wallpaper with and without enough money, and the refresh of stored wallpapers. Since the service
 * answers only when told to, the order of the answers has to follow the order in which the page
 * asks.
 */
import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { ShopCatalog, StorePack } from '#common/records/shop';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { wallpaperCss } from '#media/wallpapers';
import { openShop } from './page';
import './start';

/**
 * One wallpaper is owned and one is not. The CSS of 'sly' carries a second property, which must
 * not reach the page.
 */
const CATALOGUE: ShopCatalog = {
  items: [
    { key: 'frame_ice', type: 'frame', title: 'Лёд', price: 190 },
    { key: 'rain', type: 'bg', title: 'Дождь', price: 90, css: 'linear-gradient(#123456, #654321)' },
    { key: 'sly', type: 'bg', title: 'Хитрый', price: 90, css: 'red;position:fixed' },
  ],
  owned: ['rain'],
};
const PACK: StorePack = { id: 1, title: 'Лисы', count: 2, premium: false, sample: [], owned: false, price: 0, my_price: 0 };

// Open pages are closed before the app is reset. The user starts without a subscription, and a
// test that needs one sets it itself.
beforeEach(() => {
  closeAllPages();
  freshApp();
  state.me = { id: 1, name: 'Аня' };
});

const buttons = () => [...document.querySelectorAll<HTMLElement>('.shop-shelf .btn, .shop-good')];
/**
 * The pattern also matches no-break spaces, so prices can be compared with a plain space.
 */
const words = (element: Element) => element.textContent!.replace(/\s+/g, ' ').trim();
/**
 * The last match is taken, because a dialog's buttons come after those of the page. The text must
 * match in full; without a match the call throws.
 */
const press = (text: string) => [...document.querySelectorAll<HTMLElement>('button')].findLast((button) => words(button) === text)!.click();
const toasts = () => [...document.querySelectorAll('.toast')].map(words);

test('what a pack costs depends on the subscription, and one that needs it leads there without buying', async () => {
  const packs: StorePack[] = [
    PACK,
    { ...PACK, id: 2, owned: true },
    { ...PACK, id: 3, premium: true },
    { ...PACK, id: 4, premium: true, price: 99, my_price: 99 },
  ];
  const labels = async () => {
    // The owned list is null and the next answer holds two broken packs. The page must cope with
    // the first and drop the others, leaving four buttons.
    (await service.next('GET /api/shop')).answer({ ...CATALOGUE, owned: null });
    (await service.next('GET /api/stickers/store')).answer([null, { id: 9 }, ...packs]);
    await until(() => expect(buttons()).toHaveLength(4));
    return buttons().map(words);
  };
  openShop('stickers');
  expect(await labels()).toEqual(['Бесплатно: Лисы', 'Добавлен: Лисы', '⭐ Premium: Лисы', '99 ₽: Лисы']);
  press('⭐ Premium: Лисы');
  await until(() => expect(document.querySelector('.modal h2')?.textContent).toBe('Набор для Premium'));
  press('Отмена');
  expect(service.count('POST')).toBe(0);

  // The same four packs again, now with a subscription. Pack 4 becomes free although its my_price
  // is still 99, so the label depends on the user too.
  closeAllPages();
  state.me = { id: 1, name: 'Аня', premium: true };
  openShop('stickers');
  expect(await labels()).toEqual(['Бесплатно: Лисы', 'Добавлен: Лисы', 'Бесплатно: Лисы', 'Бесплатно: Лисы']);
});

test('the device keeps the looks of bought backgrounds; without money nothing is bought', async () => {
  openShop('bg');
  (await service.next('GET /api/shop')).answer({ ...CATALOGUE, items: [null, {}, ...CATALOGUE.items] });
  await until(() => expect(buttons().map(words)).toEqual(['ДождьКуплено', 'Хитрый90 ₽']));
  expect(wallpaperCss('shop:rain')).toContain('linear-gradient(#123456, #654321)');
  // CSS.supports refuses the value with the extra property, so the style stays empty instead of
  // being applied in part.
  expect(buttons()[1].querySelector('.shop-bg')!.getAttribute('style')).toBe('');

  bus.emit('ws:wallet', { balance: 50 });
  press('Хитрый90 ₽');
  // The balance is asked for again at the tap. With 50 against a price of 90 the purchase stops at
  // a message; with 500 below, the same tap leads to the question.
  (await service.next('GET /api/wallet')).answer({ balance: 50, history: [] });
  await until(() => expect(toasts()).toContain('Недостаточно рублей на балансе'));
  press('Хитрый90 ₽');
  (await service.next('GET /api/wallet')).answer({ balance: 500, history: [] });
  await until(() => expect(document.querySelector('.modal p')?.textContent).toBe('90\u00a0₽'));
  press('Купить');
  expect((await service.next('POST /api/shop/buy')).body).toEqual({ item: 'sly', key: expect.any(String) });
});

test('a background that is bought on another device is known here', async () => {
  // The names stored by an earlier test are removed, so that finding them later proves they were
  // written again. The shop page isn't opened here: the refresh event alone must cause the
  // request.
  localStorage.removeItem('qx_shop_names');
  bus.emit('ws:me:refresh', {});
  (await service.next('GET /api/shop')).answer(CATALOGUE);
  await until(() => expect(localStorage.getItem('qx_shop_names')).toContain('Дождь'));
});
