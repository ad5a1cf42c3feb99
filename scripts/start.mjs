import { join } from 'node:path';
import { build, install } from './prepare.mjs';

install();
if (!build()) process.exit(1);
// The built service runs when it is the program that was called.
process.argv[1] = join(import.meta.dirname, '../dist/service/main.js');
await import('../dist/service/main.js');
