import { createInterface } from 'node:readline';

/**
 * A process that ends the bots of a service that was killed. It reads their process ids as they start, and negative ones as they
 * end.
 */
const alive = new Set<number>();
for await (const line of createInterface(process.stdin)) {
  const pid = Number(line);
  if (pid > 0) alive.add(pid);
  else alive.delete(-pid);
}
for (const pid of alive) {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // Most processes end by themselves with the service.
  }
}
