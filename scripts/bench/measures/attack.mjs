import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { line } from '../report.mjs';

const MINUTES = Number(process.env.MINUTES ?? 1);

/**
 * How fast messages arrive while three people attack the hosting of bots. `MINUTES=60 npm run bench -- attack` runs for an hour.
 */
export default async function attack({ url, ilya, signUp }) {
  const writer = await ilya();
  const chat = await writer.invite('Под обстрелом');
  const tokens = [];
  for (const name of ['harm1', 'harm2', 'harm3']) tokens.push(await signUp(name));
  const program = join(import.meta.dirname, '../attackers.mjs');
  const attackers = spawn(process.execPath, [program, url(), ...tokens], { stdio: ['ignore', 'ignore', 'inherit'] });
  const times = [];
  let memory = 0;
  try {
    for (const until = Date.now() + MINUTES * 60_000; Date.now() < until; await pause(50)) {
      const began = performance.now();
      await writer.say(chat, `Слово ${times.length}`);
      times.push(performance.now() - began);
      memory = Math.max(memory, process.memoryUsage.rss());
    }
  } finally {
    attackers.kill();
  }
  times.sort((one, other) => one - other);
  const at = (part) => `${times[Math.floor((times.length - 1) * part)].toFixed(0)} ms`;
  line(`hosting attacked for ${MINUTES} min: until a message is answered`, 'at most 200 ms', `${at(1)}, 99 of 100 within ${at(0.99)}`);
  line('the most memory that the service took meanwhile', 'at most 600 MB', `${(memory / 1e6).toFixed(0)} MB`);
}
