import { expect, test } from 'vitest';
import type { ActionLogEntry, StaffRole, StaffTeam } from '../../www/app/views/admin/types';
import { obey } from '../base/commands';
import { newcomer, type Person, service, useService } from '../testing';

useService();

async function employed(role: StaffRole): Promise<Person> {
  const person = await newcomer();
  obey(service, `role ${person.me.username} ${role}`);
  return person;
}

/** What others than administrators may ask. Whatever isn't named here is for administrators alone. */
const OPEN: Record<string, StaffRole[]> = {
  'GET /api/admin/stats': ['moderator', 'support'],
};

test('nobody does what their role may not', async () => {
  const stranger = await newcomer();
  const staff = await Promise.all(
    (['owner', 'admin', 'moderator', 'support'] as const).map(async (role) => ({ role, who: await employed(role) })),
  );
  const requests = service.routes.all.filter(({ path }) => path.startsWith('/api/admin/'));
  expect(requests.length).toBeGreaterThan(4);
  for (const { method, path } of requests) {
    const line = `${method} ${path}`;
    const body = method === 'GET' ? undefined : {};
    const ask = async (who: Person) => (await who.ask(method, path.replace(/:\w+/g, '999999'), body)).status;
    expect([line, await ask(stranger)]).toEqual([line, 403]);
    const may: string[] = [];
    for (const { role, who } of staff) if ((await ask(who)) !== 403) may.push(role);
    expect([line, may]).toEqual([line, ['owner', 'admin', ...(OPEN[line] ?? [])]]);
  }
});

test('owners name administrators, administrators the others, and nobody their equals', async () => {
  const [owner, admin, anna] = [await employed('owner'), await employed('admin'), await (await newcomer()).listen()];
  const give = async (by: Person, to: Person, role: string | null) =>
    (await by.ask('POST', '/api/admin/staff', { user_id: to.me.id, role })).status;
  expect((await admin.get<StaffTeam>('/api/admin/staff')).roles).toEqual({ moderator: 'Модератор', support: 'Поддержка' });
  expect(await give(admin, anna, 'admin')).toBe(403);
  expect(await give(admin, anna, 'boss')).toBe(400);
  expect(await give(admin, owner, null)).toBe(403);
  expect(await give(owner, owner, 'support')).toBe(403);

  await admin.post('/api/admin/staff', { username: `@${anna.me.username}`, role: 'moderator' });
  await anna.hear('me:refresh');
  expect(await anna.get('/api/me')).toMatchObject({ staff_role: 'moderator' });
  expect(await give(owner, anna, 'admin')).toBe(200);
  expect(await anna.get('/api/me')).toMatchObject({ staff_role: 'admin', is_admin: true });
  expect(await give(admin, anna, null)).toBe(403);
  expect(await give(owner, anna, null)).toBe(200);
  expect(await anna.get('/api/me')).not.toHaveProperty('is_admin');
  expect((await anna.ask('GET', '/api/admin/staff')).status).toBe(403);
  const [last] = await owner.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'role', details: 'Без роли', admin: { id: owner.me.id }, target: { id: anna.me.id } });
});
