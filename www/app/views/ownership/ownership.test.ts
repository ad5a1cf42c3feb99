/*
 * Tests giving a chat away and offering it for sale, from the ownership page down to the requests.
 * Each test opens the page for the same chat, presses buttons by their labels and answers the
 * service's requests one by one. The order matters: a request has to be taken and answered before
 * the page shows what the next step needs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { OwnershipState } from '#common/records/ownership';
import type { Chat, ChatMember } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp, press, shown, toasted, write } from '#kit/testing';
import { openOwnership } from './page';
import { proceeds } from './sell';

const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', role: 'owner' };
const person = (id: number, more: Partial<ChatMember> = {}): ChatMember => ({ id, name: `Человек ${id}`, ...more });
const PATH = '/api/chats/7/ownership';

// The user is person 1, whom the lists of people below also contain.
beforeEach(() => {
  freshApp();
  state.me = { id: 1, name: 'Я' };
});
// The stack of pages is shared, so a page left open would be found by the next test.
afterEach(() => closeAllPages());

/**
 * Opens the page and answers its first request, with a fee of 5% and no pending offer unless
 * `answer` says otherwise. The sell button shows that the page is drawn.
 */
async function open(answer: Partial<OwnershipState> = {}, onDone?: () => void): Promise<void> {
  openOwnership(CHAT, onDone);
  (await service.next(`GET ${PATH}`)).answer({ fee: 5, pending: null, ...answer });
  await shown(() => $('[data-act="sell"]'));
}
/** Taps a person in the topmost list. */
const choose = async (name: string) => {
  // Lists may lie over each other: those beneath are inert, and of the rest the last one in the
  // document counts.
  const find = () => $$('.item').findLast((row) => !row.closest('[inert]') && $('.name', row)?.textContent === name);
  (await shown(find)).click();
};
const fill = async (name: string, value: string) => write(await shown(() => $<HTMLInputElement>(`.modal [name="${name}"]`)), value);

// 10.1 less 5% is 9.595, and the seller is shown 9,59: the half kopeck isn't rounded up in their
// favour. Without a usable price there is a dash.
test.each([
  [10, 5, '9,5 ₽ (комиссия 5%)'],
  [99.99, 5, '94,99 ₽ (комиссия 5%)'],
  [10.1, 5, '9,59 ₽ (комиссия 5%)'],
  [1000, 2.5, '975 ₽ (комиссия 2,5%)'],
  [0, 5, '—'],
  [Number.NaN, 5, '—'],
])('of %s ₽ the seller gets, at %s percent, %s', (price, fee, text) => {
  // The formatted amount holds no-break spaces, which would make the table above hard to read.
  expect(proceeds(price, fee).replaceAll('\u00A0', ' ')).toBe(text);
});

test('the chat is given away with its name; a wrong one can be corrected', async () => {
  const onDone = vi.fn();
  await open({}, onDone);
  await press('Передать бесплатно');
  // Just 4 and 5 may be offered: 2 is the owner, 1 the user and 3 a bot. Person 4 also has a
  // username, but the role goes before it.
  const found = [
    person(2, { role: 'owner' }),
    person(1),
    person(3, { is_bot: true }),
    person(4, { role: 'admin', username: 'four' }),
    person(5),
  ];
  (await service.next('GET /api/chats/7/members')).answer(found);
  await vi.waitFor(() =>
    expect($$('.sheet .item').map((row) => [$('.name', row)!.textContent, $('small', row)!.textContent])).toEqual([
      ['Человек 4', 'администратор'],
      ['Человек 5', 'участник'],
    ]),
  );
  await choose('Человек 5');
  // The wrong case is sent as typed, since the service compares the name and not the page.
  await fill('confirm', 'маяк');
  await press('Передать');
  const wrong = await service.next(`POST ${PATH}`);
  expect(wrong.body).toMatchObject({ user_id: 5, confirm: 'маяк' });
  wrong.answer({ error: 'Название не совпадает' }, 400);
  await shown(() => $('.modal .hint.error')?.textContent === 'Название не совпадает');
  await fill('confirm', 'Маяк');
  await press('Передать');
  // The answer is lost: the second attempt has the same key, and doesn't count as another change of owner.
  const lost = await service.next(`POST ${PATH}`);
  lost.answer({ error: 'Занят' }, 503);
  await shown(() => $('.modal .hint.error')?.textContent === 'Занят');
  await press('Передать');
  const again = await service.next(`POST ${PATH}`);
  // Equal bodies mean an equal key too.
  expect(again.body).toEqual(lost.body);
  again.answer({ chat: { ...CHAT, role: 'admin' } });
  await toasted('👑 Человек 5 теперь владелец');
  // Success closes all pages and reports back once, although the name was sent three times.
  await vi.waitFor(() => expect([stack.length, onDone.mock.calls.length]).toEqual([0, 1]));
});

test('an offer: from ten rubles, three days unless said otherwise; it is shown and can be taken back', async () => {
  await open();
  await press('Продать');
  (await service.next('GET /api/friends')).answer({ friends: [person(1), person(6)], incoming: [], outgoing: [] });
  await choose('Человек 6');
  await fill('price', '9');
  await press('Отправить предложение');
  await shown(() => $('.modal .hint.error')?.textContent === 'Цена — от 10 ₽');
  // The price is refused on the page itself, so no request may be waiting.
  expect(service.open).toEqual([]);
  // A decimal comma is accepted, and the price goes out as the number 99.99.
  await fill('price', '99,99');
  expect($('.own-gets')!.textContent).toContain('94,99');
  await press('Отправить предложение');
  const sent = await service.next(`POST ${PATH}`);
  // 72 hours are the three days that apply when the user chooses nothing.
  expect(sent.body).toMatchObject({ user_id: 6, price: 99.99, hours: 72, comment: '' });
  sent.answer({ chat_id: 12 });
  // Declines the dialog that follows a sent offer; the page then asks for its state anew.
  await press('Отмена');
  const pending = { id: 40, buyer: person(6), price: 99.99, expires_at: Date.now() + 3_600_000 };
  (await service.next(`GET ${PATH}`)).answer({ fee: 5, pending });
  await shown(() => $('.own-offer')?.textContent?.includes('Человек 6'));
  // A pending offer leaves both ways of parting with the chat on the page.
  expect($$('[data-act="sell"], [data-act="give"]')).toHaveLength(2);
  await press('Отменить продажу');
  // The offer is cancelled by its own id, 40, not by that of the chat.
  (await service.next('POST /api/chat-sales/40/cancel')).answer({ ok: true });
  await toasted('Продажа отменена');
  (await service.next(`GET ${PATH}`)).answer({ fee: 5, pending: null });
  await shown(() => !$('.own-offer'));
});

test('what does not load says so, and comes with another try', async () => {
  openOwnership(CHAT);
  (await service.next(`GET ${PATH}`)).answer({ error: 'Не сейчас' }, 500);
  // The button sends the same GET again, and the page then appears as usual.
  await press('Повторить');
  (await service.next(`GET ${PATH}`)).answer({ fee: 5, pending: null });
  await shown(() => $('[data-act="sell"]'));
});
