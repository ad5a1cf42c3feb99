import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Libsql from 'libsql';
import { expect, test } from 'vitest';
import type { BackupFile } from '../../www/app/views/admin/types';
import { roleFields } from '../duty/roles';
import { newcomer, service, useService } from '../testing';

useService();

test('a copy holds what was written, seven stay, and no path leads out of their folder', async () => {
  const ilya = await newcomer();
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const list = async () => (await ilya.get<{ list: BackupFile[] }>('/api/admin/backups')).list;
  for (let i = 0; i < 9; i++) await ilya.post('/api/admin/backups');
  const copies = await list();
  expect(copies).toHaveLength(7);

  const fetched = (name: string) =>
    fetch(`${service.url}/api/admin/backups/${encodeURIComponent(name)}`, { headers: { Authorization: `Bearer ${ilya.token}` } });
  const file = join(service.folder, 'copy.db');
  writeFileSync(file, Buffer.from(await (await fetched(copies[0].name)).arrayBuffer()));
  const copy = new Libsql(file);
  expect(copy.prepare('SELECT name FROM users WHERE id = ?').get([ilya.me.id])).toMatchObject({ name: ilya.me.name });
  copy.close();
  for (const name of ['../vantiro.db', '..%2Fsecrets.key', 'vantiro.db']) expect((await fetched(name)).status).toBe(404);
});
