/*
 * Checks that stored data survive kills, broken starts, damaged files and changes of the tables.
 * Tests that need a real kill run the built program as a child process, stop it with SIGKILL and
 * then open the same folder with `startService` in the test's own process. The later tests work on
 * `Database` and `takeSteps` directly, without a service. Each test makes its own data folder
 * under one temporary folder, which is removed at the end together with the build.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Chat, FriendLists, Message, SignInResult, User, WalletInfo } from '#common/types';
import { programs } from '../scripts/programs.ts';
import { findAreas } from './areas';
import { Database } from './base/database';
import { findJournal } from './base/journal';
import { takeSteps } from './base/steps';
import { startService } from './main';
import { ask, expectSoundBooks } from './testing';

const folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
/** Inside the project, so that the built program finds its packages. */
const program = join(import.meta.dirname, '../dist/data-test');

// Builds the service once for all tests, because a kill needs a process of its own: SIGKILL on a
// service inside the test process would end the tests too.
beforeAll(async () => {
  const { build } = await import('vite');
  const entry = join(import.meta.dirname, 'main.ts');
  await build({ configFile: false, plugins: [programs()], logLevel: 'error', build: { ssr: entry, outDir: program, emptyOutDir: true } });
});
afterAll(() => {
  for (const one of [folder, program]) rmSync(one, { recursive: true });
});

const newFolder = () => mkdtempSync(join(folder, 'data-'));

/**
 * Starts the built program on a data folder and resolves once it has printed its address. Port 0
 * lets the system choose a free one, so the address must be read from the output, as must the
 * passwords of the first users.
 */
async function start(data: string): Promise<{ url: string; output: string; child: ChildProcess }> {
  const child = spawn(process.execPath, [join(program, 'main.js')], { env: { ...process.env, PORT: '0', DATA: data } });
  let output = '';
  child.stdout.on('data', (text) => {
    output += text;
  });
  // The listener above was added first, so `output` already has the new chunk when the condition
  // is tested again. A child that ends without printing its address leaves this waiting until the
  // test times out.
  while (!output.includes('Vantiro: ')) await once(child.stdout, 'data');
  return { url: /Vantiro: (\S+)/.exec(output)![1], output, child };
}

test('a kill in the middle of writing loses nothing that was answered', async () => {
  const data = newFolder();
  const first = await start(data);
  const [, password] = /as anya with the password (\S+)/.exec(first.output)!;
  const { token, user } = (await ask<SignInResult>('POST', '/api/auth/login', { username: 'anya', password }, '', first.url)).body;
  const { id } = (await ask<Chat>('POST', '/api/chats/private', { user_id: user.id }, token, first.url)).body;
  const path = `/api/chats/${id}/messages`;
  // A second service on the same folder must refuse to start, and its message names the address of
  // the one that is running.
  await expect(startService({ port: 0, data })).rejects.toThrow(first.url);

  const answered: Message[] = [];
  // Writes without end until the kill makes a request fail. Several writers can take the same
  // number for their text, so the messages are compared by id later.
  const write = async (): Promise<void> => {
    for (;;) {
      const { body } = await ask<Message>('POST', path, { type: 'text', text: `№ ${answered.length}` }, token, first.url);
      answered.push(body);
      // The length grows by one at a time, so exactly one writer sees 500 and kills the child
      // while the others may still be waiting for answers.
      if (answered.length === 500) first.child.kill('SIGKILL');
    }
  };
  // Every writer ends with a rejection here, which is expected. Only the messages in `answered`
  // count as promised to the client.
  await Promise.allSettled(Array.from({ length: 8 }, write));

  const second = await startService({ port: 0, data });
  for (const message of answered) expect(second.db.get('messages', message.id)?.text).toBe(message.text);

  // Ids are never used again, even those of deleted messages.
  const { body: last } = await ask<Message>('POST', path, { type: 'text', text: 'Снова тут' }, token, second.url);
  await ask('POST', '/api/messages/delete', { ids: [last.id], for_all: true }, token, second.url);
  // The restart comes between the deletion and the next message, so the highest id has to be known
  // from the stored data and not from the memory of the process.
  await second.close();
  const third = await startService({ port: 0, data });
  const { body: next } = await ask<Message>('POST', path, { type: 'text', text: 'И снова' }, token, third.url);
  expect(next.id).toBeGreaterThan(last.id!);
  expect(third.db.get('messages', last.id)).toBeUndefined();
  await third.close();
});

test('a kill in the middle of paying halves nothing, and whoever tries again pays once', async () => {
  const data = newFolder();
  const first = await start(data);
  const [, password] = /as anya with the password (\S+)/.exec(first.output)!;
  const { token } = (await ask<SignInResult>('POST', '/api/auth/login', { username: 'anya', password }, '', first.url)).body;
  const balance = async (url: string) => (await ask<WalletInfo>('GET', '/api/wallet', undefined, token, url)).body.balance;
  const [marina] = (await ask<User[]>('GET', '/api/users/search?q=marina', undefined, token, first.url)).body;
  const had = await balance(first.url);

  // Each order has a key of its own, by which the service can recognise it when it is sent again
  // after the kill.
  const orders = Array.from({ length: 400 }, (_, at) => ({ gift: 'heart', to_user_id: marina.id, key: `gift ${at}` }));
  const give = (order: object, url: string) => ask('POST', '/api/gifts/send', order, token, url);
  let answered = 0;
  await Promise.allSettled(
    orders.map(async (order) => {
      await give(order, first.url);
      if (++answered === 100) first.child.kill('SIGKILL');
    }),
  );
  // Makes sure that the kill came in time: with all 400 answered the rest would prove nothing.
  expect(answered).toBeLessThan(400);

  const second = await startService({ port: 0, data });
  expectSoundBooks(second.db);
  const given = () => second.db.number`SELECT count(*) FROM gifts WHERE gift = 'heart' AND user_id = ${marina.id}`;
  // More gifts may be stored than were answered, so the balance is compared with the stored ones.
  // With 120 gifts at 15 each, 1800 must be gone.
  expect(await balance(second.url)).toBe(had - 15 * given());
  // All orders are sent again, also those already paid. Their keys keep them from being charged
  // twice, so the end is exactly 400 gifts and 400 × 15 = 6000 spent.
  for (const order of orders) expect((await give(order, second.url)).status).toBe(200);
  expect([given(), await balance(second.url)]).toEqual([400, had - 6000]);
  expectSoundBooks(second.db);
  await second.close();
});

test('a history that was on its way from another messenger when the service was killed goes on at the next start', async () => {
  const data = newFolder();
  const first = await start(data);
  const signIn = async (username: string) => {
    const password = new RegExp(`as ${username} with the password (\\S+)`).exec(first.output)![1];
    return (await ask<SignInResult>('POST', '/api/auth/login', { username, password }, '', first.url)).body as Required<SignInResult>;
  };
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  // All lines have the same minute, so times can't restore their order: the import has to keep the
  // order of the file.
  const lines = Array.from({ length: 20_000 }, (_, at) => `01.02.2020, 10:15 - ${at % 2 ? 'Anya' : 'Ilya'}: № ${at}`);
  const headers = { Authorization: `Bearer ${anya.token}` };
  const uploaded = await fetch(`${first.url}/api/upload?name=chat.txt`, { method: 'PUT', headers, body: lines.join('\n') });
  const export_ = { url: ((await uploaded.json()) as { url: string }).url, name: 'chat.txt' };
  const { body } = await ask<{ token: string }>('POST', '/api/import/parse', export_, anya.token, first.url);
  const plan = { token: body.token, me: ['Anya'], peer_id: ilya.user.id, peer_key: 'Ilya', title: '' };
  const { chat } = (await ask<{ chat: Chat }>('POST', '/api/import/run', plan, anya.token, first.url)).body;

  // Not awaited, because the kill must come while the import is running. The `catch` is attached
  // at once, so the broken connection becomes a value and not an unhandled rejection.
  const accepted = ask('POST', `/api/import/requests/${chat.last_message?.id}/accept`, {}, ilya.token, first.url).catch(() => 'killed');
  // A second connection to the same database file, through which the test sees how far the child
  // has come.
  const db = new Database(join(data, 'vantiro.db'));
  const came = () => db.number`SELECT count(*) FROM messages WHERE import_id IS NOT NULL`;
  await expect.poll(came).toBeGreaterThan(0);
  first.child.kill('SIGKILL');
  expect(await accepted).toBe('killed');
  // Shows that the import was really cut off halfway and left something to do for the next start.
  expect(came()).toBeLessThan(20_000);
  db.close();

  const second = await startService({ port: 0, data });
  await expect.poll(() => second.db.number`SELECT count(*) FROM imports WHERE state = 'done'`, { timeout: 20_000 }).toBe(1);
  const texts = second.db.values<string>`SELECT text FROM messages WHERE import_id IS NOT NULL ORDER BY id`;
  // Equal lists mean that no line is missing, doubled or out of place where the import broke off.
  expect(texts).toEqual(lines.map((_, at) => `№ ${at}`));
  // Covers the whole chat, not just the imported part: going by ids must also mean going by time.
  // `toSorted` returns a copy, so the list is compared with its own sorted form.
  const all = second.db.values<number>`SELECT created_at FROM messages WHERE chat_id = ${chat.id} ORDER BY id`;
  expect(all).toEqual(all.toSorted((a, b) => a - b));
  await second.close();
});

test('a folder of the first version opens with everything in it, also after a start that broke off', async () => {
  const data = newFolder();
  const old = join(import.meta.dirname, 'fixtures/journal');
  cpSync(old, join(data, 'journal'));
  const broken = new Database(join(data, 'vantiro.db'));
  const fault = () => {
    throw new Error('No space left');
  };
  // Takes the steps of all areas and then one that throws, as a full disk would. The database file
  // of this broken start stays in the folder, and the real start below has to cope with it.
  expect(() => takeSteps(broken, [...findAreas(), { name: 'last', steps: [fault] }], findJournal(old))).toThrow('No space left');
  broken.close();

  const service = await startService({ port: 0, data });
  // Devices stay signed in.
  const token = '_Ax6LEke4U511sYjz3FkN6RZF2SoOTqIzoLlftx1FxM';
  const get = async <T>(path: string) => (await ask<T>('GET', path, undefined, token, service.url)).body;
  const chats = await get<Chat[]>('/api/chats');
  const hike = chats.find((chat) => chat.title === 'Поход на Ладогу')!;
  expect(hike).toMatchObject({ mentions: 2, pinned: 2, members_count: 8 });
  expect(hike.last_message).toMatchObject({
    text: 'Кто едет? @anya #ладога',
    reactions: [{ emoji: '👍' }],
    sender: { name: 'Илья Кравцов' },
  });
  expect(await get('/api/drafts')).toEqual([{ chat_id: hike.id, text: 'Я еду, но', reply_to: hike.last_message?.id }]);
  expect((await get<FriendLists>('/api/friends')).friends).toHaveLength(6);
  expect(await get('/api/me')).toMatchObject({ username: 'anya', folders: [{ id: 'work' }, { id: 'home' }, { id: 'fresh' }] });
  expect(await get('/api/hashtags/top')).toContainEqual({ tag: 'ладога', count: 1 });
  expect(await get('/api/search/messages?q=кто едет')).toContainEqual(expect.objectContaining({ id: hike.last_message?.id }));

  // A scheduled message that was due meanwhile is sent now. Its id follows the last one ever used.
  const ilya = chats.find((chat) => chat.peer?.username === 'ilya')!;
  // Polled, since the message may be sent a little after the start has finished.
  await expect
    .poll(() => get<Message[]>(`/api/chats/${ilya.id}/messages`))
    .toContainEqual(expect.objectContaining({ id: 108, text: 'Напоминание из прошлого' }));
  const blocked = service.db.number`SELECT user_id FROM blocks`;
  expect(await get(`/api/users/${blocked}`)).toMatchObject({ username: 'timur' });
  await service.close();
  // The old journal is only read: after the start it is still the same, byte for byte.
  expect(readFileSync(join(data, 'journal'))).toEqual(readFileSync(old));
});

test('what a full disk or a power cut has left half written keeps no start from going well, and never passes for whole', async () => {
  const data = newFolder();
  // An empty `running` and a backup that ends in `.part` are what an interrupted write leaves. The
  // start must get past the first and remove the second.
  writeFileSync(join(data, 'running'), '');
  mkdirSync(join(data, 'backups'));
  writeFileSync(join(data, 'backups/vantiro-2026-12-31-03-00-00-000.db.part'), 'SQLite');
  const first = await startService({ port: 0, data, print: () => {} });
  expect(readdirSync(join(data, 'backups'))).toEqual([]);
  // The JSON in this column is cut off. Reading the row must still give its other columns.
  first.db.run`UPDATE users SET folders = '[{"id":' WHERE username = 'anya'`;
  expect(first.db.one`SELECT * FROM users WHERE username = 'anya'`).toMatchObject({ name: 'Аня Ветрова' });
  // The lock works without the file `running`, too.
  writeFileSync(join(data, 'running'), '');
  // The emptied file has no address to offer, so the message is the general one, unlike that of a
  // refusal that can name the running service.
  await expect(startService({ port: 0, data })).rejects.toThrow('Another service is working with these data');
  await first.close();
  writeFileSync(join(data, 'secrets.key'), 'half');
  // Tried twice, because the first refusal must neither put a new key in place of the damaged one
  // nor leave a lock that changes the second message.
  for (let i = 0; i < 2; i++) await expect(startService({ port: 0, data })).rejects.toThrow('secrets.key is damaged');
});

test('tables change by steps: an older folder takes the new ones, a newer one keeps what it has', () => {
  const db = new Database(join(newFolder(), 'test.db'));
  const made =
    'CREATE TABLE stars (id INTEGER PRIMARY KEY, name TEXT); CREATE TABLE moons (star INTEGER REFERENCES stars ON DELETE CASCADE)';
  // Rebuilds a table that another one refers to. With foreign keys enforced, `DROP TABLE` deletes
  // its rows first, and the cascade would empty `moons`, so the row there shows that `takeSteps`
  // prevents this.
  const renewed = `CREATE TABLE fresh (id INTEGER PRIMARY KEY, name TEXT, size INTEGER DEFAULT 1);
    INSERT INTO fresh (id, name) SELECT id, name FROM stars; DROP TABLE stars; ALTER TABLE fresh RENAME TO stars;`;
  takeSteps(db, [{ name: 'sky', steps: [made] }]);
  db.run`INSERT INTO stars VALUES (1, 'Вега')`;
  db.run`INSERT INTO moons VALUES (1)`;
  // Only `renewed` may run now: taking `made` again would fail, as its tables exist. The old row
  // gets the default size, 1.
  takeSteps(db, [{ name: 'sky', steps: [made, renewed] }]);
  const rows = () => db.all`SELECT * FROM stars JOIN moons ON star = id`;
  expect(rows()).toEqual([{ id: 1, name: 'Вега', size: 1, star: 1 }]);
  // A program that knows fewer steps than the folder has taken undoes nothing.
  takeSteps(db, [{ name: 'sky', steps: [made] }]);
  expect(rows()).toHaveLength(1);
  db.close();
});

test('a transaction is kept whole or not at all, with what was to follow it', () => {
  const db = new Database(join(newFolder(), 'test.db'));
  takeSteps(db, [{ name: 'notes', steps: ['CREATE TABLE notes (text TEXT)'] }]);
  const told: string[] = [];
  // Writes a row and leaves a follow-up for after the commit, so `notes` and `told` must end up
  // with the same texts.
  const note = (text: string) => {
    db.run`INSERT INTO notes VALUES (${text})`;
    db.afterwards(() => told.push(text));
  };
  const fail = (text: string) =>
    db.transaction(() => {
      note(text);
      throw new Error(text);
    });
  expect(() => fail('alone')).toThrow('alone');
  // The inner transaction fails and takes only its own row and follow-up with it. The outer one
  // goes on, and its follow-ups wait for its end, which is why `told` is still empty inside.
  db.transaction(() => {
    note('first');
    expect(() => fail('within')).toThrow('within');
    note('second');
    expect(told).toEqual([]);
  });
  // The insert runs before the async function returns its promise. The transaction refuses the
  // promise and undoes the insert, so "late" is missing from both lists below.
  expect(() => db.transaction(async () => note('late'))).toThrow('Nothing can wait');
  expect(db.values`SELECT text FROM notes`).toEqual(['first', 'second']);
  expect(told).toEqual(['first', 'second']);
  db.close();
});

test('rows that are read ahead are those that would have been found one by one, and are forgotten afterwards', () => {
  const db = new Database(join(newFolder(), 'ahead.db'));
  db.define(`CREATE TABLE contacts (owner_id INTEGER, user_id INTEGER, name TEXT, PRIMARY KEY (owner_id, user_id)) WITHOUT ROWID;
    INSERT INTO contacts VALUES (1, 2, 'Боря'), (1, 3, 'Вера'), (2, 3, 'Верочка')`);
  const names = () =>
    [
      [1, 2],
      [1, 3],
      [1, 4],
      [2, 3],
    ].map(([owner, user]) => db.get('contacts', owner, user)?.name);
  const known = db.reading(
    {
      contacts: [
        [1, 2],
        [1, 4],
      ],
    },
    () => {
      // Changes the table behind the rows read ahead, which makes visible which answers come from
      // them.
      db.define("UPDATE contacts SET name = 'Новое'; INSERT INTO contacts VALUES (1, 4, 'Глеб')");
      return names();
    },
  );
  // The pairs read ahead keep their earlier state: the old name for (1, 2), and for (1, 4) the
  // fact that there was no row. The other two are looked up now and have the new name.
  expect(known).toEqual(['Боря', 'Новое', undefined, 'Новое']);
  // After `reading` has returned, the same four lookups all go to the table again.
  expect(names()).toEqual(['Новое', 'Новое', 'Глеб', 'Новое']);
  // `json_each`, which `reading` uses, has a column `id` of its own.
  db.define("CREATE TABLE users (id INTEGER PRIMARY KEY, name TEXT); INSERT INTO users VALUES (7, 'Аня')");
  expect(db.reading({ users: [[7], [8]] }, () => [db.get('users', 7)?.name, db.get('users', 8)])).toEqual(['Аня', undefined]);
  db.close();
});
