import { expect, test } from 'vitest';
import type { ActionLogEntry } from '../../www/app/views/admin/types';
import { obey } from '../base/commands';
import { roleFields } from '../duty/roles';
import { ask, newcomer, service, useService } from '../testing';

useService();

test('what is released at the console is told to everybody, signed in or not', async () => {
  for (const program of ['latest', 'desktop']) expect((await ask('GET', `/api/app/${program}`)).body).toEqual({});
  const anna = await (await newcomer()).listen();
  obey(service, 'release 3.8.0 58 Темы с предпросмотром');
  const phones = { version_name: '3.8.0', version_code: 58, changelog: 'Темы с предпросмотром', mandatory: false };
  expect(await anna.hear('app_update')).toMatchObject(phones);
  expect((await ask('GET', '/api/app/latest')).body).toMatchObject(phones);
  obey(service, 'require 1.10.0');
  await anna.hear('desktop_update');
  expect((await ask('GET', '/api/app/desktop')).body).toMatchObject({ version: '1.10.0', mandatory: true, changelog: '' });
  expect(obey(service, 'release newest')).toContain('Which version?');

  service.db.change('users', service.db.get('users', anna.me.id)!, roleFields('admin'));
  await anna.ask('DELETE', '/api/admin/app-release');
  expect((await ask('GET', '/api/app/latest')).body).toEqual({});
  const [last] = await anna.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'release_undo', details: 'Android 3.8.0 (58)' });
});
