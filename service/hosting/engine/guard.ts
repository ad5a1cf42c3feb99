import { createInterface } from 'node:readline';

/**
 * A process of its own, which outlives a service that was killed and ends the bots that this one leaves behind. It hears the
 * number of each when it begins, and with a minus when it has ended.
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
    // The process has ended with the service, as most do.
  }
}
