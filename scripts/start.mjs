import { build, install } from './prepare.mjs';

install();
if (!build()) process.exit(1);
const { startService } = await import('../dist/service/main.js');
await startService();
