import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';
import program from './main.ts?program';
import type { Errand } from './news';

let thread: Worker | undefined;

/** Starts a process in the porter thread, and returns the port to it. */
export function startProcess(errand: Omit<Errand, 'port'>): MessagePort {
  if (!thread) {
    const begun = new Worker(new URL(`data:text/javascript,${encodeURIComponent(program)}`), { env: {}, execArgv: [] });
    thread = begun;
    // The thread must not keep the service from ending. If it crashes, the next start makes a new one.
    begun.unref();
    begun.on('error', () => {});
    begun.on('exit', () => {
      if (thread === begun) thread = undefined;
    });
  }
  const { port1, port2 } = new MessageChannel();
  thread.postMessage({ ...errand, port: port2 } satisfies Errand, [port2]);
  return port1;
}
