// Measures the bounds on speed in a real Chromium and prints a line for each. Read it; no test depends on it.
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

/** The application once more, with a door to the functions that one line measures by themselves. */
const INSIDE = 'dist/bench';
const app = resolve('www/app');
await bundle({
  logLevel: 'warn',
  build: { outDir: `../${INSIDE}` },
  plugins: [
    {
      name: 'inside',
      buildStart() {
        this.emitFile({ type: 'chunk', id: 'inside', fileName: 'inside.js', preserveSignature: 'strict' });
      },
      resolveId: (id) => (id === 'inside' ? '\0inside' : null),
      load: (id) =>
        id === '\0inside' ? `export { renderAll } from '${app}/views/chat/draw.ts'; export { openPages } from '${app}/views/chat/view.ts';` : null,
    },
  ],
});

const line = (what, value, bound) => console.log(`${what.padEnd(62)} ${value.padStart(22)}   ${bound}`);
const kb = (bytes) => `${(bytes / 1024).toFixed(1)} KB`;
const median = (list) => list.sort((a, b) => a - b)[list.length >> 1];

const folder = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
const printed = [];
const serve = (web) => startService({ port: 0, data: folder, web, log: (text) => printed.push(text) });
const passwordOf = (login) => printed.join('\n').match(new RegExp(`Sign in as ${login} with the password (\\S+)`))[1];

const browser = await chromium.launch({ executablePath: findChromium() });

/** Signs Anya in, in a profile of her own. */
async function visit(service, viewport) {
  const context = await browser.newContext({ viewport, locale: 'ru-RU' });
  const page = await context.newPage();
  await page.goto(`${service.url}/web/`);
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(passwordOf('anya'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  await page.locator('.chat-item').first().waitFor();
  const devtools = await context.newCDPSession(page);
  await devtools.send('Performance.enable');
  return { page, devtools };
}

/** What the browser holds after everything unused is gone. */
async function held({ devtools }) {
  for (let i = 0; i < 3; i++) await devtools.send('HeapProfiler.collectGarbage');
  const { metrics } = await devtools.send('Performance.getMetrics');
  const value = (name) => metrics.find((entry) => entry.name === name).value;
  return { nodes: value('Nodes'), listeners: value('JSEventListeners'), heap: value('JSHeapUsedSize'), busy: value('TaskDuration') };
}

/** Ilya, who writes and invites without a browser. */
async function writer(service) {
  const call = async (method, path, body, token) => {
    const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
    const answer = await fetch(service.url + path, { method, headers, body: body && JSON.stringify(body) });
    if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
    return answer.json();
  };
  const { token } = await call('POST', '/api/auth/login', { username: 'ilya', password: passwordOf('ilya') });
  return (method, path, body) => call(method, path, body, token);
}

async function many(count, run) {
  let next = 0;
  const work = async () => {
    while (next < count) await run(next++);
  };
  await Promise.all(Array.from({ length: 16 }, work));
}

let service = await serve('dist/web');

// What loads before the first chats are seen, counted by what the browser asks for.
{
  const { page } = await visit(service, { width: 390, height: 844 });
  await page.addInitScript(() => {
    const seen = new MutationObserver(() => {
      if (!document.querySelector('.chat-item')) return;
      performance.mark('first-tab');
      seen.disconnect();
    });
    seen.observe(document, { childList: true, subtree: true });
  });
  await page.reload();
  await page.locator('.chat-item').first().waitFor();
  const files = await page.evaluate(() => {
    const [{ startTime }] = performance.getEntriesByName('first-tab');
    return performance.getEntriesByType('resource').flatMap((entry) => (entry.startTime < startTime ? [new URL(entry.name).pathname] : []));
  });
  const size = (end) =>
    files.filter((file) => file.endsWith(end)).reduce((sum, file) => sum + gzipSync(readFileSync(`dist${file}`)).length, 0);
  line('script before the first tab, gzip', kb(size('.js')), 'at most 90 KB');
  line('style sheets before the first paint, gzip', kb(size('.css')), 'at most 25 KB');
  await page.context().close();
}
await service.close();

service = await serve(INSIDE);
const ilya = await writer(service);
const anya = (await ilya('GET', '/api/chats')).find((chat) => chat.peer?.username === 'anya').peer.id;
const newGroup = async (title) => (await ilya('POST', '/api/chats', { type: 'group', title, members: [anya] })).id;
const say = (chat, text) => ilya('POST', `/api/chats/${chat}/messages`, { type: 'text', text });

const desk = await visit(service, { width: 1280, height: 800 });
const { page } = desk;
const open = async (title) => {
  await page.locator('.chat-item', { hasText: title }).first().click();
  const region = page.getByRole('region', { name: title, exact: true });
  await region.locator('.msg').last().waitFor();
  return region;
};

// Drawing a conversation.
{
  const chat = await newGroup('Полсотни');
  for (let i = 1; i < 50; i++) await say(chat, `Сообщение ${i}: ${'слово за слово '.repeat(i % 9)}`);
  await open('Полсотни');
  const times = await page.evaluate(async (id) => {
    const { openPages, renderAll } = await import('/web/inside.js');
    const view = openPages.get(id);
    const { list } = view;
    const markup = list.innerHTML;
    const timed = (run) => {
      list.replaceChildren();
      view.drawn.clear();
      void list.offsetHeight;
      const start = performance.now();
      run();
      return performance.now() - start;
    };
    const results = { rows: list.children.length, draw: [], insert: [], drawAndLayout: [], insertAndLayout: [] };
    const insert = () => list.insertAdjacentHTML('beforeend', markup);
    for (let i = 0; i < 60; i++) {
      results.draw.push(timed(() => renderAll(view)));
      results.insert.push(timed(insert));
      results.drawAndLayout.push(timed(() => { renderAll(view); void list.offsetHeight; }));
      results.insertAndLayout.push(timed(() => { insert(); void list.offsetHeight; }));
    }
    renderAll(view);
    return results;
  }, chat);
  for (const k in times) if (Array.isArray(times[k])) times[k] = median(times[k]);
  console.log(times);
}
await service.close();
await browser.close();
rmSync(folder, { recursive: true });
