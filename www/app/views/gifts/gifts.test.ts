/*
 * Drives the gift shop, the sheet that orders a gift and the shelf of received gifts through their
 * visible buttons, with a scripted service in place of the network. A test presses a button by its
 * text, takes the request that follows from `service.next`, answers it, and waits with `until` for
 * the page to catch up. Requests have to be taken in the order in which the screens make them. The
 * first three tests enter through `open`, while the last one builds the shelf itself.
 */
import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { GiftCatalogItem, OwnedGift } from '#common/types';
import { giftsSection } from '#components/giftshelf';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { sendGift } from './send';

/**
 * Turns no-break spaces and line breaks into single spaces, so that a price can be written as "100
 * ₽" in a test however the page spaces it.
 */
const plain = (text: string | null | undefined): string => (text ?? '').replaceAll('\u00a0', ' ').replace(/\s+/g, ' ').trim();
const toast = () => plain($$('.toast').at(-1)?.textContent);
/**
 * Takes the last match in the document, because an open sheet may repeat a text that stands
 * further back: "Роза" is both in the wall and in the question. A text without a button makes the
 * test fail here.
 */
const press = (text: string) =>
  $$<HTMLButtonElement>('button')
    .findLast((button) => plain(button.textContent).includes(text))!
    .click();
const friend = { id: 4, name: 'Боря' };
/**
 * The key doubles as the visible name, so one word both finds the button and identifies the gift
 * in the request.
 */
const gift = (key: string, more: Partial<GiftCatalogItem> = {}): GiftCatalogItem => ({
  key,
  name: key,
  emoji: '🌹',
  price: 100,
  mark: 'as seen',
  ...more,
});

beforeEach(() => {
  freshApp();
  // The share is answered here for all tests, so they needn't take that request themselves.
  // Everything else gets undefined and waits for `service.next`.
  service.always = ({ path }) => (path === '/api/gifts/sell-info' ? { pct: 80 } : undefined);
});

async function open(catalog: GiftCatalogItem[]): Promise<void> {
  const opening = sendGift(friend);
  (await service.next('GET /api/gifts/catalog')).answer(catalog);
  // `sendGift` asks for the wallet only while the balance is unknown. Waiting for that request
  // alone would hang when the balance is known already, so whichever comes first ends the wait.
  await Promise.race([opening, service.next('GET /api/wallet').then((asked) => asked.answer({ balance: 100, history: [] }))]);
  await opening;
}

test('only gifts that there still are can be chosen, by the tiers that there are', async () => {
  await open([
    gift('Роза', { tier: 'epic' }),
    gift('Маяк', { tier: 'limited', limit: 5, left: 0 }),
    gift('Компас', { tier: 'limited', limit: 5, left: 3 }),
    gift('Ёлка', { retired: true }),
  ]);
  // The tabs follow the fixed order of tiers, not the catalogue, where the epic gift comes first.
  // "Ёлка" has no tier and adds no tab.
  expect($$('.gift-tabs > button').map(({ textContent }) => textContent)).toEqual(['Все', 'Коллекционные', 'Эпические']);
  // "Маяк" has 0 of 5 left and "Ёлка" is retired, so the second and fourth can't be pressed;
  // "Компас" still has 3.
  expect($$<HTMLButtonElement>('.gift-wall > button').map(({ disabled }) => disabled)).toEqual([false, true, false, true]);
  press('Эпические');
  expect($$('.gift-wall > button').map(({ hidden }) => hidden)).toEqual([false, true, true, true]);

  // A catalogue with nothing but retired gifts counts as empty, although it has an entry.
  await open([gift('Ёлка', { retired: true })]);
  expect($$('.sheet').at(-1)?.textContent).toContain('Подарков пока нет');
});

test('a gift goes out with its words, if there is enough for it', async () => {
  await open([gift('Роза')]);
  press('Роза');
  await until(() => expect($('.gift-name')?.textContent).toBe('Роза'));
  expect(plain($('.note')?.textContent)).toContain('продать его за 80% стоимости');
  // One kopeck less than the price has to be refused before a request is made.
  bus.emit('ws:wallet', { balance: 99.99 });
  press('Подарить за 100 ₽');
  await until(() => expect(toast()).toBe('Недостаточно рублей на балансе'));
  $<HTMLInputElement>('[name="message"]')!.value = '  ';
  bus.emit('ws:wallet', { balance: 100 });
  press('Подарить за 100 ₽');
  const asked = await service.next('POST /api/gifts/send');
  // The caption of two spaces arrives as an empty string. `mark` comes from the catalogue record
  // and `key` is added by `buy`; the order sheet itself passes neither in its fields.
  expect(asked.body).toEqual({
    to_user_id: 4,
    gift: 'Роза',
    mark: 'as seen',
    message: '',
    anonymous: false,
    key: expect.any(String),
  });
  asked.answer({ ok: true });
  await until(() => expect(toast()).toBe('Подарок отправлен 🎁'));
});

test('the shop and the question follow the catalogue', async () => {
  await open([gift('Роза'), gift('Маяк', { tier: 'epic' })]);
  // Enough for the later prices of 110 and 120, so the check of the balance does not step in.
  bus.emit('ws:wallet', { balance: 500 });
  press('Роза');
  await until(() => expect($('.gift-name')?.textContent).toBe('Роза'));
  // Typed before both changes of the offer; the last order must still carry it.
  $<HTMLInputElement>('[name="message"]')!.value = 'Тебе';
  const order = (price: number) => {
    press(`Подарить за ${price} ₽`);
    return service.next('POST /api/gifts/send');
  };
  // The refused order makes the sheet fetch the catalogue again, which is why the next request is
  // a GET.
  (await order(100)).answer({ error: 'Предложение изменилось' }, 409);
  (await service.next('GET /api/gifts/catalog')).answer([gift('Роза', { price: 110 })]);
  await until(() => expect(plain($('.sheet-foot')?.textContent), 'the question shows what is offered by now').toBe('Подарить за 110 ₽'));
  expect(toast()).toBe('Предложение изменилось');

  // The wall and the question both listen to this news, and one answer has to bring both up to
  // date.
  bus.emit('ws:gifts_changed', {});
  (await service.next('GET /api/gifts/catalog')).answer([gift('Роза', { price: 120, mark: 'dearer' }), gift('Кит')]);
  await until(() => expect($$('.gift-wall .name').map(({ textContent }) => textContent)).toEqual(['Роза', 'Кит']));
  await until(() => expect(plain($('.sheet-foot')?.textContent)).toBe('Подарить за 120 ₽'));
  const again = await order(120);
  expect(again.body).toMatchObject({ mark: 'dearer', message: 'Тебе' });
  again.answer({ ok: true });
  await until(() => expect(toast()).toBe('Подарок отправлен 🎁'));
});

test('what stands on the own shelf can be sold, hidden, and tells where it is from', async () => {
  // A price of 9.99 at 80% is 7.992, which is rounded to the 7,99 expected below.
  const owned = (id: number, more: Partial<OwnedGift> = {}): OwnedGift => ({ ...gift(`№ ${id}`), id, price: 9.99, created_at: 0, ...more });
  const loading = giftsSection(1, true);
  (await service.next('GET /api/users/1/gifts')).answer([
    owned(1, { acquired: 'admin' }),
    owned(2, { acquired: 'market', from: friend, on_market: true }),
    owned(3, { tier: 'limited', limit: 10, serial: 7, message: 'Свети' }),
  ]);
  const shelf = (await loading)!;
  document.body.append(shelf);
  // Ids start at 1 and positions at 0, so the gift at position 2 is "№ 3". Waiting for that name
  // makes sure that the text is read from the new sheet and not from an earlier one.
  const look = async (at: number) => {
    $$('.gift-wall > button', shelf)[at].click();
    await until(() => expect($$('.gift-name').at(-1)?.textContent).toBe(`№ ${at + 1}`));
    return plain($$('.sheet').at(-1)?.textContent);
  };
  expect(await look(2)).toMatch(/Коллекционный · #7 из 10.*От когоАноним.*«Свети»/);
  expect(await look(1)).toMatch(/ПродавецББоря.*Скрыть из профиля/);
  // A gift on the market can't be passed on, but it can still be hidden.
  expect($$('.sheet').at(-1)?.textContent).not.toContain('Передать другу');
  expect(await look(0)).toMatch(/От когоАдминистрация Vantiro.*Продать за 7,99 ₽/);

  press('Скрыть из профиля');
  const asked = await service.next('POST /api/gifts/1/hide');
  expect(asked.body).toEqual({ hidden: true });
  asked.answer({ ok: true });
  await until(() => expect($$('.gift-wall > .veiled', shelf)).toHaveLength(1));

  await look(0);
  press('Продать за');
  await until(() => expect(plain($('.modal')?.textContent)).toContain('Вы получите 7,99 ₽ (80% стоимости)'));
  // "Продать" is also part of the button in the sheet; the one in the dialog is meant, as it comes
  // last.
  press('Продать');
  (await service.next('POST /api/gifts/1/convert')).answer({ amount: 7.99 });
  await until(() => expect([toast(), $$('.gift-wall > button', shelf).length]).toEqual(['Продано: +7,99 ₽', 2]));
});
