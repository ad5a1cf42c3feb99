/*
 * Tests how the service starts, refuses to start and keeps working under trouble. One shared
 * service runs throughout; most start tests copy its database and key into a folder of their own
 * and launch a second service there. Expected refusals arrive as an `Obstacle`, whose text is
 * checked because it has to tell people which setting or file to change.
 */
import { copyFileSync, cpSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { Message } from '#common/types';
import { Obstacle } from './base/obstacle';
import { roleFields } from './duty/roles';
import { settingsFrom } from './environment';
import { startService } from './main';
import { ask, groupOf, newcomer, service, useService } from './testing';

useService();

/**
 * Shared by the tests below, so each copy needs a folder name of its own.
 */
const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * Port 0 lets the system pick a free port, so a copy can run beside the shared service. `more`
 * comes last and can override these values.
 */
const start = (data: string, more = {}) => startService({ port: 0, data, print: () => {}, ...more });
const obstacle = async (run: () => unknown): Promise<string> => {
  try {
    await run();
  } catch (error) {
    // Any other error is thrown on, so that a crash doesn't pass for a proper refusal.
    if (error instanceof Obstacle) return error.message;
    throw error;
  }
  // Stands outside the `try`, or its own `catch` would receive it.
  throw new Error('It has started');
};

test.each([
  ['PORT', 'http'],
  ['PORT', '80800'],
  ['ADDRESS', 'chat.example:443'],
  ['PROXIES', 'yes'],
  ['MEDIA_URL', 'media.example'],
])('%s=%s is named, with an example that works', async (name, value) => {
  const told = await obstacle(() => settingsFrom({ [name]: value }));
  expect(told).toContain(`${name}=${value} `);
  // The message repeats the setting, first with the wrong value and at the end with the example.
  // The last piece is therefore the example alone, which must be accepted as it stands.
  const example = told.split(`${name}=`).at(-1);
  expect(() => settingsFrom({ [name]: example })).not.toThrow();
});

test('a port or address of others, and a file in place of the folder, are told by the name of the setting', async () => {
  const file = join(folder, 'file');
  writeFileSync(file, '');
  expect(await obstacle(() => start(folder, { port: service.port }))).toContain(`PORT=${service.port} is taken`);
  // This address is reserved for documentation, so the machine isn't expected to have it.
  expect(await obstacle(() => start(folder, { host: '192.0.2.1' }))).toContain('HOST=192.0.2.1');
  expect(await obstacle(() => start(file))).toMatch(/file can't be written.* DATA$/);
});

/** Copies the service's current data and key into a new folder. */
async function copied(name: string): Promise<{ data: string; key: string }> {
  const data = join(folder, name);
  const key = join(data, 'secrets.key');
  mkdirSync(data);
  await service.db.copyTo(join(data, 'vantiro.db'));
  copyFileSync(join(service.folder, 'secrets.key'), key);
  return { data, key };
}

test('two services never share their data, but a copy made while one runs can be tried beside it', async () => {
  const { data } = await copied('beside');
  // These files describe the service that is still running. Taken along in a copy, they must not
  // keep the copy from starting.
  for (const name of ['running', 'lock']) copyFileSync(join(service.folder, name), join(data, name));
  await (await start(data)).close();
  expect(await obstacle(() => start(service.folder))).toContain(`already running with these data: ${service.url}`);
});

test('only new data get a key: without theirs, or with another one, nothing starts; one that is lost for good can be replaced', async () => {
  const anna = await newcomer();
  const { id, token } = await anna.post<Bot>('/api/mybots', { name: 'Чайник', username: 'kettle_bot' });
  const { data, key } = await copied('keys');
  rmSync(key);
  expect(await obstacle(() => start(data))).toContain(`${key} is missing`);
  // The refused start must not leave a new key behind, which would hide the loss.
  expect(readdirSync(data)).not.toContain('secrets.key');
  // Has the form of a key, but doesn't belong to these data.
  writeFileSync(key, Buffer.alloc(32, 1));
  expect(await obstacle(() => start(data))).toContain(`${key} is the key of other data`);

  rmSync(key);
  const renewed = await start(data, { newKey: true });
  const { body: bot } = await ask<Bot>('GET', `/api/mybots/${id}`, undefined, anna.token, renewed.url);
  await renewed.close();
  // The part of the token before the colon is the bot's id, which stays; the token as a whole must
  // be a new one. Anna's session still works with the new key, as the request above shows.
  expect([bot.token.split(':')[0], bot.token === token]).toEqual([String(id), false]);
  // Starts without `newKey` this time: the replacement was stored and fits the data.
  await (await start(data)).close();
});

test('damaged data name the way back, which leads there', async () => {
  const anna = await newcomer();
  // The role is written directly, because the backup request below needs an administrator.
  service.db.change('users', service.db.get('users', anna.me.id)!, roleFields('admin'));
  await anna.post('/api/admin/backups');
  const { data } = await copied('damaged');
  cpSync(join(service.folder, 'backups'), join(data, 'backups'), { recursive: true });
  truncateSync(join(data, 'vantiro.db'), 100_000);
  // Takes the damaged file and the suggested backup out of the message. If its wording doesn't
  // match, both are undefined and the test fails below.
  const [, file, copy] = /^(\S+) is damaged.* RESTORE=(\S+)$/.exec(await obstacle(() => start(data))) ?? [];
  // Restoring refuses to replace existing data.
  expect(await obstacle(() => start(data, { restore: copy }))).toContain('is there already');
  // The prefix also covers the files that SQLite keeps beside a database, such as its write-ahead
  // log.
  for (const name of readdirSync(data)) if (name.startsWith('vantiro.db')) renameSync(join(data, name), join(folder, name));
  expect(file).toBe(join(data, 'vantiro.db'));
  // A half-written copy from an earlier try.
  writeFileSync(`${file}.part`, 'SQLite');
  const again = await start(data, { restore: copy });
  expect(again.db.get('users', anna.me.id)?.username).toBe(anna.me.username);
  await again.close();
});

test('on a full disk people go on reading, and are told why nothing is kept', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  await anna.say(id, 'Раз');
  // With this limit, SQLite reports a full disk.
  service.db.define('PRAGMA max_page_count = 1');
  service.db.run`UPDATE sessions SET last_active = 0`;
  const send = () => anna.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Много слов. '.repeat(300) });
  // SQLite doesn't lower the limit below the present size, so the first messages may still fit
  // into free pages. Sending 3600 characters at a time is repeated until the space runs out.
  await expect.poll(async () => (await send()).status).toBe(507);
  expect((await send()).body.error).toContain('закончилось место');
  expect((await anna.get<Message[]>(`/api/chats/${id}/messages`)).length).toBeGreaterThan(0);
  // Lifts the limit for the tests that follow, and the next message shows that writing resumes
  // without a restart.
  service.db.define('PRAGMA max_page_count = 4294967294');
  expect((await send()).status).toBe(200);
});

test('the console is there without a terminal, for those who may read the data', async () => {
  const { tellService } = await import('../scripts/console.mjs');
  const said = vi.spyOn(console, 'log').mockImplementation(() => {});
  // Points the console to the folder of the test service, so it has to be set before the command
  // is sent.
  vi.stubEnv('DATA', service.folder);
  const anna = await newcomer();
  expect(await tellService(`role ${anna.me.username} support`)).toBe(true);
  expect([said.mock.lastCall?.[0], service.db.get('users', anna.me.id)?.staff_role]).toEqual([
    expect.stringContaining('support'),
    'support',
  ]);
  said.mockRestore();
  vi.unstubAllEnvs();
  const line = { line: `role ${anna.me.username} owner` };
  // Anna holds a staff role by now, but without the right key that doesn't open the console to
  // her.
  for (const key of [undefined, '', 'guess']) expect((await anna.ask('POST', '/api/console', { ...line, key })).status).toBe(403);
});
