// A million messages in the database: the time of a start, of a page and of a search, and the memory. The service runs this same
// file in a process of its own.
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { line } from '../report.mjs';

const COUNT = 1_000_000;
const PAGES = 2000;
const WORDS = 'поход костёр гитара палатка дорога река вечер погода карта рюкзак чай музыка город работа встреча завтра'.split(' ');

const { startService } = await import('../../../dist/service/main.js');
const start = (data, print = () => {}) => startService({ port: 0, data, print });

/** Half of the messages are in one chat, the others in forty. */
function fill({ db }) {
  const { id: anya } = db.one`SELECT id FROM users WHERE username = 'anya'`;
  db.transaction(() => {
    const chats = Array.from({ length: 40 }, (_, at) => db.add('chats', { type: 'group', title: `Группа ${at}` }).id);
    for (const chat_id of chats) db.add('members', { chat_id, user_id: anya, role: 'member', read: 0 });
    for (let at = 0; at < COUNT; at++) {
      const text = `${WORDS[at % 16]} ${WORDS[(at * 7) % 15]} ${WORDS[(at * 5) % 13]} № ${at}`;
      db.run`INSERT INTO messages (chat_id, sender_id, type, text, created_at)
        VALUES (${chats[at % 2 ? 0 : at % 40]}, ${anya + (at % 9)}, 'text', ${text}, ${at})`;
    }
  });
}

const megabytes = () => process.memoryUsage().rss / 2 ** 20;

/** Starts the service, reads pages and searches, and prints the times. */
async function measure(data, password) {
  const service = await start(data);
  const up = performance.now();
  const ask = async (path, body, token) => {
    const began = performance.now();
    const headers = token && { Authorization: `Bearer ${token}` };
    const answer = await fetch(service.url + path, { method: body ? 'POST' : 'GET', headers, body: JSON.stringify(body) });
    return { value: await answer.json(), ms: performance.now() - began };
  };
  const { token } = (await ask('/api/auth/login', { username: 'anya', password })).value;
  const chat = service.db.number`SELECT id FROM chats WHERE title = 'Группа 0'`;
  const pages = [];
  let memory = 0;
  for (let at = 1; at <= PAGES; at++) {
    pages.push((await ask(`/api/chats/${chat}/messages?before=${(COUNT / PAGES) * at}`, undefined, token)).ms);
    if (at === PAGES / 2) memory = megabytes();
  }
  const found = await ask('/api/search/messages?q=костер веч', undefined, token);
  process.send({ up, page: pages.sort((a, b) => a - b)[PAGES >> 1], search: found.ms, memory: [memory, megabytes()] });
  await service.close();
}

export default async function million() {
  const data = mkdtempSync(join(tmpdir(), 'vantiro-million-'));
  try {
    let printed = '';
    const service = await start(data, (text) => {
      printed += text;
    });
    fill(service);
    await service.close();
    const [, password] = /as anya with the password (\S{14})/.exec(printed);
    const [{ up, page, search, memory }] = await once(fork(import.meta.filename, [data, password]), 'message');
    line('a million messages: the service is up', 'at most 3 s', `${(up / 1000).toFixed(2)} s`);
    line('a page of 50 of them', 'at most 5 ms', `${page.toFixed(1)} ms`);
    line('a search through them', 'at most 50 ms', `${search.toFixed(1)} ms`);
    line('memory after 1,000 and after 2,000 pages', 'about the same', memory.map((size) => `${size.toFixed(0)} MB`).join(', '));
  } finally {
    rmSync(data, { recursive: true });
  }
}

if (process.send) await measure(...process.argv.slice(2));
