import { expect, test } from 'vitest';
import { checkWallet } from './wallet';

test('an odd operation leaves the others in the history', () => {
  const sound = { id: 7, amount: 640, created_at: 1 };
  expect(checkWallet({ balance: 5, history: [null, { amount: 3 }, sound, { id: 8, amount: '?' }] })?.history).toEqual([
    sound,
    { id: 8, amount: 0, created_at: 0 },
  ]);
  expect(checkWallet({ history: [sound] })).toBeUndefined();
});
