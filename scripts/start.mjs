import { join } from 'node:path';
import { build, install } from './prepare.mjs';

// With words after `npm start --`, they are a command for the running service.
const words = process.argv.slice(2).join(' ');
if (words) {
  const { tellService } = await import('./console.mjs');
  process.exit((await tellService(words)) ? 0 : 1);
}

// npm's shell doesn't pass signals on, so the service ends when its parent is gone.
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
// The built service starts only if it is the main program.
process.argv[1] = join(import.meta.dirname, '../dist/service/main.js');
await import('../dist/service/main.js');
