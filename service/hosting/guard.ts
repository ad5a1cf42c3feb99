import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import program from './engine/guard.ts?program';

let line: Socket | undefined;

/** The connection to the guard process. When it closes, the guard ends all bots. */
export function guardLine(): Socket {
  if (line?.writable) return line;
  const guard = spawn(process.execPath, ['--input-type=module', '--eval', program], { env: {}, stdio: ['pipe', 'ignore', 'ignore'] });
  line = guard.stdin as Socket;
  // The guard must not keep the service from ending.
  guard.unref();
  line.unref();
  for (const end of [guard, line]) end.on('error', () => {});
  return line;
}

/** Lets the guard end this process if the service is killed. Returns a function that ends this. */
export function guarded(pid: number): () => void {
  guardLine().write(`${pid}\n`);
  return () => guardLine().write(`-${pid}\n`);
}
