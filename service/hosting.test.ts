/*
 * Drives hosted bots through the HTTP interface of a running service, as their owner, their
 * readers and strangers would. Each test calls `hostedBot` for a bot and for helpers that work on
 * its project, and what the requests have changed is then mostly read back through the same
 * interface.
 */
import { expect, test } from 'vitest';
import { writeZip } from '../www/app/office/zip/write';
import type { BotHostInfo } from '../www/app/views/studio/types';
import { hostedBot } from './hosting/testing';
import { newcomer, service, useService } from './testing';

useService();

test('a project is files and folders, which only its owner reaches', async () => {
  const { owner, path, write, read, files, op, send } = await hostedBot();
  await write('/lib/a.js', ' x\r\n');
  expect((await read('lib/a.js')).body).toEqual({ text: ' x\r\n' });
  expect((await send('PUT', 'upload?path=img%2Flogo.png', new Uint8Array([137, 80, 0]))).status).toBe(200);
  // Without `raw`, a file that isn't text is described by its size; with it, the bytes come along
  // with their type.
  expect((await read('img/logo.png')).body).toEqual({ binary: true, size: 3 });
  const raw = await fetch(`${service.url}${path}/file?raw=1&path=img/logo.png`, { headers: { Authorization: `Bearer ${owner.token}` } });
  expect([raw.headers.get('Content-Type'), (await raw.bytes()).length]).toEqual(['image/png', 3]);

  // Sent twice with the same key, the copy must happen once, so the list below has one `lib copy`.
  const twice = { op: 'copy', path: 'lib', to: 'lib copy', key: 'k1' };
  for (const body of [
    twice,
    twice,
    { op: 'mkdir', path: 'data' },
    { op: 'rename', path: 'img/logo.png', to: 'logo.png' },
    { op: 'delete', path: 'img' },
  ])
    expect((await op(body)).status).toBe(200);
  expect(await files()).toEqual(['data/', 'lib/', 'lib/a.js', 'lib copy/', 'lib copy/a.js', 'logo.png']);

  // Refused are paths that lead out, are empty, name a folder, run through a file, hold a colon or
  // aren't text. The last one shows that an empty file is fine.
  for (const [name, status] of [
    ['../x', 400],
    ['', 400],
    ['lib', 400],
    ['lib/a.js/b', 400],
    ['a:b', 400],
    [7, 400],
    ['none', 200],
  ] as const)
    expect((await owner.ask('PUT', `${path}/file`, { path: name, text: '' })).status, String(name)).toBe(status);
  for (const body of [
    { op: 'rename', path: 'lib', to: 'lib/in' },
    { op: 'copy', path: 'nothing', to: 'x' },
    { op: 'delete', path: '' },
    { op: 'delete', path: '..' },
  ])
    expect((await op(body)).status, JSON.stringify(body)).toBeGreaterThan(399);
  // A stranger gets 404, as for a project that doesn't exist.
  const stranger = await newcomer();
  for (const what of ['files', 'script', 'export', 'file?path=lib/a.js'])
    expect((await stranger.ask('GET', `${path}/${what}`)).status).toBe(404);
});

test('a project travels as an archive', async () => {
  const { owner, path, send, files, write } = await hostedBot();
  await write('old.txt', 'old');
  const zip = async (entries: [string, string][]) => new Uint8Array(await (await writeZip(entries, '')).arrayBuffer());
  expect(
    (
      await send(
        'PUT',
        'import',
        await zip([
          ['main.js', '1'],
          ['lib/я.js', '2'],
        ]),
      )
    ).answer,
  ).toEqual({ files: 2 });
  // Without `replace`, an import adds to the project, so `old.txt` is still there.
  expect(await files()).toEqual(['lib/', 'lib/я.js', 'main.js', 'old.txt']);
  const packed = await fetch(`${service.url}${path}/export`, { headers: { Authorization: `Bearer ${owner.token}` } });
  const archive = new Uint8Array(await packed.arrayBuffer());
  await send('PUT', 'import?replace=1', await zip([['only.js', '']]));
  expect(await files()).toEqual(['only.js']);
  await send('PUT', 'import?replace=1', archive);
  expect(await files()).toEqual(['lib/', 'lib/я.js', 'main.js', 'old.txt']);
  // The last archive would need the file `old.txt` to be a folder. A refused import must leave all
  // four entries in place.
  for (const bad of ['no archive', await zip([['../out.js', '']]), await zip([['old.txt/x', '']])])
    expect((await send('PUT', 'import', bad)).status).toBe(400);
  expect(await files()).toHaveLength(4);
});

test('a bot answers people, breaks, starts again, and stops with what it has kept', async () => {
  const { owner, path, run, term, hears } = await hostedBot();
  await run(`
    bot.command('start', (ctx) => ctx.reply('Привет, ' + ctx.from.first_name + ' ' + bot.storage.incr('seen') + process.env.SIGN));
    bot.hears('сломайся', () => { setTimeout(() => [].indexOf.call({ length: 2 ** 53 - 1 }, 1), 1); });`);
  const reader = await (await newcomer()).listen();
  // `SIGN` isn't set yet, so the script appends the word undefined to the count of 1.
  expect((await hears(reader, '/start')).text).toBe(`Привет, ${reader.me.name} 1undefined`);
  expect((await term('env SIGN=!')).out).toContain('restart');
  // Run again without new code, the bot picks up the variable, while its storage goes on from 1 to
  // 2.
  await run();
  expect((await hears(reader, '/start')).text).toBe(`Привет, ${reader.me.name} 2!`);
  expect((await term('kv ls')).out).toBe('seen = 2');
  expect((await term('js bot.storage.get("seen") * 2')).out).toBe('4');
  const info = await owner.get<BotHostInfo>(`${path}/script`);
  expect(info).toMatchObject({ status: 'running', env_keys: ['SIGN'], stats: { updates: 1 }, entry: 'main.js' });
  // The info may name the key `SIGN` but not give its value, which in JSON would end in these two
  // characters.
  expect(JSON.stringify(info)).not.toContain('!"');

  await owner.post(`${path}/script/stop`);
  expect((await owner.get<BotHostInfo>(`${path}/script`)).status).toBe('stopped');
  await owner.ask('PUT', `${path}/script`, { code: 'let x = ;' });
  await owner.post(`${path}/script/start`);
  // The syntax error is expected as an event after the start, with the file and the line beneath
  // its message.
  const { error } = await owner.hear<{ status: string; error: string }>('bothost:status', ({ status }) => status === 'error');
  expect(error).toMatch(/SyntaxError.*\n.*main\.js:1/);
});
