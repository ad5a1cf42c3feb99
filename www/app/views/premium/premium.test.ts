import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Me, PremiumPlan } from '#common/types';
import { avatarWithVideo, themeGrad } from '#components/profilelook';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { bestPlan, openPremium, planCards } from './page';
import { openProfileStyle } from './style';
import { refusal } from './stylevideo';
import './start';

const ME: Me = { id: 1, name: 'Аня' };
/**
 * The two longer terms tie on purpose: 500 / 3 and 2000 / 12 both round to 167 a month, and both
 * save 17 percent. This shows that the first of equal terms is marked.
 */
const PLANS: PremiumPlan[] = [
  { key: 'm1', title: '1 месяц', months: 1, price: 200 },
  { key: 'm3', title: '3 месяца', months: 3, price: 500, save: 17 },
  { key: 'm12', title: '1 год', months: 12, price: 2000, save: 17 },
];

beforeEach(() => {
  closeAllPages();
  freshApp();
  // A copy, so that a test which changes fields of the user leaves `ME` as it was.
  state.me = { ...ME };
});

/**
 * Tags become spaces rather than nothing, so that the words of neighbouring elements don't run
 * together. No-break spaces become ordinary ones, which lets the expected prices be typed
 * normally.
 */
const plain = (text: unknown) =>
  String(text)
    .replace(/<[^>]*>/g, ' ')
    .replaceAll('\u00a0', ' ')
    .replace(/\s+/g, ' ')
    .trim();
/**
 * Takes the last match in document order. If no button matches, the click throws and the test
 * fails at once. A string is treated as a regular expression by `match`.
 */
const press = (text: string | RegExp) =>
  [...document.querySelectorAll<HTMLElement>('button')].findLast((button) => plain(button.innerHTML).match(text))!.click();
const toasts = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => plain(textContent));

test('a term is compared with single months, and the first of the best ones is marked', () => {
  expect(planCards(PLANS, 'm3').map(plain)).toEqual([
    '1 месяц Без автопродления 200 ₽',
    '3 месяца Выгодно 167 ₽ в месяц −17% вместо 600 ₽, 500 ₽',
    '1 год 167 ₽ в месяц −17% вместо 2 400 ₽, 2 000 ₽',
  ]);
  // Without a term of one month there is nothing to compare with, so the "вместо" part is gone
  // while the saving stays.
  expect(planCards(PLANS.slice(2), '').map(plain)).toEqual(['1 год Выгодно 167 ₽ в месяц −17% 2 000 ₽']);
  // With no `save` on any plan, none is better than another, and the first one wins.
  expect(bestPlan(PLANS.map(({ save: _, ...plan }) => plan))?.key).toBe('m1');
});

test('one pays at the price that one has seen; only the gift of another is news', async () => {
  openPremium();
  (await service.next('GET /api/premium')).answer({ plans: PLANS, active: false, balance: 400 });
  await until(() => expect(document.querySelector('.pay-foot')?.textContent).toContain('Подключить за 500'));
  press(/^1 год/);
  press('Подключить');
  // The balance of 400 is less than 2000, so pressing the button only brings a toast. The request
  // to buy comes later, from `order`.
  await until(() => expect(toasts()).toContain('Недостаточно рублей: нужно 2 000 ₽, на балансе 400 ₽'));
  // A friend sends money.
  bus.emit('ws:wallet', { balance: 500 });

  // Goes through the confirmation and hands back the request unanswered, so that each caller
  // decides how the service reacts.
  const order = async () => {
    press('Подключить за');
    await vi.waitUntil(() => document.querySelector('.modal'));
    press('Оплатить');
    return service.next('POST /api/premium/buy');
  };
  press(/^3 месяца/);
  (await order()).answer({ error: 'Цена изменилась' }, 409);
  // After the refusal, the page loads the plans again. The price of three months goes from 500 to
  // 520, and the new `mark` has to come back with the next order, which ties that order to the
  // price on the screen.
  const dearer = PLANS.map((plan) => ({ ...plan, price: plan.price + 20, mark: 'dearer' }));
  (await service.next('GET /api/premium')).answer({ plans: dearer, active: false, balance: 600 });
  await until(() => expect(document.querySelector('.pay-foot')?.textContent).toContain('Подключить за 520'));
  const asked = await order();
  expect(asked.body).toEqual({ plan: 'm3', message: '', mark: 'dearer', key: expect.any(String) });
  const end = Date.now() + 1e9;
  // The event arrives before the answer to the purchase. Even in this order, the user's own
  // purchase mustn't be announced as a gift.
  bus.emit('ws:premium', { until: end });
  asked.answer({ until: end });
  await until(() => expect(toasts().join()).toContain('Premium активен до'));
  expect(state.me).toMatchObject({ premium: true, premium_until: end });
  expect(toasts().join()).not.toContain('подарили');

  // An end in the past switches Premium off, so that the next event is a new start and not a
  // renewal.
  bus.emit('ws:premium', { until: 1 });
  expect(state.me?.premium).toBe(false);
  // The clock is moved on by six seconds, after which the same event counts as a gift. `end` lies
  // 1e9 ms ahead, more than eleven days, so it is still in the future.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6000);
  bus.emit('ws:premium', { until: end });
  vi.restoreAllMocks();
  expect(toasts()).toContain('⭐ Вам подарили Vantiro Premium!');
});

test('without the subscription a look can be taken off, and choosing one leads to Premium', async () => {
  state.me = { ...ME, premium_profile: { cover_video: '/uploads/a.mp4' } };
  openProfileStyle();
  press('Видео-аватар');
  document.querySelector<HTMLElement>('[aria-label="Океан"]')!.click();
  // This request shows that the Premium page has opened. The colour stays unchecked, and nothing
  // has been sent to change the profile.
  (await service.next('GET /api/premium')).answer({ plans: PLANS, active: false, balance: 0 });
  expect(document.querySelector('[aria-label="Океан"]')!.getAttribute('aria-checked')).toBe('false');
  expect(service.count('PATCH')).toBe(0);

  document.querySelector<HTMLElement>('[aria-label="Видео-обложка: убрать"]')!.click();
  const off = await service.next('PATCH /api/me');
  expect(off.body).toEqual({ cover_video: null });
  off.answer({ ...ME, premium_profile: {} });
  await until(() => expect(document.querySelector('[aria-label="Видео-обложка: убрать"]')).toBeNull());
});

test('a video of thirty megabytes isn’t too large, but it has to be one', async () => {
  const film = (size: number) => refusal(new File([new Uint8Array(size)], 'a.mp4', { type: 'video/mp4' }));
  // Exactly 30 * 1024 * 1024 bytes pass the check of the size and fail only because zeros aren't a
  // video. One byte more is refused for its size.
  expect(await film(30 * 1024 * 1024)).toBe('Это видео не удалось открыть');
  expect(await film(30 * 1024 * 1024 + 1)).toBe('Видео слишком большое (максимум 30 МБ)');
});

test('subscribers wear a ring in the colours of their profile, or the frame that they have put on', () => {
  expect(themeGrad('gold', 0)).toBe('linear-gradient(0deg, #b8860b, #ffd60a)');
  // Plain objects inherit `constructor`, so a simple lookup by name would find a function here
  // instead of no theme.
  expect([themeGrad('constructor'), themeGrad(null)]).toEqual(['', '']);
  const drawn = (face: object, theme?: string) => String(avatarWithVideo({ ...ME, ...face }, 92, null, { theme }));
  expect(drawn({ premium: true }, 'gold')).toContain('--fr:linear-gradient(0deg, #b8860b, #ffd60a)');
  expect(drawn({ premium: true }, 'none')).toContain('frame_premium');
  // The frame that was put on wins over the theme: after `frame_ice`, no `--fr` gradient may
  // follow.
  expect(drawn({ premium: true, frame: 'frame_ice' }, 'gold')).toMatch(/frame_ice(?!.*--fr)/);
  expect(drawn({}, 'gold')).not.toContain('fr ');
});
