/*
 * Checks how a damaged wallet answer is mended, and that a balance from the socket outranks an
 * answer asked for before it.
 */
import { expect, test } from 'vitest';
import { bus } from '../bus';
import { service } from '../standin';
import { balance, checkWallet, refreshBalance } from './wallet';

test('an odd operation leaves the others in the history', () => {
  const sound = { id: 7, amount: 640, created_at: 1 };
  expect(checkWallet({ balance: 5, history: [null, { amount: 3 }, sound, { id: 8, amount: '?' }] })?.history).toEqual([
    sound,
    { id: 8, amount: 0, created_at: 0 },
  ]);
  // Unlike a bad operation, a missing `balance` makes the whole wallet unusable.
  expect(checkWallet({ history: [sound] })).toBeUndefined();
});

test('an answer that was made before the last payment changes nothing', async () => {
  const asked = refreshBalance();
  const question = await service.next('GET /api/wallet');
  // This frame calls `begin`, which makes the open request outdated, so its 5 can't replace 1005.
  bus.emit('ws:wallet', { balance: 1005 });
  question.answer({ balance: 5, history: [] });
  await asked;
  expect(balance).toBe(1005);
});
