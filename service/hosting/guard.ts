import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import program from './engine/guard.ts?program';

let line: Socket | undefined;

/** The line to the guard, which does its work as soon as that breaks. */
export function guardLine(): Socket {
  if (line?.writable) return line;
  const guard = spawn(process.execPath, ['--input-type=module', '--eval', program], { env: {}, stdio: ['pipe', 'ignore', 'ignore'] });
  line = guard.stdin as Socket;
  // The service can end without waiting for the guard.
  guard.unref();
  line.unref();
  for (const end of [guard, line]) end.on('error', () => {});
  return line;
}

/** Has a bot's process end with the service, even when that is killed while the script hangs in a built-in function. */
export function guarded(pid: number): () => void {
  guardLine().write(`${pid}\n`);
  return () => guardLine().write(`-${pid}\n`);
}
