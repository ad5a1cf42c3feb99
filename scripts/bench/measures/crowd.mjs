// A thousand people write in groups of 10 to 10,000, and two thousand devices reconnect after a restart. The service runs this same
// file in a process of its own.
import { fork } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { line } from '../report.mjs';

const PEOPLE = 10_000;
const CONNECTED = 1000;
const DEVICES = 2000;
const GROUPS = [10_000, 1000, ...Array(10).fill(200), ...Array(300).fill(10)];
const A_SECOND = 200;
const SECONDS = 15;

/** Makes people and groups, and returns the tokens of two devices for each person who takes part. */
function fill({ db }) {
  const tokens = Array.from({ length: DEVICES }, () => randomBytes(18).toString('base64url'));
  const groups = [];
  db.transaction(() => {
    const users = Array.from(
      { length: PEOPLE },
      (_, at) => db.add('users', { name: `Гость ${at}`, username: `guest${at}`, last_seen: 0 }).id,
    );
    for (const [at, size] of GROUPS.entries()) {
      const { id } = db.add('chats', { type: 'group', title: `Толпа ${at}` });
      for (let n = 0; n < size; n++)
        db.add('members', { chat_id: id, user_id: users[size > CONNECTED ? n : (at * 37 + n) % CONNECTED], role: 'member', read: 0 });
      groups.push({ id, writer: (at * 37) % CONNECTED });
    }
    for (const [at, token] of tokens.entries()) {
      const id = createHash('sha256').update(token).digest('base64url');
      db.add('sessions', { id, user_id: users[at % CONNECTED], device: 'Веб', created_at: Date.now() });
    }
  });
  return { tokens, groups };
}

async function serve(data, port) {
  const { startService } = await import('../../../dist/service/main.js');
  const service = await startService({ port: Number(port), data, print: () => {} });
  process.send({ port: service.port, ...(port === '0' && fill(service)) });
  process.once('SIGTERM', () => void service.close().then(() => process.exit()));
}

export default async function crowd() {
  const data = mkdtempSync(join(tmpdir(), 'vantiro-crowd-'));
  let child;
  const start = async (port) => {
    child = fork(import.meta.filename, [data, port]);
    return (await once(child, 'message'))[0];
  };
  const stop = async () => {
    if (child.exitCode === null && child.kill()) await once(child, 'exit');
  };
  try {
    const { port, tokens, groups } = await start(0);
    const host = `127.0.0.1:${port}`;
    const ask = (path, token, body) => {
      const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' };
      return fetch(`http://${host}${path}`, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
    };
    /** Opens a socket. Returns nothing while the service is down. */
    const connect = (token, hear = () => {}) =>
      new Promise((done) => {
        const socket = new WebSocket(`ws://${host}/ws?token=${token}`);
        socket.on('message', hear).on('open', () => done(socket));
        socket.on('error', () => done(null));
      });

    const sent = new Map();
    const ways = [];
    const hear = (text) => {
      const at = sent.get(/Сообщение \d+\./.exec(text)?.[0]);
      if (at) ways.push(performance.now() - at);
    };
    const sockets = await Promise.all(tokens.slice(0, CONNECTED).map((token) => connect(token, hear)));
    await sleep(2000);
    const answers = [];
    for (let at = 0; at < A_SECOND * SECONDS; at++) {
      const { id, writer } = groups[(at * 7) % groups.length];
      // Skips the first second: the first message takes five times as long as the second.
      if (at === A_SECOND) ways.length = 0;
      const text = `Сообщение ${at}.`;
      sent.set(text, performance.now());
      answers.push(ask(`/api/chats/${id}/messages`, tokens[writer], { type: 'text', text }).then(({ ok }) => ok));
      await sleep(sent.size * (1000 / A_SECOND) - (performance.now() - sent.values().next().value));
    }
    const refused = (await Promise.all(answers)).filter((ok) => !ok).length;
    if (refused) throw new Error(`${refused} messages were refused`);
    await sleep(1000);
    ways.sort((a, b) => a - b);
    const slow = ways[Math.floor(ways.length * 0.99)];
    const what = `${CONNECTED} people, ${A_SECOND} messages a second: 99 of 100 arrive within`;
    line(what, 'at most 50 ms', `${slow.toFixed(0)} ms (the slowest after ${ways.at(-1).toFixed(0)})`);

    for (const socket of sockets) socket.terminate();
    await stop();
    const comeBack = async (token) => {
      for (let pause = 800; ; pause = Math.min(pause * 2, 10_000)) {
        await sleep(pause * (0.6 + 0.8 * Math.random()));
        if (!(await connect(token))) continue;
        const answer = await ask('/api/chats', token).catch(() => null);
        if (await answer?.json()) return;
      }
    };
    const back = Promise.all(tokens.map(comeBack));
    await start(port);
    const up = performance.now();
    await back;
    line(
      `${DEVICES} devices are back after a restart, with their chats`,
      'at most 5 s',
      `${((performance.now() - up) / 1000).toFixed(1)} s`,
    );
  } finally {
    await stop();
    rmSync(data, { recursive: true });
  }
}

if (process.send) await serve(...process.argv.slice(2));
