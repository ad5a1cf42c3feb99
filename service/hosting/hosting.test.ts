/*
 * Exercises the hosting of bots from the outside: owners, strangers, visitors of a bot's site and
 * administrators send requests, and the tests check the answers, the journal and the messages that
 * follow. hostedBot gives a bot with its owner and helpers bound to its project, so a typical test
 * stores files, runs the script and then waits for a reply or a log line. A start goes on after
 * its request is answered, so its results are awaited through pushed frames or polling. Tests that
 * count places first stop bots that are already enabled, because the limits hold for the whole
 * service.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ActionLogEntry, HostingState } from '#common/records/admin';
import type { Bot } from '#common/records/bots';
import type { BotHostInfo } from '#common/records/studio';
import type { Chat, Message } from '#common/types';
import { writeZip } from '#common/zip/write';
import { roleFields } from '../duty/roles';
import { startService } from '../main';
import { ask, newcomer, service, useService } from '../testing';
import { hostedBot } from './testing';

useService();

/** Starting a process takes longer on a busy machine. */
const PATIENT = { timeout: 60_000 };

test('a project is files and folders, which only its owner reaches', async () => {
  const { owner, path, write, read, files, op, send } = await hostedBot();
  await write('/lib/a.js', ' x\r\n');
  // The text has to come back with its leading space and its CRLF, so saving may neither trim nor
  // convert line ends.
  expect((await read('lib/a.js')).body).toMatchObject({ text: ' x\r\n' });
  expect((await send('PUT', 'upload?path=img%2Flogo.png', new Uint8Array([137, 80, 0]))).status).toBe(200);
  expect((await read('img/logo.png')).body).toEqual({ binary: true, size: 3 });
  // Without raw=1 a binary file is only described as JSON with its size. With it the same address
  // gives the bytes themselves, under the content type that fits the name.
  const raw = await fetch(`${service.url}${path}/file?raw=1&path=img/logo.png`, { headers: { Authorization: `Bearer ${owner.token}` } });
  expect([raw.headers.get('Content-Type'), (await raw.bytes()).length]).toEqual(['image/png', 3]);

  // The same request goes out twice with one key, like a retry after a lost answer. Both must
  // succeed, yet the list below holds a single "lib copy".
  const twice = { op: 'copy', path: 'lib', to: 'lib copy', key: 'k1' };
  // The order matters: the logo leaves img before img is deleted, which is why logo.png is still
  // there at the end.
  for (const body of [
    twice,
    twice,
    { op: 'mkdir', path: 'data' },
    { op: 'rename', path: 'img/logo.png', to: 'logo.png' },
    { op: 'delete', path: 'img' },
  ])
    expect((await op(body)).status).toBe(200);
  // Folders end with a slash and stand before loose files, each followed by its contents. The
  // empty data folder is listed too, so folders exist without files in them.
  expect(await files()).toEqual(['data/', 'lib/', 'lib/a.js', 'lib copy/', 'lib copy/a.js', 'logo.png']);

  // A path is refused if it leaves the project, is empty, names a folder, goes through a file as
  // if it were a folder, or isn't a string. The last row shows the opposite case: a file that
  // doesn't exist yet is created, even with empty text.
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
  // Any refusal will do here, so the exact status is left open. A folder can't move into itself, a
  // missing source can't be copied, and the project's own root can't be deleted.
  for (const body of [
    { op: 'rename', path: 'lib', to: 'lib/in' },
    { op: 'copy', path: 'nothing', to: 'x' },
    { op: 'delete', path: '' },
    { op: 'delete', path: '..' },
  ])
    expect((await op(body)).status, JSON.stringify(body)).toBeGreaterThan(399);
  // A stranger gets 404 rather than 403, so the answer doesn't tell that the project exists.
  const stranger = await newcomer();
  for (const what of ['files', 'script', 'export', 'file?path=lib/a.js'])
    expect((await stranger.ask('GET', `${path}/${what}`)).status).toBe(404);
});

test('a save that began from an older text of a file is refused, unless both say the same', async () => {
  const { owner, path, write, read } = await hostedBot();
  await write('a.js', 'one');
  const { version } = (await read('a.js')).body;
  // The version is read once and sent with all three saves. The first still matches and stores
  // "two". The second is outdated but says what is already stored, so it passes. The third is
  // outdated and differs, so it gets 409 and "two" stays.
  const save = async (text: string) => (await owner.ask('PUT', `${path}/file`, { path: 'a.js', text, version })).status;
  expect([await save('two'), await save('two'), await save('three')]).toEqual([200, 200, 409]);
  expect((await read('a.js')).body.text).toBe('two');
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
  // Without replace an import adds to the project: old.txt remains beside the two new files. The
  // folder lib appears because an entry lies in it, though the answer counted only files.
  expect(await files()).toEqual(['lib/', 'lib/я.js', 'main.js', 'old.txt']);
  const packed = await fetch(`${service.url}${path}/export`, { headers: { Authorization: `Bearer ${owner.token}` } });
  const archive = new Uint8Array(await packed.arrayBuffer());
  // With replace=1 the earlier contents go first, so only.js is alone. Importing the exported
  // archive the same way then brings back all four entries, which proves the round trip, including
  // the Cyrillic name.
  await send('PUT', 'import?replace=1', await zip([['only.js', '']]));
  expect(await files()).toEqual(['only.js']);
  await send('PUT', 'import?replace=1', archive);
  expect(await files()).toEqual(['lib/', 'lib/я.js', 'main.js', 'old.txt']);
  // These are text that is no archive, an archive without entries, an entry that points out of the
  // project, and an entry that needs the file old.txt to be a folder. After the refusals the
  // project still has its four entries.
  for (const bad of ['no archive', await zip([]), await zip([['../out.js', '']]), await zip([['old.txt/x', '']])])
    expect((await send('PUT', 'import', bad)).status).toBe(400);
  expect(await files()).toHaveLength(4);
});

test('a bot answers people, breaks, starts again, and stops with what it has kept', async () => {
  const { owner, path, run, term, hears } = await hostedBot();
  await run(`
    bot.command('start', (ctx) => ctx.reply('Привет, ' + ctx.from.first_name + ' ' + bot.storage.incr('seen') + process.env.SIGN));
    bot.hears('сломайся', () => { setTimeout(() => [].indexOf.call({ length: 2 ** 53 - 1 }, 1), 1); });`);
  const reader = await (await newcomer()).listen();
  // The counter starts from nothing, so the first incr gives 1. SIGN isn't set yet, and joining it
  // to a string yields the word "undefined".
  expect((await hears(reader, '/start')).text).toBe(`Привет, ${reader.me.name} 1undefined`);
  // A running process keeps the environment it was started with, so the new value shows only after
  // the next run. That run also proves that the storage outlives the process: the counter goes on
  // to 2.
  expect((await term('env SIGN=!')).out).toContain('restart');
  await run();
  expect((await hears(reader, '/start')).text).toBe(`Привет, ${reader.me.name} 2!`);
  expect((await term('kv ls')).out).toBe('seen = 2');
  // A command during a start waits for it.
  for (const start of ['restart', 'restart']) await term(start);
  // The expression is evaluated inside the running bot and sees its storage: seen is 2, so the
  // output is 4.
  expect((await term('js bot.storage.get("seen") * 2')).out).toBe('4');
  expect((await hears(reader, '/start')).text).toBe(`Привет, ${reader.me.name} 3!`);
  const info = await owner.get<BotHostInfo>(`${path}/script`);
  // The bot has answered three messages by now, but updates is 1, because the count begins anew
  // with each start.
  expect(info).toMatchObject({ status: 'running', env_keys: ['SIGN'], stats: { updates: 1 }, entry: 'main.js' });
  // Owners see the names of variables but not their values. In JSON the value of SIGN would end in
  // an exclamation mark and a quote, and that pair must not occur.
  expect(JSON.stringify(info)).not.toContain('!"');

  await owner.post(`${path}/script/stop`);
  expect((await owner.get<BotHostInfo>(`${path}/script`)).status).toBe('stopped');
  await owner.ask('PUT', `${path}/script`, { code: 'let x = ;' });
  await owner.post(`${path}/script/start`);
  const { error } = await owner.hear<{ status: string; error: string }>('bothost:status', ({ status }) => status === 'error');
  // The error has several lines: the message, then the place in main.js, then a hint. A dot
  // doesn't match a line break, so the pattern also fixes this order.
  expect(error).toMatch(/SyntaxError.*\n.*main\.js:1\nПодсказка/);
});

test('the terminal knows the project and nothing else', async () => {
  const { term, bot } = await hostedBot();
  // The rows run in order on one project, and later ones need the files left by earlier ones. For
  // wc, "module.exports = 1" and "// b" with their line ends make 18 + 1 + 4 + 1 = 24 characters.
  // A ">" in quotes or inside "=>" is plain text, not a redirect. 140 Cyrillic letters take 280
  // bytes in UTF-8, too long for a name. "constructor" is tried because plain objects inherit a
  // property of that name, which a careless lookup would take for a command.
  const lines: [line: string, out: string | RegExp, cwd?: string][] = [
    ['mkdir lib', ''],
    ['echo "module.exports = 1" > lib/a.js', ''],
    ['echo // b >> lib/a.js', ''],
    ['cat lib/a.js', 'module.exports = 1\n// b\n'],
    ['tail -n 1 a.js', '// b', 'lib'],
    ['mv a.js ../"new name.js"', '', 'lib'],
    ['cp "new name.js" lib', ''],
    ['tree', 'lib/\n  new name.js\nnew name.js\n2 файла'],
    ['grep EXPORTS -i lib', 'lib/new name.js:1: module.exports = 1'],
    ['find new', 'lib/new name.js\nnew name.js'],
    ['wc "new name.js"', 'строк 2, слов 5, символов 24'],
    ['rm lib', /это папка/],
    ['rm -r lib "new name.js"', ''],
    ['ls', 'Здесь пусто', 'lib'],
    ['echo "a > b"', 'a > b'],
    ['echo <b>a</b> => b', '<b>a</b> => b'],
    [`echo ${'>'.repeat(19_000)}`, /^>/],
    ...['ls | wc', 'ls; pwd', 'ls lib ;pwd', 'ls&&pwd'].map((line): [string, RegExp] => [line, /одна команда за раз/]),
    ['ls > main.js', /пишет только echo/],
    [`touch ${'я'.repeat(140)}`, /русских букв помещается 127/],
    ['ls', 'Здесь пусто'],
    ['cat ../../secrets.key', /Такого пути/],
    ['constructor', /Нет команды/],
    ['template quiz', /main\.js/],
    ['entry', 'main.js'],
    ['api getMe', new RegExp(bot.username)],
    ['api sendMessage {"chat_id": 1, "text": "Купите"}', /не может написать первым/],
    ['js 1', /не запущен/],
  ];
  for (const [line, out, cwd] of lines) {
    const answer = await term(line, cwd);
    // A string has to match the whole output, while a pattern may match a part of it. The line
    // itself is the label of a failure.
    if (typeof out === 'string') expect(answer.out, line).toBe(out);
    else expect(answer.out, line).toMatch(out);
  }
  await term('mkdir deep/er');
  // The current folder travels with each line and comes back when it changes, so a caller has to
  // keep it between commands.
  expect(await term('cd ..', 'deep/er')).toEqual({ cwd: 'deep' });
});

test('the site of a bot is a stranger on every page', async () => {
  const { bot, owner, path, run } = await hostedBot();
  await owner.get(`${path}/script`);
  expect((await owner.get<Bot>(path)).site, 'there is no page yet').toBeFalsy();
  await owner.post(`${path}/template`, { name: 'site' });
  expect((await owner.get<Bot>(path)).site).toContain(`/b/${bot.username}/`);
  const get = (what: string) => fetch(`${service.url}/b/${bot.username}${what}`);
  await owner.ask('PUT', `${path}/file`, { path: 'public/more/index.html', text: 'Ещё' });
  // fetch follows redirects, so url is the final address. The slash has to be added, or relative
  // links in the page would resolve against the parent folder, and the query must survive.
  expect((await get('/more?a=1')).url).toMatch(/\/more\/\?a=1$/);
  const page = await get('');
  expect([page.url.endsWith('/'), page.headers.get('Content-Type')]).toEqual([true, 'text/html; charset=utf-8']);
  // Pages are served from the files even while the script is stopped, but an api path needs the
  // running process and gets 503 until then.
  expect((await get('/api/taps')).status).toBe(503);
  await run();
  const seen: Record<string, number> = {};
  // An encoded slash reaches the service as it is, while fetch itself resolves "%2e%2e" and asks
  // for /b/main.js. "%ff" isn't valid UTF-8, so it can't be decoded and gives 400 instead of 404.
  for (const what of ['/', '/app.js', '/api/taps', '/main.js', '/..%2fmain.js', '/%2e%2e/main.js', '/api/none', '/%ff']) {
    const answer = await get(what);
    const policy = answer.headers.get('Content-Security-Policy') ?? '';
    // The policy must be on error answers too. A sandbox without allow-same-origin gives the page
    // an opaque origin, so it can't use the application's cookies or storage, although both share
    // a host.
    expect([what, policy.startsWith('sandbox '), policy.includes('same-origin')]).toEqual([what, true, false]);
    seen[what] = answer.status;
  }
  expect(seen).toEqual({
    '/': 200,
    '/app.js': 200,
    '/api/taps': 200,
    '/main.js': 404,
    '/..%2fmain.js': 404,
    '/%2e%2e/main.js': 404,
    '/api/none': 404,
    '/%ff': 400,
  });
  // The application must not run scripts of a bot's site as its own.
  const ownScript = { 'Sec-Fetch-Site': 'same-origin', 'Sec-Fetch-Dest': 'script' };
  // A page in the sandbox has an opaque origin, so browsers mark its own script requests as
  // cross-site, and this refusal doesn't touch them.
  expect((await fetch(`${page.url}app.js`, { headers: ownScript })).status).toBe(403);
  await owner.post(`${path}/script/settings`, { site: false });
  expect((await get('/')).headers.get('Content-Type')).toContain('json');
  // With the site switched off, a client that asks for HTML gets a readable page, still in the
  // sandbox, while others get JSON.
  const off = await fetch(page.url, { headers: { Accept: 'text/html' } });
  expect([off.status, off.headers.get('Content-Security-Policy')?.split(' ')[0]]).toEqual([404, 'sandbox']);
  expect(await off.text()).toContain('<p>Здесь ничего нет</p>');
});

test('what breaks in an answer to a visitor stands in the journal, and the visitor sees none of it', async () => {
  const { bot, run, reads } = await hostedBot();
  await run(`
    bot.http.get('/key', () => { throw new Error('Ключ 12345 не подошёл'); });
    bot.http.get('/bill', async () => ({ link: await bot.invoiceLink({ title: 'Чай', amount: 30 }) }));
    bot.http.get('/large', () => 'x'.repeat(3 << 20));`);
  const get = async (what: string) => {
    const answer = await fetch(`${service.url}/b/${bot.username}/api/${what}`);
    return [answer.status, await answer.json()];
  };
  // One answer serves for all three failures, so a visitor can't tell a thrown error from a failed
  // call or an oversized result.
  const broken = [502, { error: 'Бот не справился с этим запросом' }];
  expect(await get('key')).toEqual(broken);
  expect(await reads(/12345/)).toMatch(/^GET api\/key: Ключ 12345 не подошёл\n.*main\.js:2/);
  expect(await get('bill')).toEqual(broken);
  expect(await reads(/уровня/)).toMatch(/^GET api\/bill: .*\n.*main\.js:3/);
  expect(await get('large')).toEqual(broken);
  await reads(/не больше 1 МБ/);
});

test('a script reaches neither this machine nor the network around it', async () => {
  const { run, reads } = await hostedBot();
  // Sixty-one requests go round six addresses. The first sixty use each ten times: five give 50
  // refusals as not on the internet, and the file address gives 10. The last one meets the limit
  // per minute, which shows that refused requests count towards it as well. The Map keeps the
  // order in which texts first appeared.
  await run(`
    const said = new Map();
    const addresses = ['${service.url}/api/me', 'http://localhost:${service.port}', 'http://[::1]/', 'http://10.0.0.1/', 'http://2130706433/', 'file:///etc/passwd'];
    for (let at = 0; at < 61; at++)
      await fetch(addresses[at % addresses.length]).then((answer) => answer.text(), (error) => error.message).then((text) => said.set(text, (said.get(text) ?? 0) + 1));
    console.log('said', JSON.stringify([...said]));`);
  // slice(5) drops "said " so that the rest parses as JSON.
  expect(JSON.parse((await reads(/^said/)).slice(5))).toEqual([
    ['Этот адрес недоступен: он не в интернете', 50],
    ['Адрес должен начинаться с https:// или http://', 10],
    ['Не больше 60 запросов в интернет за минуту', 1],
  ]);
});

test('greedy bots take nothing from others', async () => {
  // Each script strains something else: a loop that never yields, bursts of 500 ms with tiny gaps,
  // 4 million characters of log per tick, a flood of calls, and 900,000 characters of storage per
  // tick.
  const greedy = [
    'for (;;);',
    `const again = () => { const until = Date.now() + 500; while (Date.now() < until); setTimeout(again, 1); }; again();`,
    `setInterval(() => { for (let at = 0; at < 1000; at++) console.log('x'.repeat(4000)); }, 10);`,
    `setInterval(() => { for (let at = 0; at < 100; at++) bot.api('getMe').catch(() => {}); }, 10);`,
    `setInterval(() => { for (let at = 0; at < 100; at++) bot.storage.set('k' + at, 'x'.repeat(9000)); }, 10);`,
  ];
  for (const code of greedy) {
    const { owner, path } = await hostedBot();
    await owner.ask('PUT', `${path}/script`, { code });
    await owner.post(`${path}/script/start`);
    await owner.hear<{ status: string }>('bothost:status', ({ status }) => /running|error/.test(status));
  }
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  // Each message has to arrive before the next is sent, so a delay adds up fifty times. This test
  // doesn't take PATIENT and has to fit into the usual time.
  for (let at = 0; at < 50; at++) {
    await anna.say(id, `Слово ${at}`);
    await boris.hear<Message>('message', ({ text }) => text === `Слово ${at}`);
  }
});

test('the staff stops one bot or all of them, and their owners read who it was; what is to run comes back', PATIENT, async () => {
  const ilya = await newcomer();
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const decide = (what: object, path = '') => ilya.ask<HostingState>('POST', `/api/admin/bothost${path}`, what);
  // Bots that are already enabled would spoil the count of running bots and take the single place
  // allowed further down.
  for (const { bot_id, enabled } of (await ilya.get<HostingState>('/api/admin/bothost')).projects)
    if (enabled) await decide({}, `/${bot_id}/stop`);

  const [one, other] = [await hostedBot(), await hostedBot()];
  const stands = (status: string) => one.owner.hear<{ status: string }>('bothost:status', (frame) => frame.status === status);
  await one.run('');
  await decide({}, `/${one.bot.id}/stop`);
  await one.reads(/остановлен администратором/);
  const [last] = await ilya.get<ActionLogEntry[]>('/api/admin/logs');
  expect(last).toMatchObject({ action: 'bot_stop', target: { id: one.bot.id } });
  // The bot has to run again before hosting is switched off, because only projects marked as
  // wanted are woken when it is switched on. Afterwards it reaches "running" without a request
  // from its owner.
  await one.run();
  await decide({ enabled: false });
  await one.reads(/Хостинг ботов выключен/);
  await stands('stopped');
  expect((await one.owner.ask('POST', `${one.path}/script/start`)).status).toBe(403);
  expect((await decide({ enabled: true })).body).toMatchObject({ enabled: true });
  await stands('running');
  expect(await ilya.get('/api/admin/bothost')).toMatchObject({ running: 1 });

  // A bot that waits for its restart still counts as running.
  const limits = { mem_mb: 64, quota_mb: 50, fetch_min: 60, cpu_pct: 35 };
  expect((await decide({ ...limits, max: 1 })).status).toBe(200);
  // The script fails shortly after its start and then waits for an automatic restart. With max at
  // 1 it still holds the place: the largest owner has 1 bot, which isn't more than the newcomer's
  // 0 + 1, so nobody is displaced and the other start gets 403.
  await one.run(`await sleep(50); throw new Error('Сломался');`);
  await stands('error');
  await other.write('main.js', '');
  expect((await other.owner.ask('POST', `${other.path}/script/start`)).status).toBe(403);
  await stands('starting');
  await decide({ ...limits, max: 50 });
  await other.run();

  // The ban falls on the owner, not on the bot, and must stop the bot all the same. Even an
  // administrator can't restart it until the ban is lifted. Then it comes back by itself, which
  // takes time and is therefore polled.
  const ban = (banned: boolean) => ilya.post(`/api/admin/users/${other.owner.me.id}/ban`, { banned });
  const status = async () => {
    const { projects } = await ilya.get<HostingState>('/api/admin/bothost');
    return projects.find(({ bot_id }) => bot_id === other.bot.id)?.status;
  };
  await ban(true);
  expect(await status()).toBe('stopped');
  expect((await decide({}, `/${other.bot.id}/restart`)).status).toBe(403);
  await ban(false);
  await expect.poll(status, PATIENT).toBe('running');
});

test('nobody takes all places, and whoever starts again and again has to wait', PATIENT, async () => {
  const ilya = await newcomer();
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const limits = { mem_mb: 64, quota_mb: 50, fetch_min: 60, cpu_pct: 35 };
  const running = (await ilya.get<HostingState>('/api/admin/bothost')).projects.filter(({ enabled }) => enabled);
  for (const { bot_id } of running) await ilya.post(`/api/admin/bothost/${bot_id}/stop`);
  await ilya.post('/api/admin/bothost', { ...limits, max: 2 });
  // The low limit holds for the whole service, so it is raised again even if this test fails.
  onTestFinished(async () => void (await ilya.post('/api/admin/bothost', { ...limits, max: 50 })));

  const greedy = await hostedBot();
  await greedy.run('');
  const { id } = await greedy.owner.post<Bot>('/api/mybots', { name: 'Ещё', username: 'one_more_bot' });
  await greedy.owner.post(`/api/mybots/${id}/template`, { name: 'echo' });
  await greedy.owner.post(`/api/mybots/${id}/script/start`);
  // Both places belong to one owner. As 2 is more than 0 + 1, that owner loses a bot and this one
  // starts. Then two owners have one each, 1 isn't more than 0 + 1, and the third owner is
  // refused.
  const late = await hostedBot();
  await late.run('');
  await greedy.reads(/больше всех ботов/);
  const last = await hostedBot();
  await last.write('main.js', '');
  expect((await last.owner.ask('POST', `${last.path}/script/start`)).body.error).toContain('уже работает 2 бота');

  const starts: number[] = [];
  // An owner may make twenty starts at once and gains one more every three seconds. Thirty in
  // quick succession exceed that, but the exact turn depends on the speed of the machine, so only
  // the first and last are checked.
  for (let at = 0; at < 30; at++) starts.push((await late.owner.ask('POST', `${late.path}/script/start`)).status);
  expect([starts[0], starts.at(-1)]).toEqual([200, 429]);
});

test('a new owner finds the project without what was secret; a deleted bot leaves nothing', async () => {
  const { owner, bot, path, run, term } = await hostedBot();
  await term('env KEY=secret');
  await run('');
  const heir = await newcomer();
  await owner.post(`${path}/transfer`, { to_user_id: heir.me.id });
  // The files pass to the new owner, but the variables and the log don't, and the bot is stopped
  // so that it no longer runs with the old values.
  expect(await heir.get<BotHostInfo>(`${path}/script`)).toMatchObject({ status: 'stopped', env_keys: [], logs: [], entry: 'main.js' });
  expect((await owner.ask('GET', `${path}/files`)).status).toBe(404);
  await heir.ask('DELETE', path);
  expect(existsSync(join(service.folder, 'botprojects', String(bot.id)))).toBe(false);
});

test('bots end with the service, and whoever writes to them after the next start wakes them', async () => {
  const data = mkdtempSync(join(tmpdir(), 'vantiro-'));
  // Vitest calls these hooks in reverse order, so the second service, registered later, closes
  // before its folder is removed.
  onTestFinished(() => rmSync(data, { recursive: true }));
  const lines: string[] = [];
  const begin = async () => {
    const { url, close } = await startService({ port: 0, data, print: (line) => lines.push(line) });
    // The lines of both starts collect in one list and the first match wins, so the password
    // printed at the first start also serves for the second login.
    const password = lines.join('\n').match(/Sign in as anya with the password (\S+)/)?.[1];
    const { body } = await ask<{ token: string }>('POST', '/api/auth/login', { username: 'anya', password }, undefined, url);
    return {
      close,
      request: async <T>(method: string, path: string, given?: object) => (await ask<T>(method, path, given, body.token, url)).body,
    };
  };
  const first = await begin();
  const { id } = await first.request<Bot>('POST', '/api/mybots', { name: 'Соня', username: 'sleepy_bot' });
  await first.request('POST', `/api/mybots/${id}/template`, { name: 'echo' });
  await first.request('POST', `/api/mybots/${id}/script/start`, {});
  await expect.poll(async () => (await first.request<BotHostInfo>('GET', `/api/mybots/${id}/script`)).status, PATIENT).toBe('running');
  // The service closes while the bot runs, and nobody has asked the bot to stop, so it remains one
  // that should run.
  await first.close();

  const second = await begin();
  onTestFinished(second.close);
  const chat = await second.request<Chat>('POST', '/api/chats/private', { user_id: id });
  await second.request('POST', `/api/chats/${chat.id}/messages`, { type: 'text', text: 'Доброе утро' });
  // No start is requested from the second service. The text stands twice because the first is the
  // person's message and the second the bot's echo.
  await expect
    .poll(async () => (await second.request<Message[]>('GET', `/api/chats/${chat.id}/messages`)).map(({ text }) => text), PATIENT)
    .toEqual(['Доброе утро', 'Доброе утро']);
});

test('what breaks a bot is passed over until the script is mended; its log tells of it after the next start', PATIENT, async () => {
  const { owner, bot, path, run, reads, hears } = await hostedBot();
  const answer = `ctx.reply('Да, ' + ctx.text)`;
  // The bad message leads into one built-in call over 2 ** 53 - 1 positions. It doesn't return in
  // any useful time, and nothing in the script can interrupt it.
  await run(`bot.on('message', (ctx) => { if (ctx.text === 'зло') [].indexOf.call({ length: 2 ** 53 - 1 }, 1); return ${answer}; });`);
  const { id } = await owner.post<Chat>('/api/chats/private', { user_id: bot.id });
  for (const text of ['зло', 'добро']) await owner.say(id, text);
  expect(await reads(/прерывается/)).toMatch(/: \S+ зло$/);
  // The later message is answered first, so the bad one doesn't block the queue. It isn't lost
  // either: once the changed script starts, it is delivered again and answered.
  expect((await hears(owner)).text).toBe('Да, добро');
  await owner.ask('PUT', `${path}/script`, { code: `bot.on('message', (ctx) => ${answer});` });
  await owner.post(`${path}/script/start`);
  expect((await hears(owner)).text).toBe('Да, зло');
  const { logs } = await owner.get<BotHostInfo>(`${path}/script`);
  expect(logs.filter(({ level }) => level === 'error')).toHaveLength(2);
});

test('a bot answers those who wrote before it ran', PATIENT, async () => {
  const { owner, bot, path, run, hears } = await hostedBot();
  const { id } = await owner.post<Chat>('/api/chats/private', { user_id: bot.id });
  await owner.say(id, 'Есть кто?');
  await run(`bot.on('message', (ctx) => ctx.reply('Да! Вы спросили: ' + ctx.text));`);
  expect((await hears(owner)).text).toBe('Да! Вы спросили: Есть кто?');
  // The count may fall a moment after the reply arrives, so it is polled.
  await expect.poll(() => owner.get(path)).toMatchObject({ pending_updates: 0 });

  // An update also survives if the process ends before it has begun.
  await owner.post(`${path}/script/start`);
  await owner.say(id, 'А теперь?');
  // This start replaces the process that has just been started, possibly before it took the
  // message. The answer has to come whichever of the two handles it.
  await owner.post(`${path}/script/start`);
  expect((await hears(owner)).text).toBe('Да! Вы спросили: А теперь?');
});
