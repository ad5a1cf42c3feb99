/*
 * Runs `loadMe` and `loadChats` against requests that the tests answer or fail by hand, which lets
 * them choose the order in which answers arrive.
 */
import '#core/standin';
import { expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { loadChats } from '#core/chats/chats';
import { service } from '#core/standin';
import { state } from '#core/state';
import { loadMe } from './boot';

test('the profile that was asked for last stays, whichever answer comes first', async () => {
  const loads = [loadMe(), loadMe()];
  const [older, newer] = [await service.next('GET /api/me'), await service.next('GET /api/me')];
  // Answered out of order on purpose: the newer profile is kept first, then the older answer finds
  // its `current()` false and changes nothing.
  newer.answer({ id: 1, name: 'Аня Новая' });
  await loads[1];
  older.answer({ id: 1, name: 'Аня' });
  await loads[0];
  expect(state.me?.name).toBe('Аня Новая');
});

test('what waits for the service begins once, also when the first request for the chats got lost', async () => {
  const begin = vi.fn();
  bus.on('start:online', begin);
  const lost = loadChats();
  (await service.next('GET /api/chats')).fail();
  await expect(lost).rejects.toThrow();
  expect(begin).not.toHaveBeenCalled();
  for (const _ of ['the next connection', 'a later one']) {
    const loading = loadChats();
    (await service.next('GET /api/chats')).answer([]);
    await loading;
    // Still one call after the second successful load, so reconnecting doesn't repeat the work.
    expect(begin).toHaveBeenCalledOnce();
  }
});
