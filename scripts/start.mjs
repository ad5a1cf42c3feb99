import { join } from 'node:path';
import { build, install } from './prepare.mjs';

// Words behind `npm start --` are for the service that is running already.
const words = process.argv.slice(2).join(' ');
if (words) {
  const { tellService } = await import('./console.mjs');
  process.exit((await tellService(words)) ? 0 : 1);
}

// A signal to npm ends its shell, which doesn't pass it on: the service sees that its parent has gone.
const parent = process.ppid;
if (process.env.npm_lifecycle_event) {
  const watch = setInterval(() => {
    if (process.ppid === parent) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 300).unref();
}

install();
if (!build()) process.exit(1);
// The built service runs when it is the program that was called.
process.argv[1] = join(import.meta.dirname, '../dist/service/main.js');
await import('../dist/service/main.js');
