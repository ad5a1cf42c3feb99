/*
 * Follows releases through a running service: announced at the console, heard by a listening
 * device, fetched without signing in, withdrawn by an administrator. Then it uploads files with
 * unsuitable content and expects refusals. The steps build on each other, as later ones rely on
 * what was released or withdrawn before.
 */
import { expect, test } from 'vitest';
import type { ActionLogEntry } from '#common/records/admin';
import type { UploadResult } from '#common/types';
import { runCommand } from '../base/commands';
import { roleFields } from '../duty/roles';
import { ask, newcomer, service, useService } from '../testing';

useService();

test('what is released at the console is told to everybody, signed in or not', async () => {
  for (const program of ['latest', 'desktop']) expect((await ask('GET', `/api/app/${program}`)).body).toEqual({});
  // Listening begins before the command runs, so that the event can't be missed.
  const anna = await (await newcomer()).listen();
  runCommand(service, 'release 3.8.0 58 Темы с предпросмотром');
  const phones = { version_name: '3.8.0', version_code: 58, changelog: 'Темы с предпросмотром', mandatory: false };
  expect(await anna.hear('app_update')).toMatchObject(phones);
  expect((await ask('GET', '/api/app/latest')).body).toMatchObject(phones);
  // Without a build number the release is for computers, and `require` makes it mandatory.
  runCommand(service, 'require 1.10.0');
  await anna.hear('desktop_update');
  expect((await ask('GET', '/api/app/desktop')).body).toMatchObject({ version: '1.10.0', mandatory: true, changelog: '' });
  expect(runCommand(service, 'release newest')).toContain('Which version?');

  // Makes her an administrator directly in the database; the requests below need that role.
  service.db.change('users', service.db.get('users', anna.me.id)!, roleFields('admin'));
  await anna.ask('DELETE', '/api/admin/app-release');
  expect((await ask('GET', '/api/app/latest')).body).toEqual({});
  const [last] = await anna.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'release_undo', details: 'Android 3.8.0 (58)' });

  // Files that aren't programs are refused, whatever their name.
  const publish = async (program: string, content: string) => {
    // Every upload is named `a.apk`, so only the content can make a difference.
    const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': 'application/octet-stream' };
    const file = await fetch(`${service.url}/api/upload?name=a.apk`, { method: 'PUT', headers, body: content });
    const { url } = (await file.json()) as UploadResult;
    // Has the fields of both kinds of release, so one order serves both addresses.
    const order = { url, version: '1.9.0', version_name: '9.9.9', version_code: 99, changelog: '', mandatory: true };
    return (await anna.ask('POST', `/api/admin/${program}-release`, order)).status;
  };
  // In turn: a Windows program offered to phones, an archive with nothing after its first bytes,
  // and a web page offered to computers.
  expect([await publish('app', 'MZ program'), await publish('app', 'PK\x03\x04 cut off'), await publish('desktop', '<html>')]).toEqual([
    400, 400, 400,
  ]);
  // The version 9.9.9 in the order wasn't taken in place of an unreadable package's own.
  expect((await ask('GET', '/api/app/latest')).body).toEqual({});
  expect(await publish('desktop', 'MZ program')).toBe(200);
});
