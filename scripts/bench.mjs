// Measures the bounds on speed in a real Chromium, against the built application and the local service, and prints a
// line for each. Read it on a quiet machine; no test depends on it.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { build, install } from './prepare.mjs';

install();
const { findChromium, needChromium } = await import('./chromium.mjs');
await needChromium();
if (!build()) process.exit(1);
const { chromium } = await import('playwright');
const { build: bundle } = await import('vite');
const { startService } = await import('../dist/service/main.js');
const { million } = await import('./bench/million.mjs');

const line = (what, bound, value) => console.log(`${what.padEnd(58)} ${bound.padEnd(16)} ${value}`);
const kb = (bytes) => `${(bytes / 1024).toFixed(1)} KB`;
const ratio = (value, base, digits = 1) => `${(value / base).toFixed(2)} times (${value.toFixed(digits)} to ${base.toFixed(digits)} ms)`;
const median = (list) => list.sort((a, b) => a - b)[list.length >> 1];

const PHONE = { width: 390, height: 844 };
const DESK = { width: 1280, height: 800 };

/** The application once more, with a door to the functions that one line measures by themselves. */
async function buildWithDoor() {
  const views = resolve('www/app/views/chat');
  await bundle({
    logLevel: 'warn',
    build: { outDir: '../dist/bench' },
    plugins: [
      {
        name: 'door',
        buildStart() {
          this.emitFile({ type: 'chunk', id: 'door', fileName: 'door.js', preserveSignature: 'strict' });
        },
        resolveId: (id) => (id === 'door' ? '\0door' : null),
        load: (id) => (id === '\0door' ? `export * from '${views}/list/draw.ts'; export * from '${views}/view.ts';` : null),
      },
    ],
  });
}

const data = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
let printed = '';
const serve = (web) =>
  startService({
    ...{ port: 0, data, web },
    log: (text) => {
      printed += `${text}\n`;
    },
  });
const passwordOf = (login) => printed.match(new RegExp(`Sign in as ${login} with the password (\\S+)`))[1];

const browser = await chromium.launch({ executablePath: findChromium() });

/** Signs Anya in, in a browser profile of her own. */
async function visit(service, viewport) {
  const phone = viewport === PHONE;
  // A mouse left somewhere in the page would take part in the scrolling.
  const press = (target) => (phone ? target.tap() : target.click());
  const context = await browser.newContext({ viewport, locale: 'ru-RU', hasTouch: phone, isMobile: phone });
  const page = await context.newPage();
  await page.goto(`${service.url}/web/`);
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(passwordOf('anya'));
  await press(page.getByRole('button', { name: 'Войти', exact: true }));
  await page.locator('.chat-item').first().waitFor();
  const devtools = await context.newCDPSession(page);
  await devtools.send('Performance.enable');

  const metric = async (name) => (await devtools.send('Performance.getMetrics')).metrics.find((entry) => entry.name === name).value;
  return {
    ...{ page, devtools, metric },
    close: () => context.close(),
    async open(title) {
      await press(page.locator('.chat-item', { hasText: title }).first());
      const conversation = page.getByRole('region', { name: title, exact: true });
      await conversation.locator('.msg, .sys').last().waitFor();
      return conversation;
    },
    /** What the browser holds after everything unused is gone. */
    async held() {
      for (let i = 0; i < 3; i++) await devtools.send('HeapProfiler.collectGarbage');
      return { elements: await metric('Nodes'), listeners: await metric('JSEventListeners'), heap: await metric('JSHeapUsedSize') };
    },
  };
}

/** Ilya, who writes and invites without a browser. */
async function writer(service) {
  const call = async (path, body, token) => {
    const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
    const answer = await fetch(service.url + path, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
    return answer.json();
  };
  const { token } = await call('/api/auth/login', { username: 'ilya', password: passwordOf('ilya') });
  const members = (await call('/api/chats', undefined, token)).flatMap(({ peer }) => (peer?.username === 'anya' ? [peer.id] : []));
  return {
    invite: async (title) => (await call('/api/chats', { type: 'group', title, is_public: false, members }, token)).id,
    say: (chat, text) => call(`/api/chats/${chat}/messages`, { type: 'text', text }, token),
  };
}

/** Runs so many pieces of work, some at a time. */
async function many(count, run) {
  let next = 0;
  const work = async () => {
    while (next < count) await run(next++);
  };
  await Promise.all(Array.from({ length: 16 }, work));
}

async function sizes(service) {
  const { page, close } = await visit(service, PHONE);
  await page.addInitScript(() => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector('.chat-item')) return;
      performance.mark('first tab');
      watch.disconnect();
    });
    watch.observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  await page.locator('.chat-item').first().waitFor();
  const files = await page.evaluate(() => {
    const [{ startTime }] = performance.getEntriesByName('first tab');
    const before = performance.getEntriesByType('resource').filter((entry) => entry.startTime < startTime);
    return before.map(({ name }) => new URL(name).pathname);
  });
  const size = (end) => files.reduce((sum, file) => sum + (file.endsWith(end) ? gzipSync(readFileSync(join('dist', file))).length : 0), 0);
  line('script before the first tab, gzip', 'at most 90 KB', kb(size('.js')));
  line('style sheets before the first paint, gzip', 'at most 25 KB', kb(size('.css')));
  await close();
}

async function drawing({ page, open }, { invite, say }) {
  const chat = await invite('Полсотни');
  for (let i = 1; i < 50; i++) await say(chat, `Сообщение ${i}: ${'слово за слово '.repeat(i % 9)}`);
  await open('Полсотни');
  const { draw, insert } = await page.evaluate(async (id) => {
    const { openPages, renderAll } = await import('/web/door.js');
    const view = openPages.get(id);
    const { list } = view;
    const markup = list.innerHTML;
    const timed = (run) => {
      list.replaceChildren();
      view.drawn.clear();
      void list.offsetHeight;
      const start = performance.now();
      run();
      void list.offsetHeight;
      return performance.now() - start;
    };
    const times = { draw: [], insert: [] };
    for (let i = 0; i < 60; i++) {
      times.insert.push(timed(() => list.insertAdjacentHTML('beforeend', markup)));
      times.draw.push(timed(() => renderAll(view)));
    }
    return times;
  }, chat);
  line('drawing 50 messages, to inserting their finished markup', 'at most 3 times', ratio(median(draw), median(insert)));
}

async function oneMessage({ page, open, metric }, { invite, say }) {
  const costOf = async (title, loaded) => {
    const chat = await invite(title);
    await many(loaded, (i) => say(chat, `Начало ${i}`));
    const conversation = await open(title);
    const speak = async (count, end) => {
      for (let i = 1; i < count; i++) await say(chat, `Строка ${i}`);
      await say(chat, end);
      await conversation.getByText(end).waitFor();
    };
    await speak(100, 'Разогрелись');
    const before = await metric('TaskDuration');
    await speak(300, 'Договорили');
    const cost = (((await metric('TaskDuration')) - before) * 1000) / 300;

    const watch = await page.evaluateHandle(() => {
      const drawn = { 'chat-item': new Set(), msg: new Set() };
      const note = (node) => {
        const row = (node.nodeType === Node.ELEMENT_NODE ? node : node.parentElement)?.closest('.chat-item, .msg');
        if (row) drawn[row.classList[0]].add(row.dataset.id);
      };
      const observer = new MutationObserver((records) => {
        for (const { target, addedNodes } of records) for (const node of [target, ...addedNodes]) note(node);
      });
      observer.observe(document, { childList: true, characterData: true, subtree: true });
      return { drawn: Object.values(drawn), observer };
    });
    const rows = [0, 0];
    for (let i = 0; i < 20; i++) {
      await speak(1, `Раз-${i}.`);
      const counts = await watch.evaluate(async ({ drawn }) => {
        await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
        return drawn.map((ids) => {
          const { size } = ids;
          ids.clear();
          return size;
        });
      });
      counts.forEach((count, list) => {
        rows[list] = Math.max(rows[list], count);
      });
    }
    await watch.evaluate(({ observer }) => observer.disconnect());
    return { cost, rows };
  };
  const few = await costOf('Малая', 50);
  await many(1000, (i) => invite(`Группа ${i}`));
  const lots = await costOf('Большая', 1000);
  line(
    'one message, 1,000 chats and messages: rows it draws',
    '1 in each list',
    `${lots.rows[0]} in the chats, ${lots.rows[1]} in the conversation`,
  );
  line('its cost, to that with 20 chats and 50 messages', 'about the same', ratio(lots.cost, few.cost));
}

async function longVisit({ open, held }, { invite, say }) {
  const chat = await invite('Поток');
  const conversation = await open('Поток');
  const flood = async (count, end) => {
    await many(count, (i) => say(chat, `Строка ${i}`));
    await say(chat, end);
    await conversation.getByText(end).waitFor();
    return held();
  };
  const before = await flood(500, 'Пятьсот');
  const after = await flood(10_000, 'Десять тысяч');
  const times = (what) => (after[what] / before[what]).toFixed(2);
  line(
    'a chat left open for 10,000 messages, to 500 of them',
    'at most 2 times',
    `elements ${times('elements')}, memory ${times('heap')} times`,
  );
}

async function openAndClose({ page, held }) {
  const round = async () => {
    await page.evaluate(async () => {
      const until = async (selector) => {
        while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
      };
      const groups = [...document.querySelectorAll('.chat-item')].filter((row) => row.textContent.includes('Группа'));
      for (const row of groups.slice(0, 50)) {
        row.click();
        await until('.chat-page:not([inert]) :is(.msg, .sys)');
        document.querySelector('.chat-page:not([inert]) [data-back]').click();
      }
    });
    await page.waitForFunction(() => !document.querySelector('.chat-page'));
    return held();
  };
  // The first rounds load what stays loaded.
  await round();
  const before = await round();
  const after = await round();
  const change = (what) => `${what} ${before[what]} → ${after[what]}`;
  line('opening and closing 50 conversations', 'no change', `${change('elements')}, ${change('listeners')}`);
}

async function slowPhone({ page, devtools, open }) {
  const longestIn = async (run) => {
    await browser.startTracing(page, { categories: ['toplevel'] });
    await run();
    const { traceEvents } = JSON.parse(await browser.stopTracing());
    const threads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
    const tasks = traceEvents.filter(
      ({ name, pid, tid }) => name.endsWith('RunTask') && threads.some((one) => one.pid === pid && one.tid === tid),
    );
    // The time on the processor, four times: whatever else the machine does meanwhile counts less.
    return (Math.max(...tasks.map(({ tdur = 0 }) => tdur)) * 4) / 1000;
  };
  /**
   * Every round does the same work, from where `prepare` leads. A shared machine holds every process up now and then, which
   * only ever adds time, so the best round is the nearest to the truth.
   */
  const longest = async (what, run, prepare = () => {}) => {
    const rounds = [];
    for (let i = 0; i < 9; i++) {
      await prepare();
      rounds.push(await longestIn(run));
    }
    const ms = (value) => value.toFixed(0);
    line(
      `${what}, processor slowed 4 times: longest task`,
      'at most 50 ms',
      `${ms(Math.min(...rounds))} ms (9 rounds, the middle one ${ms(median(rounds))}, the worst ${ms(Math.max(...rounds))})`,
    );
  };
  const touch = (type, y) => devtools.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x: 200, y }] });
  const swipe = async (times, from, to) => {
    for (let i = 0; i < times; i++) {
      await touch('touchStart', from);
      for (let step = 1; step <= 8; step++) await touch('touchMove', from + ((to - from) * step) / 8);
      await touch('touchEnd');
    }
  };
  // A list that is still on its way goes on from wherever it is put.
  const toTop = () =>
    page.waitForFunction(() => {
      document.querySelector('.chat-item').closest('.tab').scrollTo(0, 0);
      return document.querySelectorAll('.chat-item').length < 200;
    });
  await longest('scrolling 1,000 chats', () => swipe(40, 700, 200), toTop);
  const begin = async () => {
    await toTop();
    const conversation = await open('Большая');
    await conversation.getByText('Раз-19.').waitFor();
    return conversation;
  };
  const conversation = await begin();
  await conversation.getByRole('textbox').tap();
  await longest('typing', () => page.keyboard.type('Съешь ещё этих мягких французских булок, да выпей чаю. ', { delay: 20 }));
  await longest(
    'scrolling back through a conversation',
    () => swipe(10, 200, 700),
    async () => {
      // A tap would only stop a list that is still on its way.
      await page.evaluate(() => document.querySelector('.chat-page [data-back]').click());
      await page.waitForFunction(() => !document.querySelector('.chat-page'));
      await begin();
    },
  );
}

try {
  const plain = await serve('dist/web');
  await sizes(plain);
  await plain.close();

  await buildWithDoor();
  const service = await serve('dist/bench');
  const ilya = await writer(service);
  const desk = await visit(service, DESK);
  await drawing(desk, ilya);
  await oneMessage(desk, ilya);
  await longVisit(desk, ilya);
  await desk.close();
  const phone = await visit(service, PHONE);
  await openAndClose(phone);
  await slowPhone(phone);
  await phone.close();
  await service.close();
  await million(line);
} finally {
  await browser.close();
  rmSync(data, { recursive: true });
}
