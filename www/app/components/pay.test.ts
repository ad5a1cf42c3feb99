import { beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { handleBack } from '#kit/pages';
import { buy, pay, settleLeft } from './pay';

// The id becomes part of each stored name, as in `qx_order_1_…`.
beforeEach(() => {
  state.me = { id: 1, name: 'Аня' };
  document.documentElement.classList.add('no-anim');
});

/**
 * Turns both outcomes into a string, so a refusal is compared like any other value and a pending
 * payment never rejects unhandled.
 */
const send = (path: string, amount: number) =>
  pay(path, { amount }).then(
    () => 'paid',
    ({ message }: Error) => message,
  );
const transfer = () => send('/api/wallet/transfer', 100);
const next = () => service.next('POST /api/');
/**
 * `pay` names its entries `order_…`; in local storage they carry `qx_` in front.
 */
const kept = () => Object.keys(localStorage).filter((name) => name.startsWith('qx_order_'));

/** Closes the topmost dialog and returns its title. */
async function told(): Promise<string> {
  // A dialog under another one is inert, so this finds the one on top.
  await until(() => expect($('.modal:not([inert]) h2')).not.toBeNull());
  const title = $('.modal:not([inert]) h2')!.textContent!;
  handleBack();
  return title;
}

test('nobody pays anew before it is known what became of the last order; the same may be meant twice', async () => {
  const paid = transfer();
  const first = await next();
  // The first order has no answer yet and has the same path, so this one is refused before any
  // request. It also marks the first as `told`, which is why a dialog appears in the end.
  expect(await transfer(), 'in a sheet that was opened again').toContain('Ещё не известно');
  first.fail();
  const question = await next();
  expect(question.body).toEqual({ key: first.body?.key, late: true });
  question.fail();
  // Another path is refused too, because the open order is already marked as `told`.
  expect(await send('/api/gifts/send', 25)).toContain('Ещё не известно');
  // After the failed question, `pay` waits for a connection. The event is repeated because one
  // sent before that wait begins would be missed.
  await until(() => {
    bus.emit('ws:open');
    expect(service.open).toHaveLength(1);
  });
  (await next()).answer({ ok: true });
  // The dialog must be closed before `paid` is awaited: the payment resolves only after it.
  expect(await told()).toBe('Операция выполнена');
  expect([await paid, kept()]).toEqual(['paid', []]);

  const more = transfer();
  const second = await next();
  expect(second.body).toEqual({ amount: 100, key: expect.any(String) });
  expect(second.body?.key).not.toBe(first.body?.key);
  // A refusal is an answer as well: it ends the order at once, without a question or a dialog.
  second.answer({ error: 'Недостаточно рублей' }, 402);
  expect([await more, kept()]).toEqual(['Недостаточно рублей', []]);
});

test('what isn’t offered any more as it was seen is shown as it is by now, and not paid', async () => {
  const seen: unknown[] = [];
  const off = new AbortController();
  bus.on('ws:message_edit', ({ media }) => void seen.push(media), { signal: off.signal });
  const bought = buy('/api/chat-sales/5/accept', { mark: 'garden' }, {}, () => seen.push('card')).catch(({ message }: Error) => message);
  const order = await next();
  expect(order.body).toEqual({ mark: 'garden', key: expect.any(String) });
  const now = { id: 5, chat_id: 7, type: 'chat_sale', created_at: 1, media: { title: 'Пустырь' } };
  order.answer({ error: 'Предложение изменилось', code: 'offer_changed', now }, 409);
  expect(await bought).toBe('Предложение изменилось');
  // The message is updated first, then `renew` runs.
  expect(seen).toEqual([{ title: 'Пустырь' }, 'card']);
  off.abort();
});

test('an order whose page was closed is asked after by the next one, and none that another tab still sees to', async () => {
  const paid = transfer();
  const sent = await next();
  const [name] = kept();
  expect(name).toBe(`qx_order_1_${sent.body?.key}`);
  const order = localStorage.getItem(name)!;
  settleLeft();
  // The payment holds the lock named after its order, so `settleLeft` has to queue behind it.
  await until(async () => expect((await navigator.locks.query()).pending).toHaveLength(1));
  sent.answer({ ok: true });
  expect(await paid).toBe('paid');
  await until(async () => expect((await navigator.locks.query()).held).toEqual([]));
  // Once it got the lock, the entry was gone, so it neither asked nor told anything.
  expect([service.open.length, $('.modal:not([inert])')]).toEqual([0, null]);

  // Putting the entry back imitates a page that was closed before the answer came.
  localStorage.setItem(name, order);
  settleLeft();
  const question = await next();
  expect(question.body).toEqual({ key: sent.body?.key, late: true });
  question.answer({ never: true });
  expect(await told()).toBe('Операция не выполнена');
  expect(kept()).toEqual([]);
});
