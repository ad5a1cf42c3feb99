// Measures speed in a real Chromium, with the built application and the local service, and prints a line for each bound. Use a
// quiet machine. No test depends on it. `npm run bench -- start sizes` runs only these measures.
import { readdirSync } from 'node:fs';
import { build, install } from './prepare.mjs';

install();
await (await import('./chromium.mjs')).needChromium();
if (!build()) process.exit(1);

const { finish, world } = await import('./bench/world.mjs');
const { unlessBroken } = await import('./bench/report.mjs');
const names = readdirSync(new URL('bench/measures', import.meta.url)).map((file) => file.replace(/\.mjs$/, ''));
const wanted = process.argv.slice(2);
const unknown = wanted.filter((name) => !names.includes(name));
if (unknown.length) {
  console.error(`There is no ${unknown.join(', ')}. There are: ${names.join(', ')}`);
  process.exit(1);
}

try {
  for (const name of wanted.length ? wanted : names) {
    const { default: measure } = await import(`./bench/measures/${name}.mjs`);
    await unlessBroken(name, '', () => world(measure));
  }
} finally {
  await finish();
}
