import { expect, test } from 'vitest';
import { service } from '#core/standin';
import { state } from '#core/state';
import { loadMe } from './boot';

test('the profile that was asked for last stays, whichever answer comes first', async () => {
  const loads = [loadMe(), loadMe()];
  const [older, newer] = [await service.next('GET /api/me'), await service.next('GET /api/me')];
  newer.answer({ id: 1, name: 'Аня Новая' });
  await loads[1];
  older.answer({ id: 1, name: 'Аня' });
  await loads[0];
  expect(state.me?.name).toBe('Аня Новая');
});
