import { spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import type { Duplex } from 'node:stream';
import { parentPort } from 'node:worker_threads';
import { Allowance } from '../../base/allowance';
import { hearLines } from '../engine/lines';
import { LONGEST_LINE, saidBy } from '../engine/said';
import type { Errand, News } from './news';

/**
 * A thread of its own starts the processes of bots and hears what they say. On a busy machine a start can take a quarter of a
 * second, and somebody's script may talk without end: neither keeps people waiting.
 */

/** Of each owner: bytes that their bots say. */
const said = new Allowance<number>(16 << 20, 4 << 20);

parentPort?.on('message', ({ port, args, cwd, program, owner }: Errand) => {
  const tell = (news: News): void => port.postMessage(news);
  const child = spawn(process.execPath, args, { cwd, env: {}, stdio: ['pipe', 'ignore', 'pipe', 'pipe'] });
  const line = child.stdio[3] as Duplex;
  const end = (): void => void child.kill('SIGKILL');
  port.on('message', (text: string | null) => {
    if (text === null) end();
    else if (line.writable) line.write(text);
  });

  let complaint = '';
  child.stderr?.on('data', (part) => {
    complaint = `${complaint}${part}`.slice(-2000);
  });
  child.on('error', (error) => {
    complaint = error.message;
  });
  child.on('close', (_code, signal) => {
    tell({ t: 'over', complaint, signal });
    port.close();
  });
  child.stdin?.on('error', () => {}).end(program);
  if (!child.pid) return;
  tell({ t: 'began', pid: child.pid });
  try {
    // On a busy machine, the service comes before the bots.
    setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // It has ended already, or the system doesn't allow it.
  }

  // A process that sends what isn't a message has been taken over by its script, and is ended.
  line.on('error', end);
  const hear = (text: string): void => {
    try {
      const news = saidBy(JSON.parse(text));
      if (news) tell(news);
    } catch {
      end();
    }
  };
  hearLines(line, hear, LONGEST_LINE);
  line.on('data', ({ length }: Buffer) => {
    said.take(owner, length);
    const wait = said.wait(owner, 0);
    if (!wait) return;
    line.pause();
    setTimeout(() => line.resume(), wait * 1000);
  });
});
