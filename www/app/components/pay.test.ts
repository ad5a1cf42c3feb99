import { expect, test } from 'vitest';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { balance } from '#core/wallet';
import { canPay, payer } from './pay';

test('an order that is tried again keeps its key, another one has its own', async () => {
  const pay = payer();
  const send = async (amount: number, status: number) => {
    const paid = pay('/api/wallet/transfer', { amount }).catch(() => {});
    const request = await service.next('POST /api/wallet/transfer');
    request.answer(status === 200 ? {} : { error: 'Шлюз молчит' }, status);
    await paid;
    return (request.body as { key: string }).key;
  };
  const first = await send(10, 504);
  expect(await send(10, 200)).toBe(first);
  const next = await send(10, 504);
  expect(next).not.toBe(first);
  expect(await send(20, 200)).not.toBe(next);

  // One answer was lost: the balance is asked again with the next connection.
  bus.emit('ws:open');
  (await service.next('GET /api/wallet')).answer({ balance: 970, history: [] });
  await expect.poll(() => balance).toBe(970);

  // What has left may be for the very thing that is tried again.
  await send(960, 504);
  const again = canPay(960);
  (await service.next('GET /api/wallet')).answer({ balance: 10, history: [] });
  expect(await again).toBe(true);
  await send(960, 200);
  const more = canPay(960);
  (await service.next('GET /api/wallet')).answer({ balance: 10, history: [] });
  expect(await more).toBe(false);
});
