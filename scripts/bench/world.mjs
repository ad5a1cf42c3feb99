import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { findChromium } from '../chromium.mjs';

export const PHONE = { width: 390, height: 844 };
export const DESK = { width: 1280, height: 800 };

const { startService } = await import('../../dist/service/main.js');
const devices = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];
const browser = await chromium.launch({ executablePath: findChromium(), args: devices });

/** Gives a measure a new service with the first data, and a browser. */
export async function world(measure) {
  const data = mkdtempSync(join(tmpdir(), 'vantiro-bench-'));
  let printed = '';
  const log = (text) => {
    printed += `${text}\n`;
  };
  const passwordOf = (login) => printed.match(new RegExp(`Sign in as ${login} with the password (\\S+)`))[1];
  let service;
  /** Starts or restarts the service, with another build of the client if given. */
  const serve = async (web = 'dist/web') => {
    await service?.close();
    service = await startService({ port: 0, data, web, print: log });
    return service;
  };
  await serve();
  try {
    await measure({
      browser,
      data,
      serve,
      url: () => service.url,
      visit: (viewport, options) => visit(service, passwordOf('anya'), viewport, options),
      ilya: () => writer(service, passwordOf('ilya')),
      signUp: (username) =>
        signUp(
          service,
          username,
          (email) =>
            printed
              .split('\n')
              .findLast((row) => row.includes(email))
              .match(/\d{6}$/)[0],
        ),
      busyGroup: (title, count) => busyGroup(service, title, count),
    });
  } finally {
    await service.close();
    rmSync(data, { recursive: true });
  }
}

export const finish = () => browser.close();

/** Signs Anya in, in a new browser profile. */
async function visit(service, password, viewport, { address = service.url, ...options } = {}) {
  const phone = viewport === PHONE;
  // A mouse over the page would take part in the scrolling.
  const press = (target) => (phone ? target.tap() : target.click());
  const context = await browser.newContext({
    viewport,
    locale: 'ru-RU',
    hasTouch: phone,
    isMobile: phone,
    // A phone paints four times as many pixels.
    ...{ deviceScaleFactor: phone ? 2 : 1, ...options },
  });
  const page = await context.newPage();
  await page.goto(`${address}/web/`);
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(password);
  await press(page.getByRole('button', { name: 'Войти', exact: true }));
  const showChats = async () => {
    await press(page.getByRole('button', { name: /^Чаты/ }));
    await page.locator('.chat-item').first().waitFor();
  };
  await showChats();
  const devtools = await context.newCDPSession(page);
  await devtools.send('Performance.enable');

  const touch = (type, y) => devtools.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x: 200, y }] });
  const metric = async (name) => (await devtools.send('Performance.getMetrics')).metrics.find((entry) => entry.name === name).value;
  return {
    page,
    context,
    devtools,
    metric,
    /** Goes from the feed, where the application starts, to the chats. */
    showChats,
    close: () => context.close(),
    /** Swipes over the page. */
    async swipe(times, from, to) {
      for (let i = 0; i < times; i++) {
        await touch('touchStart', from);
        for (let step = 1; step <= 8; step++) await touch('touchMove', from + ((to - from) * step) / 8);
        await touch('touchEnd');
      }
    },
    async open(title) {
      await press(page.locator('.chat-item', { hasText: title }).first());
      const conversation = page.getByRole('region', { name: title, exact: true });
      await conversation.locator('.msg, .sys').last().waitFor();
      return conversation;
    },
    /** What the page holds after garbage collection. */
    async held() {
      for (let i = 0; i < 3; i++) await devtools.send('HeapProfiler.collectGarbage');
      return { elements: await metric('Nodes'), listeners: await metric('JSEventListeners'), heap: await metric('JSHeapUsedSize') };
    },
  };
}

/** Sends a request. Throws when it is refused. */
const caller = (service) => async (path, body, token) => {
  const headers = { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
  const answer = await fetch(service.url + path, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
  if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
  return answer.json();
};

/** Signs somebody up and returns the token. `codeFor` finds the mailed code. */
async function signUp(service, username, codeFor) {
  const call = caller(service);
  const email = `${username}@example.org`;
  const { ticket } = await call('/api/auth/register', { username, email, password: 'Летний дождь 7' });
  return (await call('/api/auth/register/confirm', { ticket, code: codeFor(email) })).token;
}

/** Ilya, who writes without a browser. */
async function writer(service, password) {
  const call = caller(service);
  const { token } = await call('/api/auth/login', { username: 'ilya', password });
  const members = (await call('/api/chats', undefined, token)).flatMap(({ peer }) => (peer?.username === 'anya' ? [peer.id] : []));
  const invite = async (title) => (await call('/api/chats', { type: 'group', title, is_public: false, members }, token)).id;
  const send = (chat, message) => call(`/api/chats/${chat}/messages`, message, token);
  const say = (chat, text) => send(chat, { type: 'text', text });
  return {
    invite,
    send,
    say,
    packs: () => call('/api/stickers', undefined, token),
    /** Makes a group with so many messages. */
    async group(title, count) {
      const chat = await invite(title);
      await many(count, (i) => say(chat, `Сообщение ${i}: ${'слово за слово '.repeat(i % 9)}`));
      return chat;
    },
    /** Makes groups directly in the database, since the service limits how many one person can make. */
    async groups(count) {
      const { db } = service;
      const users = db.values`SELECT id FROM users WHERE username IN ('anya', 'ilya')`;
      const created_at = Date.now();
      db.transaction(() => {
        for (let at = 0; at < count; at++) {
          const { id: chat_id } = db.add('chats', { type: 'group', title: `Группа ${at}` });
          for (const user_id of users) db.add('members', { chat_id, user_id, role: 'member', read: 0 });
          db.add('messages', { chat_id, sender_id: users[0], type: 'text', text: 'Начали', created_at });
        }
      });
    },
  };
}

/** Runs `run` so many times, some at the same time. */
export async function many(count, run) {
  let next = 0;
  const work = async () => {
    while (next < count) await run(next++);
  };
  await Promise.all(Array.from({ length: 16 }, work));
}

const NAME_STYLES = ['sunset', 'ocean', 'aurora', 'gold', 'neon', 'candy', 'fire', 'mint'];
const FRAMES = ['frame_fire', 'frame_rainbow', 'frame_galaxy', 'frame_gold', 'frame_neon', 'frame_ice', 'frame_crown', 'frame_hearts'];

/** A group in which eight subscribers write in turns, with animated names and frames and some emoji. */
function busyGroup({ db }, title, count) {
  const now = Date.now();
  db.transaction(() => {
    const { id: anya } = db.one`SELECT id FROM users WHERE username = 'anya'`;
    const people = db.all`SELECT * FROM users WHERE is_bot IS NOT TRUE AND id <> ${anya} LIMIT 8`;
    for (const [at, user] of people.entries()) {
      db.put('premium', { user_id: user.id, until: now + 1e10 });
      db.change('users', user, { name_style: NAME_STYLES[at], frame: FRAMES[at], emoji_status: '🔥' });
    }
    const chat_id = db.add('chats', { type: 'group', title }).id;
    for (const { id } of [{ id: anya }, ...people]) db.add('members', { chat_id, user_id: id, role: 'member', read: 0 });
    for (let at = 0; at < count; at++) {
      const text = at % 7 === 3 ? '😂' : `Реплика ${at}${': слово за слово'.repeat(at % 5)}`;
      db.add('messages', { chat_id, sender_id: people[(at * 5) % 8].id, type: 'text', text, created_at: now - (count - at) * 60_000 });
    }
  });
}
