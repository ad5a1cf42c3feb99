/*
 * Drives the subscription sheet and the price dialog through the page, with a test service in
 * place of the network. A test opens a view, presses buttons by their text, takes the request it
 * expects, answers it and waits for the toast or the changed state. Until a request is answered
 * the view stays in its waiting state, which is what the double tap relies on.
 */
import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { plansOf } from '#common/account/subscription';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { setChannelPrice } from './price';
import { subscribeToChannel } from './subscribe';

beforeEach(() => freshApp());

/**
 * Takes the first button in document order that contains the text; when there is none, the click
 * throws and the test fails at once.
 */
const press = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button')].find((button) => button.textContent?.includes(text))!.click();
/**
 * The newest toast is the last one in the document. Non-breaking spaces become plain ones so that
 * the expected texts can be typed normally.
 */
const toast = () => [...document.querySelectorAll('.toast')].at(-1)?.textContent?.replaceAll('\u00a0', ' ');

// Totals for 1, 3 and 12 months, with 10% off three months and 20% off a year. For 99.99 that is
// 299.97 × 0.9 = 269.973, rounded to 269.97, and 1199.88 × 0.8 = 959.904, rounded to 959.9.
test.each([
  [100, [100, 270, 960]],
  [99.99, [99.99, 269.97, 959.9]],
])('a channel at %d ₽ a month costs %o', (price, totals) => {
  expect(plansOf(price).map(({ total }) => total)).toEqual(totals);
});

test('a subscription is paid once, however often one taps, and may be tried again when there was too little money', async () => {
  // The tags in the title must appear as plain text, not as markup. `sub_mark` has to come back as
  // `mark` in the request.
  subscribeToChannel({ id: 3, type: 'channel', title: '<i>Маяк</i>', sub_price: 100, sub_mark: 'seen' });
  expect(document.querySelector('.sheet')?.textContent?.replaceAll('\u00a0', ' ')).toMatch(/<i>Маяк<\/i>.*90 ₽ в месяц.*−10%.*270 ₽/s);
  press('Год');
  press('Подписаться');
  // This tap comes before the first answer and must send nothing: the count of 2 at the end is the
  // refused attempt plus the retry.
  press('Подписаться');
  const asked = await service.next('POST /api/chats/3/subscribe');
  expect(asked.body).toEqual({ months: 12, mark: 'seen', key: expect.any(String) });
  asked.answer({ error: 'Недостаточно средств', code: 'short_of_money' }, 402);
  await until(() => expect(toast()).toBe('Недостаточно рублей на балансе'));
  press('Подписаться');
  const again = await service.next('POST /api/chats/3/subscribe');
  // The key is left out of this comparison, so the test doesn't say whether a retry gets a new
  // one.
  expect(again.body).toMatchObject({ months: 12, mark: 'seen' });
  again.answer({ chat: { id: 3, type: 'channel', title: 'Маяк', member: true }, until: new Date(2027, 0, 9).getTime() });
  await until(() => expect(toast()).toBe('Подписка оформлена до 09.01.2027'));
  expect(service.count('POST /api/chats/3/subscribe')).toBe(2);
});

test('a price that has changed is shown before anybody pays it', async () => {
  subscribeToChannel({ id: 4, type: 'channel', title: 'Маяк', sub_price: 100 });
  press('Подписаться');
  // The 409 has to lead to a fresh request for the chat, whose new price then reaches both the
  // state and a second sheet.
  (await service.next('POST /api/chats/4/subscribe')).answer({ error: 'Цена подписки изменилась' }, 409);
  (await service.next('GET /api/chats/4')).answer({ id: 4, type: 'channel', title: 'Маяк', sub_price: 5000 });
  await until(() => expect([toast(), state.chats.get(4)?.sub_price]).toEqual(['Цена подписки изменилась', 5000]));
  // The last sheet is the reopened one; the old one may still be in the document.
  expect([...document.querySelectorAll('.sheet')].at(-1)?.textContent?.replaceAll('\u00a0', ' ')).toContain('5 000 ₽');
});

// An empty field counts as 0 and makes the channel free.
test.each([
  ['150', 150, 'Подписка: 150 ₽ в месяц'],
  ['', 0, 'Канал снова бесплатный'],
])('the price "%s" is saved as %d', async (typed, price, told) => {
  // Not awaited yet, because the promise stays open until the dialog has been answered and the
  // price saved.
  const asks = setChannelPrice({ id: 3, type: 'channel', title: 'Маяк' });
  (await service.next('GET /api/paid/terms')).answer({ fee: 12 });
  const field = await vi.waitUntil(() => document.querySelector<HTMLInputElement>('.modal input'));
  // The chat has no price, so the field suggests 99; the share of 88% below is 100 minus the fee
  // of 12.
  expect(field.value).toBe('99');
  expect(field.closest('.modal')?.textContent).toContain('Вы получаете 88% от оплаты');
  field.value = typed;
  press('Сохранить');
  const asked = await service.next('POST /api/chats/3/subprice');
  expect(asked.body).toEqual({ price, fee: 12 });
  asked.answer({ id: 3, type: 'channel', title: 'Маяк', sub_price: price });
  await asks;
  expect(toast()).toBe(told);
});
