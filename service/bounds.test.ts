/*
 * Puts the service under the load that one account or a crowd can cause, and checks that it
 * refuses with 429, ends the call or drops the line while other people are still served. An extra
 * area adds a slow route, and `heard` counts the requests that have begun there, so a test can see
 * how much work ran before somebody else got an answer. The last test reads the database schema
 * instead.
 */
import { expect, test } from 'vitest';
import type { ServerFrames, UploadResult } from '#common/types';
import type { Area } from './base/service';
import { ask, groupOf, newcomer, service, useService } from './testing';

let heard = 0;
/**
 * The loop waits without giving up the thread, so nothing else in this process runs for those 30
 * ms. Thirty requests block it for about 900 ms in all.
 */
const heavy: Area = {
  start({ routes }) {
    routes.on('GET /api/heavy', () => {
      heard++;
      for (const until = performance.now() + 30; performance.now() < until; );
    });
  },
};

useService({ areas: [{ ...heavy, name: 'heavy' }] });

test('who writes on and on to somebody who has never answered waits, until they do', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const write = (number: number) => anna.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: `Ау ${number}` });
  // All 130 go out without waiting for each other. At least 100 must pass and more than 10 must be
  // refused, so the limit may lie a little above 100 but not near 130.
  const answers = await Promise.all(Array.from({ length: 130 }, (_, at) => write(at)));
  const refused = answers.filter(({ status }) => status === 429);
  expect(refused.length).toBeGreaterThan(10);
  expect(refused[0].body.retry_at).toBeGreaterThan(Date.now() - 60_000);
  expect(answers.filter(({ status }) => status === 200).length).toBeGreaterThanOrEqual(100);
  await boris.say(id, 'Что?');
  expect((await write(0)).status).toBe(200);
});

test('whoever asks for much at once has others wait for little of it', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const times = async (count: number) => void (await Promise.all(Array.from({ length: count }, () => anna.get('/api/heavy'))));
  // Opens the connections first.
  await times(30);
  const before = heard;
  const asked = times(30);
  // The service runs in the same process, so the loop has to yield for it to take up requests. The
  // ping is sent once the first slow request of this round has run.
  while (heard === before) await new Promise((turn) => setImmediate(turn));
  boris.send('ping', {});
  await boris.hear('pong');
  // Fewer than 20 of the 30 requests may have run before the pong, so Boris doesn't wait for
  // Anna's whole pile.
  expect(heard - before).toBeLessThan(20);
  await asked;
});

test('nobody is put into one new group after the other', async () => {
  const people = [await newcomer(), await newcomer()];
  // Fifty groups with the same person pass, and the next one is refused. A group without anybody
  // else still works after that.
  for (let at = 0; at < 50; at++) await groupOf(...people);
  await expect(groupOf(...people)).rejects.toThrow('429');
  expect((await groupOf(people[0])).id, 'one’s own are no burden').toBeGreaterThan(0);
});

test('nobody rings without end', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  for (let call = 0; call < 30; call++) anna.send('call:start', { call_id: `c${call}`, to: boris.me.id });
  expect((await anna.hear<ServerFrames['call:end']>('call:end')).reason).toBe('busy');
});

test('a device that talks without end loses its line, and others are heard', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  for (let at = 0; at < 10_000; at++) anna.send('typing', {});
  boris.send('ping', {});
  await boris.hear('pong');
  await expect.poll(() => service.realtime.online(anna.me.id)).toBe(false);
});

test('a crowd at the door keeps nobody from their files', async () => {
  const anna = await newcomer();
  const headers = { Authorization: `Bearer ${anna.token}` };
  const put = () => fetch(`${service.url}/api/upload?name=a`, { method: 'PUT', headers, body: 'a' });
  const { url } = (await (await put()).json()) as UploadResult;
  let signedIn = 0;
  const crowd = Array.from({ length: 60 }, async (_, at) => {
    await ask('POST', '/api/auth/login', { username: `nobody${at}`, password: 'Не тот 1' });
    signedIn++;
  });
  // The logins are under way but not awaited. If the file had to queue behind them, all 60 would
  // be finished by the time it arrives.
  expect((await fetch(service.url + url)).status).toBe(200);
  expect(signedIn).toBeLessThan(60);
  await Promise.all(crowd);

  // Writes 20 GiB into the row of the small upload, so that the next one is refused without
  // sending that much.
  service.db.run`UPDATE uploads SET size = ${20 * 1024 ** 3} WHERE user_id = ${anna.me.id}`;
  const refused = await put();
  expect([refused.status, await refused.json()]).toEqual([429, expect.objectContaining({ retry_at: expect.any(Number) })]);
});

test('whoever goes takes along what hangs on them without a search through whole tables', () => {
  // Lists foreign key columns that neither begin the primary key nor begin an index. When a row is
  // deleted, SQLite looks for the rows that refer to it, and it can use an index for this if the
  // column comes first in it.
  const slow = service.db.values<string>`
    SELECT tables.name || '.' || keys."from" FROM sqlite_master AS tables, pragma_foreign_key_list(tables.name) AS keys
    WHERE tables.type = 'table' AND seq = 0
      AND NOT EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE pk = 1 AND name = keys."from")
      AND NOT EXISTS (
        SELECT 1 FROM pragma_index_list(tables.name) AS indexes, pragma_index_info(indexes.name) AS columns
        WHERE seqno = 0 AND columns.name = keys."from")`;
  expect(slow).toEqual([]);
});
