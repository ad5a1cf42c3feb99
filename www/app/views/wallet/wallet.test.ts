/*
 * Checks the wallet's screens, input masks and rounding in a real document, with `service` in the
 * place of the server. A test waits for the next request of a kind, may look at its path or body,
 * and answers it by hand, so the order of the answers has to follow the order in which the screens
 * ask. Messages the server would push are sent through `bus`.
 */
import { freshApp } from '#kit/testing';
import '/www/styles/index.css';
import { beforeEach, expect, test } from 'vitest';
import type { WalletInfo, WalletOperation } from '#common/types';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { $, $$, h } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { applyMask, MASKS } from './masks';
import { operationRow } from './operations';
import { openWallet } from './page';
import { payInvoice } from './purchases';
import { sendTransfer } from './transfer';
import { wholeKopecks, withdraw } from './withdraw';

/**
 * Turns non-breaking spaces and line breaks into single spaces, so that expected texts such as "1
 * 234,5 ₽" can be typed with ordinary ones.
 */
const plain = (text: string | null | undefined): string => (text ?? '').replaceAll('\u00a0', ' ').replace(/\s+/g, ' ').trim();
/**
 * Earlier toasts may still be in the document, so the last one counts.
 */
const toast = () => plain($$('.toast').at(-1)?.textContent);
/**
 * Takes the last match in the document, since a sheet opened later may repeat a label of the page
 * below. Buttons with only an icon are found by their full `aria-label`, the others by the
 * beginning of their text.
 */
const press = (text: string) =>
  $$<HTMLButtonElement>('button')
    .findLast((button) => plain(button.textContent).startsWith(text) || button.ariaLabel === text)!
    .click();

/**
 * Tests below count on these numbers: 250 is the smallest withdrawal and 1234.5 the whole balance.
 */
const wallet = (more: Partial<WalletInfo> = {}): WalletInfo => ({ balance: 1234.5, history: [], withdraw_min: 250, ...more });

// The choice to hide the balance is kept in `localStorage` and would otherwise pass from one test
// to the next.
beforeEach(() => {
  closeAllPages();
  freshApp();
  localStorage.removeItem('wl_hide');
});

/** Types a text into a field, in which "|" marks the caret, and returns the result in the same form. */
function typed(kind: 'phone' | 'card', text: string): string {
  const input = document.body.appendChild(document.createElement('input'));
  input.value = text.replace('|', '');
  input.focus();
  input.setSelectionRange(text.indexOf('|'), text.indexOf('|'));
  applyMask(input, MASKS[kind]!);
  const { value, selectionStart } = input;
  input.remove();
  return `${value.slice(0, selectionStart!)}|${value.slice(selectionStart!)}`;
}

// A separator is written only once a digit follows it: "+7 9210" gets its space before the 0. An 8
// typed alone stays, because it could be the first digit, but "+7 89" becomes "+7 9". Digits
// beyond the ten after the prefix are dropped.
test.each([
  ['', '+7 |'],
  ['+7 9210|', '+7 921 0|'],
  ['+7 921 5550|', '+7 921 555 0|'],
  ['+7 921 555 01|', '+7 921 555-01|'],
  ['+7 921 555-012|', '+7 921 555-01 2|'],
  ['+7 921 555-01 23|', '+7 921 555-01-23|'],
  ['+7 921 555-01-234|', '+7 921 555-01-23|'],
  // Numbers that begin with 8 or 7, typed before or after the prefix, or filled in by the browser.
  ['89215550123|', '+7 921 555-01-23|'],
  ['+7 89|', '+7 9|'],
  ['+7 89215550123|', '+7 921 555-01-23|'],
  ['+7 79215550123|', '+7 921 555-01-23|'],
  ['+79215550123|', '+7 921 555-01-23|'],
  ['+7 8|', '+7 8|'],
  // Deleting in the middle leaves the caret in its place, also beside a separator.
  ['+7 92| 555-01-23', '+7 92|5 550-12 3'],
  ['+7 921|555-01-23', '+7 921| 555-01-23'],
  ['+|', '+7 |'],
])('the phone number "%s" is written "%s"', (text, written) => {
  // The empty case has no caret mark, and `indexOf` would give −1 for it, so it is replaced by a
  // lone mark.
  expect(typed('phone', text.includes('|') ? text : '|')).toBe(written);
});

// At most 19 digits remain, in groups of four. In the last case a 9 typed after "2200 " moves the
// later digits along and pushes the final 3 out, while the caret stays right behind the 9.
test.each([
  ['2200|', '2200|'],
  ['22007|', '2200 7|'],
  ['2200 7001 5532 4410|', '2200 7001 5532 4410|'],
  ['12345678901234567890|', '1234 5678 9012 3456 789|'],
  ['2200 9|7001 5532 4410 123', '2200 9|700 1553 2441 012'],
])('the card number "%s" is written "%s"', (text, written) => {
  expect(typed('card', text)).toBe(written);
});

// 0.29 × 100 is 28.999… in floating point, so plain rounding down would give 0.28. 1234.567 shows
// that a real part of a kopeck is cut off and not rounded up.
test.each([
  [1234.567, 1234.56],
  [256.03, 256.03],
  [0.29, 0.29],
  [100, 100],
])('of %d rubles, all of it is %d', (balance, all) => {
  expect(wholeKopecks(balance)).toBe(all);
});

test('an operation names the person, unless the money came from the service', () => {
  const row = (operation: Partial<WalletOperation>) =>
    plain(h(operationRow({ id: 1, kind: 'transfer', incoming: true, amount: 5, created_at: Date.now(), ...operation })).textContent);
  const other = { id: 1, name: 'Аня' };
  expect(row({ other, comment: 'Чай' })).toBe('АняЧай · только что +5 ₽');
  expect(row({ kind: 'topup', other })).toBe('ПополнениеПополнение · только что +5 ₽');
  // `constructor` is a name that every plain object inherits. A careless lookup in a table of
  // kinds would find that function, where the row must fall back to the general word.
  expect(row({ kind: 'constructor' as 'topup', incoming: false })).toBe('ОперацияОперация · только что −5 ₽');
});

test('the wallet hides its total, filters its history and asks once after several frames', async () => {
  openWallet();
  // Serves one load of the page, which asks for the withdrawals and for the wallet. `only` is the
  // query expected for the chosen side of the history.
  const answer = async (info: WalletInfo, only = '') => {
    (await service.next('GET /api/wallet/withdrawals')).answer(
      Array.from({ length: 7 }, (_, id) => ({ id, amount: 300, card: '•', status: 'paid', created_at: 1 })),
    );
    const asked = await service.next('GET /api/wallet');
    expect(asked.path).toBe(`/api/wallet${only}`);
    asked.answer(info);
  };
  const history = [
    { id: 2, kind: 'transfer' as const, incoming: true, amount: 1, created_at: 1 },
    { id: 1, kind: 'gift' as const, incoming: false, amount: 2, created_at: 1 },
  ];
  const sums = () => $$('.wallet-sum').map((sum) => plain(sum.textContent));
  await answer(wallet({ history, pending_withdraw: 300 }));
  await until(() => expect(plain($('.wallet-card > b')?.textContent)).toBe('1 234,5 ₽'));
  await until(() => expect(sums()).toEqual(['+1 ₽', '−2 ₽']));
  // Seven withdrawals were sent, and five of them are shown.
  expect($$('.tag')).toHaveLength(5);
  expect(plain($('.note')?.textContent)).toContain('от 250 ₽');
  press('Списания');
  // The rows already there are filtered before the server answers: −2 ₽ is visible at once, and −9
  // ₽ joins it with the answer.
  await until(() => expect(sums()).toEqual(['−2 ₽']));
  // Older operations of this side, for which the page of both sides had no room.
  const earlier = { ...history[1], id: 7, amount: 9 };
  await answer(wallet({ history: [history[1], earlier], pending_withdraw: 300 }), '?only=out');
  await until(() => expect(sums()).toEqual(['−2 ₽', '−9 ₽']));

  $('[data-act="eye"]')!.focus();
  press('Скрыть баланс');
  expect([plain($('.wallet-card')?.textContent), localStorage.getItem('wl_hide')]).toEqual(['Общий баланс •••• ₽ На выводе 300 ₽', '1']);
  // The button has changed its label, yet the focus must still be on it, for people who use a
  // keyboard.
  expect(document.activeElement?.ariaLabel).toBe('Показать баланс');
  await answer(wallet({ history: [history[1]] }), '?only=out');
  await until(() => expect(sums()).toEqual(['−2 ₽']));
  expect(document.activeElement?.ariaLabel, 'what comes in leaves the focus').toBe('Показать баланс');

  const before = service.count('GET /api/wallet/withdrawals');
  // Three frames in a row must lead to a single load, which the count below confirms. The balance
  // also stays hidden when the new answer is drawn.
  for (const balance of [1, 2, 3]) bus.emit('ws:wallet', { balance });
  await answer(wallet(), '?only=out');
  await until(() => expect($('.wallet-card')?.textContent).toContain('••••'));
  expect(service.count('GET /api/wallet/withdrawals')).toBe(before + 1);

  // The notice about a withdrawal opens the wallet, which is open already.
  openWallet();
  // Opening the wallet again must not put a second page over the first.
  expect($$('.wallet-card')).toHaveLength(1);
  // The notice makes the open page load again, still with the chosen filter.
  bus.emit('ws:notify', { kind: 'withdraw', status: 'paid', amount: 300 });
  await answer(wallet({ balance: 7 }), '?only=out');
});

test('who has read far into the history stays there when money comes', async () => {
  // Each amount equals its id, so the sums on the screen tell which operations are listed and in
  // what order.
  const page = (...ids: number[]) => ids.map((id) => ({ id, kind: 'transfer' as const, incoming: true, amount: id, created_at: 1 }));
  const sums = () => $$('.wallet-sum').map((sum) => plain(sum.textContent));
  const answer = async (history: WalletOperation[], next?: number) => {
    (await service.next('GET /api/wallet/withdrawals')).answer([]);
    (await service.next('GET /api/wallet')).answer(wallet({ history, next }));
  };
  openWallet();
  await answer(page(6, 5), 5);
  const further = await service.next('GET /api/wallet');
  expect(further.path).toBe('/api/wallet?after=5');
  further.answer(wallet({ history: page(4, 3), next: 3 }));
  const last = await service.next('GET /api/wallet');
  // Without `next` the history ends here, with five operations from three answers.
  last.answer(wallet({ history: page(2) }));
  await until(() => expect(sums()).toHaveLength(5));
  bus.emit('ws:wallet', { balance: 7 });
  // The new first page overlaps the old one at 6. That operation must appear once, and 5 to 2 must
  // stay although this answer doesn't hold them.
  await answer(page(7, 6), 6);
  await until(() => expect(sums()).toEqual(['+7 ₽', '+6 ₽', '+5 ₽', '+4 ₽', '+3 ₽', '+2 ₽']));
});

test('a transfer takes whole rubles, once, and keeps what was typed when it fails', async () => {
  sendTransfer({ id: 4, name: 'Боря' });
  const amount = $<HTMLInputElement>('.pay-sum > input')!;
  amount.value = '0.5';
  press('Перевести');
  await until(() => expect(toast()).toBe('Введите сумму'));
  // A decimal comma. A `type="number"` field would drop it and give 109.
  amount.value = '';
  amount.focus();
  // Inserted as typing would be, since setting `value` from a script skips the browser's own
  // handling of input.
  document.execCommand('insertText', false, '10,9');
  press('Перевести');
  // The second press comes while the first is being handled and must not send anything; the count
  // at the end would show it.
  press('Перевести');
  const first = await service.next('POST /api/wallet/transfer');
  // `sendTransfer` gives no `key` itself; `pay` adds it. The typed 10,9 is cut to 10 whole rubles.
  expect(first.body).toEqual({ to_user_id: 4, amount: 10, comment: '', key: expect.any(String) });
  // The answer to the first request is lost, so a second one goes out. `never` tells that the
  // payment didn't happen, and only then does the user read that nothing was taken.
  first.fail();
  (await service.next('POST /api/wallet/transfer')).answer({ never: true });
  await until(() => expect(toast()).toContain('Ничего не списано'));
  expect(amount.value).toBe('10,9');
  press('Перевести');
  const again = await service.next('POST /api/wallet/transfer');
  expect(again.body).toEqual({ ...first.body, key: expect.any(String) });
  again.answer({ ok: true });
  await until(() => expect([toast(), plain($('.cheer')?.textContent)]).toEqual(['Отправлено 10 ₽', '−10 ₽']));
  // One lost request, one that settled its fate and one new attempt.
  expect(service.count('POST /api/wallet/transfer')).toBe(3);
});

test('a withdrawal needs the smallest sum and no more than there is', async () => {
  await withdraw(wallet());
  const amount = $<HTMLInputElement>('.pay-sum > input')!;
  // One kopeck too little and one kopeck too much, against the limits of 250 and 1234.5.
  for (const [typed, told] of [
    ['249.99', 'Минимальная сумма — 250 ₽'],
    ['1234.51', 'Недостаточно рублей'],
  ]) {
    amount.value = typed;
    press('Создать заявку');
    expect(toast()).toBe(told);
  }
  press('Всё');
  press('Мобильная связь');
  const target = $<HTMLInputElement>('[name="card"]')!;
  // Choosing the phone keeps the amount, renames the field for the destination and fills in the
  // start of a number.
  expect([amount.value, target.value, plain(target.nextElementSibling?.textContent)]).toEqual(['1234.5', '+7 ', 'Номер телефона']);
  target.value = '+7 921 555-01-23';
  press('Создать заявку');
  const asked = await service.next('POST /api/wallet/withdraw');
  expect(asked.body).toMatchObject({ amount: 1234.5, method: 'phone', card: '+7 921 555-01-23', holder: '' });
  asked.answer({});
  await until(() => expect(plain($('.modal')?.textContent)).toContain('1 234,5 ₽ поступят на баланс телефона после проверки'));
});

test('an invoice is paid after a yes, once, and not when there is too little', async () => {
  const answerWallet = async (balance: number) => (await service.next('GET /api/wallet')).answer(wallet({ balance }));
  // One kopeck above the balance of 100 is refused without a question.
  void payInvoice(9, { title: 'Сырники', amount: 100.01 });
  await answerWallet(100);
  await until(() => expect(toast()).toBe('Недостаточно рублей на балансе'));

  void payInvoice(9, { title: 'Сырники', amount: 100 });
  // The repeated call finds the same path being asked about and ends at once, so a single answer
  // from the wallet is enough.
  void payInvoice(9, { title: 'Сырники', amount: 100 });
  await answerWallet(100);
  // An amount equal to the whole balance is allowed.
  await until(() => expect(plain($('.modal')?.textContent)).toContain('Ваш баланс: 100 ₽Сырники'));
  press('Оплатить');
  (await service.next('POST /api/invoices/9/pay')).answer({ ok: true });
  await until(() => expect(toast()).toBe('Оплачено'));
  expect(service.count('POST /api/invoices/9/pay')).toBe(1);
});
