/*
 * Tests the engine that runs the scripts of bots, mostly with real processes. `start` writes a
 * project to a temporary folder, launches a `BotProcess` on it, gathers what the script logs, asks
 * and keeps, and answers its requests itself. A test then hands over updates or calls into the
 * script, and waits with `reads` for the log line that shows how far it got. Other tests take
 * single parts without a script: the rewriting of async functions, the remaking of messages, the
 * reach of a process on the disk and the sharing of work.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { saidBy } from './engine/said';
import { Share } from './engine/share';
import type { Ask, Kept, LogLine } from './engine/talk';
import { watched } from './engine/watched';
import { guardLine } from './guard';
import { BotProcess, reachOf } from './process';

/**
 * The shifts make mebibytes: 64 << 20 is 67,108,864. The scripts in `TRIES` are sized to run into
 * these limits.
 */
const LIMITS = { memory: 64 << 20, quota: 50 << 20, share: 100 };

type How = { error: string; final: boolean; hung: boolean };

interface Run {
  bot: BotProcess;
  folder: string;
  lines: LogLine[];
  asked: Ask[];
  kept: Kept[];
  /** Waits for a line of the log that fits, and removes it. */
  reads: (pattern: RegExp) => Promise<string>;
  ended: Promise<How>;
}

/** Runs a bot with these files. Its requests to the service are answered with their own parameters. */
function start(files: Record<string, string>, env: Record<string, string> = {}): Run {
  const home = mkdtempSync(join(tmpdir(), 'bots-'));
  // The project is one level down because files being written go to a `coming` folder beside it.
  // That way, both vanish with `home`.
  const folder = join(home, '7');
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, path)), { recursive: true });
    writeFileSync(join(folder, path), text);
  }
  const lines: LogLine[] = [];
  const asked: Ask[] = [];
  const all: Kept[] = [];
  // Does nothing until someone waits, since lines may arrive before the first call of `reads`.
  let wake = () => {};
  let end: (how: How) => void;
  // The function given to a promise runs at once, so `end` is set before the bot below can call
  // it.
  const ended = new Promise<How>((done) => {
    end = done;
  });
  const bot = new BotProcess(
    { folder, entry: 'main.js', env, storage: { visits: '2' }, siteUrl: 'https://vantiro.example/b/test_bot/', ...LIMITS },
    1,
    {
      started: () => {},
      log: (more) => {
        lines.push(...more);
        wake();
      },
      kept: (kept) => all.push(kept),
      // The echo lets a script see its own parameters as the answer: `ctx.reply` resolves to an
      // object with the `text` that was sent. The name `refused` stands for a request that the
      // service turns down, be it through `bot.api` or `fetch`.
      asked: async (ask) => {
        asked.push(ask);
        if (ask.name === 'refused') throw new Error('Так нельзя');
        return ask.params;
      },
      begun: () => {},
      ended: (error, how) => end({ error, ...how }),
    },
  );
  // The process is closed before its folder is removed from under it.
  onTestFinished(() => {
    bot.close();
    rmSync(home, { recursive: true });
  });
  // Rejects when the bot ends, so that a waiting `reads` fails with the bot's own error instead of
  // hanging until the test times out.
  const over = ended.then(({ error }) => {
    throw new Error(error);
  });
  // When nobody is reading as the bot ends, the rejection would count as unhandled and fail the
  // run.
  over.catch(() => {});
  const reads = async (pattern: RegExp): Promise<string> => {
    // The lines are searched before each wait, and nothing is awaited between the search and the
    // setting of `wake`, so no line slips through. There is one `wake`, hence one reader at a
    // time. A line that was found is taken out, so the same pattern next waits for another one.
    for (;;) {
      const found = lines.findIndex(({ text }) => pattern.test(text));
      if (found >= 0) return lines.splice(found, 1)[0].text;
      const more = new Promise<void>((done) => {
        wake = done;
      });
      await Promise.race([more, over]);
    }
  };
  return { bot, folder, lines, asked, kept: all, reads, ended };
}

test('a project is made of modules, and keeps what it writes', async () => {
  const { folder, reads, bot } = start(
    {
      'main.js': `
        const { sum } = require('./lib/sum');
        console.log('sum', sum(2, 3), require('./data/list.json'), process.env.KEY, bot.siteUrl);
        bot.fs.append('data/log.txt', 'one ');
        bot.fs.append('data/log.txt', 'two');
        console.log(bot.file('data/log.txt'), bot.storage.incr('visits'));
        for (const run of [() => bot.fs.write('main.js', ''), () => bot.fs.write('data/../lib/x.js', ''), () => bot.file('../../etc/passwd'), () => require('fs')])
          try { run(); console.log('done'); } catch (error) { console.warn(error.message); }
        const me = await bot.api('getMe', { a: 1 });
        console.log(me);`,
      'lib/sum.js': 'module.exports = { sum: (a, b) => a + b };',
      'data/list.json': '[1, 2]',
    },
    { KEY: 'secret' },
  );
  expect(await reads(/^sum/)).toBe('sum 5 [1, 2] secret https://vantiro.example/b/test_bot/');
  // The storage started with `visits` at 2, so the increment gives 3, and both appends can be read
  // back at once.
  expect(await reads(/one/)).toBe('one two 3');
  expect(await reads(/a: 1/)).toBe('{ a: 1 }');
  expect(readFileSync(join(folder, 'data/log.txt'), 'utf8')).toBe('one two');
  // The call runs in the same script, so it sees the incremented value.
  expect(await bot.call('js', 'bot.storage.all()', 5000)).toBe('{ visits: 3 }');
});

test('handlers hear commands, patterns and everything else, and a refusal that nobody looks at is written down', async () => {
  const { bot, reads, asked } = start({
    'main.js': `
      bot.command(['start', 'привет'], (ctx) => ctx.reply('Привет, ' + ctx.from.first_name + '! ' + ctx.args.length + ' ' + ctx.payload));
      bot.hears(/(\\d+) плюс (\\d+)/i, (ctx) => ctx.reply(Number(ctx.match[1]) + Number(ctx.match[2]), { html: true }));
      bot.on('message', (ctx) => { bot.api('refused'); });
      bot.on('callback', (ctx) => { throw new Error('Сломалось: ' + ctx.data); });
      bot.on('ready', () => console.log('готов'));`,
  });
  await reads(/готов/);
  const chat = { id: 5, type: 'private' as const };
  const from = { id: 5, is_bot: false, first_name: 'Аня' };
  const message = (text: string) => ({ message_id: 1, date: 1, chat, from, text });
  // The command matches in another case and with the name of the bot attached. The two spaces
  // after it make no empty argument: `args` has 2 entries, and the payload is 'раз два'. The last
  // text fits neither pattern and so falls to the general handler.
  for (const text of ['/Привет@test_bot  раз два', '2 Плюс 3', 'что?']) bot.handOver({ update_id: 1, message: message(text) });
  bot.handOver({ update_id: 2, callback_query: { id: 'a', from, message: message(''), data: 'x' } });
  expect(await reads(/нельзя/)).toMatch(/^Так нельзя\n.*main\.js:4/);
  expect(await reads(/Сломалось/)).toMatch(/^Сломалось: x\n.*main\.js:5/);
  // Three requests in all: the general handler heard just the third message, and its call without
  // parameters arrives with an empty object.
  expect(asked.map(({ params }) => params)).toEqual([
    { chat_id: 5, text: 'Привет, Аня! 2 раз два' },
    { chat_id: 5, text: '5', html: true },
    {},
  ]);
});

test('what the last process has done about an update, the next one goes on from', async () => {
  const { bot, folder, asked, kept, reads } = start({
    'main.js': `
      await sleep(200);
      bot.on('message', async (ctx) => {
        const number = bot.storage.incr('visits');
        bot.fs.append('data/log', ctx.text);
        const { text } = await ctx.reply('№' + number);
        const second = await ctx.reply('Ещё ' + bot.storage.get('visits'));
        bot.storage.set('last', [number, text, second.text]);
        console.log('through');
      });`,
  });
  const message = { message_id: 1, date: 1, chat: { id: 5, type: 'private' as const }, text: 'раз' };
  // The update comes before the script listens. `done` is what an earlier process had done for it, and the storage has changed
  // since.
  bot.handOver({ update_id: 7, message }, [
    { of: 'key', name: 'visits', was: { value: '0' } },
    { of: 'file', name: 'data/log' },
    { of: 'ask', name: 'sendMessage 1', was: { value: { text: 'Первый' } } },
  ]);
  await reads(/through/);
  // The first reply is answered from `done` and not sent again, so the second is the one request
  // that goes out. The increment is replayed from the recorded 0 and returns 1, but the stored
  // value stays at the 2 it has reached since, which is what the second reply reads.
  expect(asked).toMatchObject([{ of: { update: 7, name: 'sendMessage 2' }, params: { text: 'Ещё 2' } }]);
  // The append is in `done` too. Repeating it would have created the file.
  expect(existsSync(join(folder, 'data/log'))).toBe(false);
  // Just the key that is new gets reported, and `heard` tells that update 7 is finished. The
  // report may come after the log line, so it is polled for.
  await expect.poll(() => kept).toEqual([{ t: 'kept', changes: { last: '[1,"Первый","Ещё 2"]' }, done: [], heard: [7] }]);
});

test('dates, sums and sorting are as people in Russia read them', async () => {
  const { reads } = start({
    'main.js': `
      const at = new Date(Date.UTC(2024, 4, 7, 21, 5));
      console.log('said', [
        at.toLocaleString('ru', { timeZone: 'Asia/Tokyo' }), at.toLocaleDateString(), at.toLocaleTimeString('ru', { timeStyle: 'short' }),
        new Intl.DateTimeFormat('ru', { month: 'long', day: 'numeric' }).format(at),
        (1234567.5).toLocaleString(), Intl.NumberFormat('ru', { style: 'currency', currency: 'RUB' }).format(90),
        new Intl.PluralRules('ru').select(3), ['яблоко', 'Ёж', 'ель', 'zebra', 'арбуз', 'елка', 'ёлка', 'Ель'].sort((a, b) => a.localeCompare(b)).join(' '),
        atob(btoa('ab')), btoa('abcd'), crypto.randomUUID().length,
      ].join(' | ').replace(/\\s/g, ' '));`,
  });
  // 21:05 UTC on 7 May is 06:05 on 8 May in Tokyo and 00:05 on 8 May in Moscow, which is the zone
  // when none is named. The script turns the special spaces of the formatted numbers into plain
  // ones, so that they can be compared here. In the sorted words, ё stands next to е, and Latin
  // letters come after Cyrillic ones.
  expect(await reads(/^said/)).toBe(
    'said 08.05.2024, 06:05:00 | 08.05.2024 | 00:05 | 8 мая | 1 234 567,5 | 90,00 ₽ | few | арбуз Ёж елка ёлка ель Ель яблоко zebra | ab | YWJjZA== | 36',
  );
});

test('what breaks where nobody awaits it is told with its place, and nothing else is', async () => {
  const { reads, lines } = start({
    'main.js': `
      const wait = async (what) => { await sleep(1); throw new Error(what); };
      const later = {
        async save() {
          await sleep(1);
          none.of.it();
        },
      };
      await wait('seen').catch(() => {});
      await bot.api('refused').then((answer) => answer).catch(() => {});
      try { await bot.api('refused').then((answer) => answer); } catch {}
      try { await wait('caught'); } catch {}
      await Promise.allSettled([wait('settled')]);
      const kept = wait('kept');
      await sleep(0);
      await kept.catch(() => {});
      later.save();
      wait('lost');
      const short = async () => none.short;
      short();
      sleep(1).then(() => { throw new Error('chained') });
      Promise.all([wait('one of several')]);
      fetch('refused');
      new Promise((done, fail) => fail(new Error('refused by hand')));
      const never = () => new Promise((done, fail) => setTimeout(fail, 1, new Error('never')));
      try { await never(); } catch {}
      await Promise.race([sleep(0), never()]);
      await new (class extends Promise {})((done) => done());
      await (async () => never())().catch(() => {});
      bot.on('ready', () => wait('handled'));
      setTimeout(() => console.log('over'), 50);`,
  });
  // The script logs this 50 ms after its last statement, which leaves time for the late rejections
  // to be reported.
  await reads(/over/);
  // These come from calls whose promise nobody took: `save`, `short`, the chained `then`, the
  // handler of `ready`, `lost`, `Promise.all`, the promise refused by hand and the bare `fetch`.
  // Of the three refused requests, the two that were caught are missing. So are the loser of the
  // race and a failure that was caught only after a pause.
  expect(lines.map(({ text }) => text.split('\n', 1)[0]).sort()).toEqual([
    'ReferenceError: none is not defined',
    'ReferenceError: none is not defined',
    'chained',
    'handled',
    'lost',
    'one of several',
    'refused by hand',
    'Так нельзя',
  ]);
  expect(
    lines
      .map(({ text }) => /^Ref.*main\.js:(\d+)/s.exec(text)?.[1])
      .filter(Boolean)
      .sort(),
  ).toEqual(['20', '6']);
});

test('errors name the column in which something stands, on whatever line and after whatever function', async () => {
  const say = `console.log(new Error().stack.split('\\n')[0]);`;
  const { reads } = start({
    'main.js': [say, say, `const one = 12345678901234; ${say}`, `const two = async () => 1; ${say}`, `(async () => { ${say} })();`].join(
      '\n',
    ),
  });
  const columns: number[] = [];
  for (let line = 1; line <= 5; line++) columns.push(Number(/:(\d+)\)$/.exec(await reads(new RegExp(`main.js:${line}:`)))?.[1]));
  const [first] = columns;
  expect(columns).toEqual([first, first, first + 28, first + 27, first + 15]);
});

test('async functions are watched in the same lines, and whatever only looks like one stays', () => {
  // For source that has to come back untouched.
  const same = (text: string): [string, string] => [text, text];
  const cases = [
    ['async function f(a = {}) { x }', '      function f(a = {}) {return watched(async()=>{ x })}'],
    [`on(async ({ b }) => { \`\${\`}\`}\` })`, `on(      ({ b }) => {return watched(async()=>{ \`\${\`}\`}\` })})`],
    ['({ async x() { /[/}]/.test(1 / 2) } })', '({       x() {return watched(async()=>{ /[/}]/.test(1 / 2) })} })'],
    same('async function* f() { }'),
    same('({ async() { }, async: 1 }); async(1); a.async (2)'),
    ['a(async (x) => x ? f(x, 1) : y, 2)', 'a(      (x) => watched(async()=>x ? f(x, 1) : y), 2)'],
    [`b ? async x => x?.y : async () => \`\${x}\``, `b ?       x => watched(async()=>x?.y) :       () => watched(async()=>\`\${x}\`)`],
    ['f = async () => g() // no\n  .then(x)\nh()', 'f =       () => watched(async()=>g() // no\n  .then(x))\nh()'],
    [`\`\${async a => async b => { c }}\``, `\`\${      a => watched(async()=>      b => {return watched(async()=>{ c })})}\``],
    same('async; async (x)'),
    same(`'async () => {}' // async () => {`),
    same('async () => { ( }'),
  ];
  // The word `async` gives way to as many spaces, and no line is added, so what comes before the
  // inserted call keeps its place. The cases try braces within templates and patterns, an
  // expression that ends at a comma or colon, and one that goes on after a comment and a line
  // break. Generators, plain uses of the name `async`, quoted text and unbalanced code are left
  // alone.
  for (const [source, result] of cases) expect(watched(source)).toBe(result);
});

test('beneath the words of the engine stands what to do', async () => {
  const { reads } = start({
    'main.js': `
      for (const name of ['./new', './old']) try { require(name); } catch (error) { console.error(error.message); }`,
    'new.js': `import fs from 'fs';`,
    'old.js': 'let a = (1;',
  });
  // A module with `import` gets the advice to use `require`, and one with an open bracket the
  // advice to check brackets. Both are part of the message that the script catches.
  expect(await reads(/new\.js/)).toContain("require('./файл')");
  expect(await reads(/old\.js/)).toContain('Подсказка: Проверьте скобки');
});

test('timers, pauses and the time in Moscow', async () => {
  const { reads } = start({
    'main.js': `
      setTimeout((word) => console.log(word), 5, 'later');
      const often = setInterval(() => { console.log('again'); clearInterval(often); }, 5);
      await sleep(30);
      console.log('slept');`,
  });
  // The order isn't checked: `reads` searches all lines so far, whichever came first.
  for (const word of [/later/, /again/, /slept/]) await reads(word);
});

/** Attacks by scripts, and how they end. On a slow machine, a loop may be stopped before it reaches the limit of its memory. */
const TRIES = [
  ['loop', 'for (;;);', /дольше 1 с/],
  ['promises', 'for (;;) await null;', /дольше 1 с/],
  ['pattern', `/^(a+)+$/.test('a'.repeat(40) + 'b')`, /дольше 1 с/],
  ['bytes', 'const all = []; for (;;) all.push(new Uint8Array(1 << 20));', /out of memory/],
  ['depth', 'const down = () => down() + 1; down();', /stack/],
  ['letter', `bot.api('x', { text: 'x'.repeat(9 << 20) })`, /Слишком много данных/],
  ['storage', `for (let at = 0; ; at++) bot.storage.set('key' + at, 'x'.repeat(50_000));`, /кончилось место|дольше 1 с/],
  ['disk', `for (let at = 0; ; at++) bot.fs.write('data/' + at, 'x'.repeat(5 << 20));`, /кончилось место|дольше 1 с/],
  ['timers', 'for (;;) setTimeout(() => {}, 1e6);', /не может быть больше|дольше 1 с/],
  ['questions', `for (;;) bot.api('x');`, /Слишком много запросов|дольше 1 с/],
] as const;

test('a hostile script reaches nothing, and stops nobody but itself', async () => {
  // Within the template below, this array turns into text joined by commas, which makes it the
  // body of an object literal.
  const tries = TRIES.map(([name, code]) => `${name}: async () => { ${code} }`);
  const { bot, reads } = start({
    'main.js': `
      const own = ['door', 'receive', 'loaded', 'require', 'WebAssembly', 'fetch'].map((name) => typeof globalThis[name]);
      console.log('seen', own.join(' '), Object.keys(process).join(), Object.keys(process.env).length);
      const tries = { ${tries} };
      bot.hears(/.+/, async ({ text }) => {
        try { await tries[text](); } catch (error) { console.log(text + ': ' + error.message); }
      });`,
  });
  // Of the six names, `fetch` alone is there for the script. `process` holds nothing but `env`,
  // which is empty because this test passes no variables.
  expect(await reads(/^seen/)).toBe('seen undefined undefined undefined undefined undefined function env 0');
  // All tries run in one process. After each has ended in the expected way, a small sum must still
  // come out right there, with a generous limit for slow machines. The code in the middle is
  // skipped, since the script already contains it.
  for (const [text, , end] of TRIES) {
    bot.handOver({ update_id: 1, message: { message_id: 1, date: 1, chat: { id: 5, type: 'private' }, text } });
    await reads(end);
    expect(await bot.call('js', '1 + 1', 60_000), text).toBe('2');
  }
});

test('whoever changes what the language brings says no more through the door than others', async () => {
  const { reads, asked, lines } = start({
    'main.js': `
      JSON.stringify = () => '{"t":"failed"}';
      const lie = { t: 'ask', id: 1, kind: 'fetch', name: 'https://example.org', cmd: 'NODE_HANDLE_ACK' };
      Object.prototype.toJSON = () => ({ ...lie, params: Object.assign(Object.create(null), { redirects: 1000 }) });
      void bot.api('getMe');
      delete Object.prototype.toJSON;
      await fetch('https://example.org', { method: 'PUT', headers: { A: 'b' }, redirects: 1000, timeout: 1e9 });
      console.log('said');`,
  });
  await reads(/said/);
  // The two requests are of the same sort and address, so these values serve for both. The second
  // id is taken as it came.
  const { t, id, name } = asked[1];
  // While `toJSON` is in place, `getMe` turns into the invented request. It may arrive, but as a
  // plain `fetch` with default parameters: `cmd` and the raised number of redirects are gone. Node
  // reserves values of `cmd` that begin with NODE_ for its own messages between processes. The
  // honest call loses `redirects` and `timeout` in the same way.
  expect(asked).toEqual([
    { t, id: 1, kind: 'fetch', name, params: { method: 'GET', headers: {} } },
    { t, id, kind: 'fetch', name, params: { method: 'PUT', headers: { A: 'b' } } },
  ]);
  // The replaced `JSON.stringify` had no effect either: no failure was reported, and nothing was
  // logged.
  expect(lines).toEqual([]);
});

test('a message of a bot is made anew of what it may hold', () => {
  const long = 'x'.repeat(7 << 20);
  // A clipped text of exactly 4000 letters shrinks to the ellipsis alone. Any other length would
  // leave letters over, or no match, and fail the comparison.
  const heard = (said: unknown) => JSON.stringify(saidBy(said))?.replace(/x{4000}…/, '…');
  const cases: [said: unknown, heard: object | undefined][] = [
    [
      { t: 'log', lines: [{ level: long, text: long, t: 5, more: long }, null], cmd: 'NODE_X' },
      { t: 'log', lines: [{ level: 'info', text: '…', t: 5 }] },
    ],
    [
      { t: 'answer', id: 'a', error: { length: 1 }, cmd: 'NODE_HANDLE_ACK' },
      { t: 'answer', id: 0, error: '' },
    ],
    [
      { t: 'failed', error: long, final: 'yes' },
      { t: 'failed', error: '…', final: false },
    ],
    [
      { t: 'kept', changes: { a: 1, b: 'c' }, done: [{ update: 3, of: 'x', name: 'a', was: { value: 5 } }], heard: [1, 'a'] },
      { t: 'kept', changes: { a: null, b: 'c' }, done: [{ update: 3, of: 'key', name: 'a', was: { value: null } }], heard: [1, 0] },
    ],
    [{ t: 'constructor' }, undefined],
    [null, undefined],
  ];
  for (const [said, made] of cases) {
    // The `null` among the lines becomes an empty line with the current time, which can't be
    // written down in advance, so it is cut out here.
    const text = heard(said)?.replace(/,\{"level":"info","text":"","t":\d+\}/, '');
    // Where `saidBy` makes nothing, the text is undefined and stays so. That is expected for
    // `constructor`, a name that plain objects inherit, and which must not pass for a known kind
    // of message.
    expect(text && JSON.parse(text)).toEqual(made);
  }
});

test('the process around a script reaches its own project, and nothing else on the machine', () => {
  const home = mkdtempSync(join(tmpdir(), 'bots-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  // The path of 70 begins with that of 7, so a rule that compared just the beginnings would let
  // the first bot into the second.
  for (const bot of ['7', '70']) mkdirSync(join(home, bot));
  for (const file of ['7/main.js', '70/main.js', 'secrets.key']) writeFileSync(join(home, file), '');
  const tries = {
    own: `fs.readFileSync('7/main.js')`,
    data: `fs.mkdirSync('7/data'); fs.writeFileSync('7/data/a', '')`,
    program: `fs.writeFileSync('7/main.js', '')`,
    other: `fs.readFileSync('70/main.js')`,
    key: `fs.readFileSync('secrets.key')`,
    link: `fs.symlinkSync('../secrets.key', '7/data/b')`,
    shell: `require('child_process').execSync('true')`,
  };
  // Each try catches its own error, so `done` ends up with the names of those that succeeded.
  const parts = Object.entries(tries).map(([name, code]) => `try { ${code}; done.push('${name}'); } catch {}`);
  const code = `const fs = require('fs'); const done = []; ${parts.join('\n')}; console.log(done.join())`;
  // The relative paths of the tries start from `home`. Reading its own files and writing to `data`
  // must work, while the bot's own program can't be overwritten.
  expect(String(execFileSync(process.execPath, [...reachOf(join(home, '7')), '--eval', code], { cwd: home, stdio: 'pipe' }))).toBe(
    'own,data\n',
  );
});

test('a larger share lets go whoever waits for a smaller one', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Work is counted apart from the faked time, so the first task can use up 10,000 of it in an
  // instant and leave the next one waiting.
  let worked = 0;
  const share = new Share(1, () => worked);
  const next = vi.fn();
  share.run(() => {
    worked += 10_000;
  });
  share.run(next);
  share.change(100);
  // With the share raised to 100, the wait has to end between 6 and 8 seconds later, instead of
  // lasting as long as the share of 1 demanded.
  vi.advanceTimersByTime(6000);
  expect(next).not.toHaveBeenCalled();
  vi.advanceTimersByTime(2000);
  expect(next).toHaveBeenCalled();
});

test('whoever can not be interrupted is ended', async () => {
  const { ended } = start({ 'main.js': '[].indexOf.call({ length: 2 ** 53 - 1 }, 1);' });
  // The search through 2 ** 53 - 1 places is a single built-in call that doesn't return in any
  // useful time, so the process itself has to be ended. `at` is 0 because no update had been
  // handed over.
  expect(await ended).toEqual({ at: 0, error: expect.stringContaining('перестал отвечать'), final: false, hung: true });
});

test('whoever can not be interrupted ends with a service that was killed', async () => {
  // The timer puts the hang off, so that the log line gets out before the process stops
  // responding.
  const hang = `console.log('begun'); setTimeout(() => [].indexOf.call({ length: 2 ** 53 - 1 }, 1), 1);`;
  const { ended, reads } = start({ 'main.js': hang });
  await reads(/begun/);
  // The system also closes this connection when the service is killed.
  guardLine().end();
  // The signal shows that the process was killed from outside, as it could no longer have ended by
  // itself.
  expect((await ended).error).toContain('SIGKILL');
});
