/*
 * Checks the vote arithmetic with plain calls, and the voting page by clicking through it against
 * a simulated service. The page tests run in lockstep: a click causes a request, the test takes
 * that request by method and path and answers or fails it, then waits until the DOM shows the
 * outcome. The steps must therefore follow the order in which the page sends its requests. Each
 * test starts with no open pages and with user 1 signed in.
 */
import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { BoostStatus } from '#common/records/boosts';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { doneOf } from './bar';
import { countOf, countsFor } from './buy';
import { mayDress, openBoosts } from './page';

/**
 * The common case: level 3 with 27 votes on the way from 15 to 30, so 3 are missing. The single
 * slot is used, which makes the page offer votes for sale, and both of the user's votes here are
 * bought ones.
 */
const STATUS: BoostStatus = {
  level: 3,
  votes: 27,
  prev: 15,
  next: 30,
  slots: 1,
  used: 1,
  my_votes: 2,
  my_paid: 2,
  premium: false,
  levels: [1, 5, 15, 30],
  buy: { price: 0.5, days: 30, mark: 'half' },
  perks: [{ key: 'frame', level: 4, title: 'Рамка', text: 'Для всех' }],
};

beforeEach(() => {
  closeAllPages();
  freshApp();
  state.me = { id: 1, name: 'Аня' };
});

/**
 * Prices and plurals may contain no-break spaces, and templates contain line breaks, so both
 * become single spaces before comparison.
 */
const text = (selector: string) => document.querySelector(selector)?.textContent?.replaceAll('\u00a0', ' ').replace(/\s+/g, ' ').trim();
/**
 * Takes the last match in the document, or undefined despite the assertion, which the check for a
 * missing button relies on.
 */
const button = (label: string) =>
  [...document.querySelectorAll<HTMLButtonElement>('button')].findLast((one) => one.textContent?.includes(label))!;
const toasts = () => [...document.querySelectorAll('.toast')].map((one) => one.textContent?.replaceAll('\u00a0', ' '));

// The first row is (27 - 15) / (30 - 15) = 80 %. The others cover both ends, votes beyond the next
// level, and the highest level, where next is 0.
test.each([
  [{ votes: 27, prev: 15, next: 30 }, 80],
  [{ votes: 15, prev: 15, next: 30 }, 0],
  [{ votes: 30, prev: 30, next: 30 }, 0],
  [{ votes: 99, prev: 15, next: 30 }, 100],
  [{ votes: 2000, prev: 1000, next: 0 }, 100],
])('of the way %o there are %d %% done', (status, done) => expect(doneOf(status)).toBe(done));

test('counts on offer, and what a typed one means', () => {
  // A missing count of 5 merges with the usual 5, and 0 is dropped.
  expect([countsFor(3), countsFor(5), countsFor(0)]).toEqual([
    [1, 3, 5, 10, 25, 50],
    [1, 5, 10, 25, 50],
    [1, 5, 10, 25, 50],
  ]);
  expect(['-4', '0', 'три', '2.9', '1500', ''].map((typed) => countOf(typed, 1000))).toEqual([0, 0, 0, 2, 1000, 0]);
});

test('only those who run a chat or bot dress it up, staff of the service included', () => {
  // Being staff must not help here: the last three chats are still refused.
  state.me = { id: 1, name: 'Аня', is_admin: true };
  const chats = [
    { role: 'owner' },
    { role: 'admin', my_rights: { change_info: 1 } },
    { role: 'admin', my_rights: {} },
    { role: 'member' },
    {},
  ] as const;
  expect(chats.map((chat) => mayDress('chat', chat))).toEqual([true, true, false, false, false]);
  expect([{ my_bot: true }, { bot_owner: 1 }, { bot_owner: 2 }, {}].map((bot) => mayDress('bot', bot))).toEqual([true, true, false, false]);
});

test('votes are bought once, however often one taps, and a refusal leaves the choice as it is', async () => {
  openBoosts('chat', 5, { title: '<i>Хор</i>' });
  // Broken perks and missing levels must not keep the rest of the page from being drawn.
  (await service.next('GET /api/boosts/chat/5')).answer({ ...STATUS, perks: [null, {}], levels: null });
  await until(() => expect(text('.level-buy')).toContain('0,5 ₽ за голос · действуют 30 дн. · куплено вами: 2'));
  expect(button('Забрать голос'), 'bought votes can’t be taken back').toBeUndefined();
  button('Купить голоса').click();
  (await service.next('GET /api/wallet')).answer({ balance: 10, history: [] });
  await until(() => expect(text('.sheet-body')).toContain('До 4 уровня не хватает 3 голосов.'));
  expect(button('Выберите количество').disabled).toBe(true);

  button('до уровня').click();
  expect(text('.sheet-foot')).toBe('Купить 3 голоса за 1,5 ₽');
  // The second tap comes while the first payment is under way and must not send anything. The
  // count of 2 at the end is the refused order plus the repeated one.
  for (const _ of [1, 2]) button('Купить 3').click();
  (await service.next('POST /api/boosts/chat/5/buy')).answer({ error: 'Голоса сейчас не продаются' }, 400);
  await until(() => expect(toasts()).toContain('Голоса сейчас не продаются'));
  await until(() => expect(button('Купить 3').disabled).toBe(false));
  button('Купить 3').click();
  const again = await service.next('POST /api/boosts/chat/5/buy');
  expect(again.body).toEqual({ count: 3, mark: 'half', key: expect.any(String) });
  again.answer({ level: 4 });
  await until(() => expect(toasts()).toContain('🚀 Уровень 4!'));
  expect(service.count('POST /api/boosts/chat/5/buy')).toBe(2);
});

test('whoever has given their only vote learns of Premium', async () => {
  openBoosts('bot', 7, { name: 'Сверчок' });
  (await service.next('GET /api/boosts/bot/7')).answer(STATUS);
  await until(() => expect(button('Отдать голос')).toBeDefined());
  button('Отдать голос').click();
  const lost = await service.next('POST /api/boosts/bot/7');
  // The request fails without an answer, so the page can't know whether the vote was counted. The
  // next tap has to repeat the same key.
  lost.fail();
  await until(() => expect(toasts()).toContain('Нет соединения с сервером'));
  button('Отдать голос').click();
  const again = await service.next('POST /api/boosts/bot/7');
  expect(again.body, 'it may have arrived').toEqual(lost.body);
  again.answer({ error: 'С Premium их будет 3', code: 'more_votes_with_premium' }, 409);
  await until(() => expect(text('.modal h2')).toBe('Голос уже отдан'));
});
