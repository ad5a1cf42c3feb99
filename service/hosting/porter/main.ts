import { spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import type { Duplex } from 'node:stream';
import { parentPort } from 'node:worker_threads';
import { Allowance } from '../../base/allowance';
import { receiveLines } from '../engine/lines';
import { LONGEST_LINE, saidBy } from '../engine/said';
import type { Errand, News } from './news';

/**
 * A thread that starts the processes of bots and reads their messages. On a busy machine, a start can take a quarter of a second,
 * and a script may write without end: here, neither delays requests of people.
 */

/** Bytes that the bots of each owner can send. */
const said = new Allowance<number>(16 << 20, 4 << 20);

parentPort?.on('message', ({ port, args, cwd, program, owner }: Errand) => {
  const post = (news: News): void => port.postMessage(news);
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
    post({ t: 'over', complaint, signal });
    port.close();
  });
  child.stdin?.on('error', () => {}).end(program);
  if (!child.pid) return;
  post({ t: 'began', pid: child.pid });
  try {
    // Bots have a lower priority than the service.
    setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch {
    // The process has ended already, or the system doesn't allow this.
  }

  // Only a process that was taken over by its script sends invalid lines, so it is ended.
  line.on('error', end);
  const receive = (text: string): void => {
    try {
      const news = saidBy(JSON.parse(text));
      if (news) post(news);
    } catch {
      end();
    }
  };
  receiveLines(line, receive, LONGEST_LINE);
  line.on('data', ({ length }: Buffer) => {
    said.take(owner, length);
    const wait = said.wait(owner, 0);
    if (!wait) return;
    line.pause();
    setTimeout(() => line.resume(), wait * 1000);
  });
});
