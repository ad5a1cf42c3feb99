/*
 * Compares the staff figures before and after one new account signs up, connects, writes and buys
 * premium, then checks the charts and what a moderator gets.
 */
import { expect, test } from 'vitest';
import type { AdminCharts, AdminStats } from '#common/records/admin';
import { roleFields } from '../duty/roles';
import { newcomer, service, useService } from '../testing';

useService();

test('figures count what has happened today; moderators see only what is theirs', async () => {
  const [ilya, sonya] = [await newcomer(), await newcomer()];
  for (const [who, role] of [
    [ilya, 'admin'],
    [sonya, 'moderator'],
  ] as const)
    service.db.change('users', service.db.get('users', who.me.id)!, roleFields(role));
  const before = await ilya.get<AdminStats>('/api/admin/stats');
  // `listen` matters here: the online figure counts connected users.
  const anna = await (await newcomer()).listen();
  await anna.say((await anna.chatWith(ilya)).id, 'Привет');
  await anna.post('/api/premium/buy', { plan: 'm1' });
  const after = await ilya.get<AdminStats>('/api/admin/stats');
  expect([after.users, after.users_today, after.online, after.premium]).toEqual(
    [before.users, before.users_today, before.online, before.premium].map((figure) => figure + 1),
  );
  expect(after.messages_today).toBeGreaterThan(before.messages_today);
  const charts = await ilya.get<AdminCharts>('/api/admin/charts?days=7');
  const { labels, ...series } = charts;
  // The labels and six series make seven arrays, each with one entry for each of the seven days.
  expect(Object.values({ labels, ...series }).map(({ length }) => length)).toEqual(Array(7).fill(7));
  // The last entry is today; its premium income is the 199 rubles of the one purchase.
  expect([charts.users.at(-1), charts.premium.at(-1)]).toEqual([after.users_today, 199]);
  expect(await sonya.get('/api/admin/stats')).toEqual({ reports: expect.any(Number) });
});
