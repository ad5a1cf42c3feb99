import { execFileSync } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { line, median } from '../report.mjs';

const BOTS = 20;

/** The memory of each bot's process, in KB. */
const memories = () =>
  execFileSync('ps', ['-A', '-o', 'ppid=,rss=,args='], { encoding: 'utf8' })
    .split('\n')
    .map((row) => row.trim().split(/\s+/))
    .filter(([parent, , ...args]) => Number(parent) === process.pid && /--input-type=module .* -$/.test(args.join(' ')))
    .map(([, size]) => Number(size));

/** Twenty bots at once: their memory and response time. */
export default async function bots({ serve }) {
  const { db, routes } = await serve();
  const anya = db.one`SELECT * FROM users WHERE username = 'anya'`;
  const talks = Array.from({ length: BOTS }, (_, at) => {
    const { id } = db.add('users', {
      username: `measured${at}_bot`,
      name: `Бот ${at}`,
      is_bot: true,
      owner_id: anya.id,
      color: 1,
      last_seen: 0,
    });
    routes.ask(anya, `POST /api/mybots/${id}/template`, { name: 'echo' });
    db.run`UPDATE bot_projects SET wanted = TRUE WHERE bot_id = ${id}`;
    return { bot: id, chat: routes.ask(anya, 'POST /api/chats/private', { user_id: id }).id };
  });
  let words = 0;
  /** How long a bot takes to answer. The first message starts its process. */
  const answer = async ({ bot, chat }) => {
    const began = performance.now();
    const { id } = routes.ask(anya, `POST /api/chats/${chat}/messages`, { type: 'text', text: `Слово ${words++}` });
    while (!db.number`SELECT 1 FROM messages WHERE chat_id = ${chat} AND sender_id = ${bot} AND id > ${id}`) await pause(1);
    return performance.now() - began;
  };
  const first = [];
  for (const talk of talks) first.push(await answer(talk));
  line('a bot that starts: until its first answer', 'at most 500 ms', `${median(first).toFixed(0)} ms`);
  const taken = memories().map((size) => size / 1024);
  line(
    `${taken.length} bots running: memory of each`,
    'at most 64 MB',
    `${median(taken).toFixed(0)} MB, the largest ${Math.max(...taken).toFixed(0)} MB`,
  );
  const times = [];
  for (const talk of talks) times.push(await answer(talk));
  line(`${taken.length} bots running: until one answers`, 'at most 50 ms', `${median(times).toFixed(0)} ms`);
}
