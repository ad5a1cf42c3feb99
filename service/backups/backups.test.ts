/*
 * Makes, lists and fetches backups as an administrator, then starts a second service from one of
 * them. The first test looks at the files in the folder as well as at the answers, since the list
 * alone wouldn't show an unsealed leftover. The second needs both the copy and `secrets.key`, and
 * signs in to the restored service to see that its data can be read.
 */
import { copyFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { BackupFile, StaffAction } from '#common/records/admin';
import type { TwoFactorSetup } from '#common/records/protection';
import type { TwoFactor } from '#common/types';
import { codeAt } from '../auth/totp';
import { roleFields } from '../duty/roles';
import { startService } from '../main';
import { ask, groupOf, newcomer, PASSWORD, type Person, service, useService } from '../testing';

useService();

async function administrator(): Promise<Person> {
  const who = await newcomer();
  // The role is written straight into the database, as a newcomer has none that opens these
  // routes.
  service.db.change('users', service.db.get('users', who.me.id)!, roleFields('admin'));
  return who;
}

const list = async (admin: Person) => (await admin.get<{ list: BackupFile[] }>('/api/admin/backups')).list;
const fetched = (admin: Person, name: string) =>
  fetch(`${service.url}/api/admin/backups/${encodeURIComponent(name)}`, { headers: { Authorization: `Bearer ${admin.token}` } });

test('copies made by hand leave the daily ones alone; all are sealed, no path leads out of their folder, and whoever takes one is written down', async () => {
  const ilya = await administrator();
  const place = join(service.folder, 'backups');
  // Somebody has deleted the folder.
  rmSync(place, { recursive: true });
  // The files written below need the folder, so this request has to make it again, not just answer
  // with an empty list.
  expect(await list(ilya)).toEqual([]);
  const daily = Array.from({ length: 7 }, (_, at) => `vantiro-2026-12-2${at}-03-00-00-000`);
  // The last one isn't sealed, as in earlier versions.
  for (const [at, name] of daily.entries())
    writeFileSync(join(place, `${name}.${at < 6 ? 'sealed' : 'db'}`), at < 6 ? '' : 'SQLite format 3');
  // Nine requests at once, of which three copies stay. The seven daily ones aren't pushed out by
  // them.
  await Promise.all(Array.from({ length: 9 }, () => ilya.post('/api/admin/backups')));
  const copies = await list(ilya);
  expect(copies).toHaveLength(7 + 3);
  // Newest first. The last daily copy was written as `.db` but is listed as `.sealed`, so it has
  // been sealed in the meantime.
  expect(copies.slice(3).map(({ name }) => name)).toEqual(daily.map((name) => `${name}.sealed`).reverse());
  // Nothing else lies in the folder: no `.db` file and no half-finished copy.
  expect(readdirSync(place).sort()).toEqual(copies.map(({ name }) => name).sort());
  // An SQLite database begins with the words `SQLite format 3`, which would show in a copy that
  // isn't sealed.
  for (const { name } of copies) expect(readFileSync(join(place, name)).includes('SQLite')).toBe(false);

  // `fetched` encodes each name, so the second still contains `%2F` after one decoding. The last
  // has no path at all, but isn't the name of a backup.
  for (const name of ['../vantiro.db', '..%2Fsecrets.key', 'vantiro.db']) expect((await fetched(ilya, name)).status).toBe(404);
  expect((await fetched(ilya, copies[0].name)).status).toBe(200);
  expect(service.db.values<StaffAction>`SELECT action FROM staff_actions ORDER BY id DESC LIMIT 1`).toEqual(['backup_fetched']);
});

test('a service brought back from a copy and its key knows everybody, and how they sign in', async () => {
  const ilya = await administrator();
  const chat = await groupOf(ilya);
  await ilya.say(chat.id, 'Не забыть');
  const { secret } = await ilya.post<TwoFactorSetup>('/api/me/2fa/setup');
  const bits = [...secret.replace(/\s/g, '')].map((sign) => 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(sign).toString(2).padStart(5, '0'));
  const key = Buffer.from((bits.join('').match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
  // The app's code for the present step, or for one `more` steps later.
  const shown = (more: number) => codeAt(key, Math.floor(Date.now() / 30_000) + more);
  await ilya.post('/api/me/2fa/enable', { code: shown(0), password: PASSWORD });
  // Has to follow the setup and the message, or the copy wouldn't contain them.
  await ilya.post('/api/admin/backups');

  const data = mkdtempSync(join(tmpdir(), 'vantiro-'));
  onTestFinished(() => rmSync(data, { recursive: true }));
  const copy = join(data, 'copy');
  // The list begins with the newest copy, which is the one just made.
  writeFileSync(copy, Buffer.from(await (await fetched(ilya, (await list(ilya))[0].name)).arrayBuffer()));
  const start = () => startService({ port: 0, data, restore: copy, print: () => {} });
  await expect(start(), 'a copy alone tells nothing').rejects.toThrow('secrets.key');
  // A key file is there now, but not the one that the copy was sealed with.
  writeFileSync(join(data, 'secrets.key'), Buffer.alloc(32));
  await expect(start()).rejects.toThrow("can't be opened");
  copyFileSync(join(service.folder, 'secrets.key'), join(data, 'secrets.key'));

  // The same folder as in both failed starts: they have left nothing behind that stops this one.
  const again = await start();
  onTestFinished(() => again.close());
  const post = <T>(path: string, body: object) => ask<T>('POST', path, body, undefined, again.url);
  const { body } = await post<TwoFactor>('/api/auth/login', { username: ilya.me.username, password: PASSWORD });
  // The copy remembers that the code of `shown(0)` was used, so only a later step gets in.
  const { status, body: signed } = await post<{ token: string }>('/api/auth/2fa', { ticket: body.ticket, code: shown(1) });
  expect(status).toBe(200);
  const page = await ask('GET', `/api/chats/${chat.id}/messages`, undefined, signed.token, again.url);
  expect(JSON.stringify(page.body)).toContain('Не забыть');
  const fresh = { username: 'newperson', password: PASSWORD, email: 'new@example.org' };
  // The restored service also takes new sign-ups, so it can write and not just read.
  expect((await post('/api/auth/register', fresh)).status).toBe(200);
});
