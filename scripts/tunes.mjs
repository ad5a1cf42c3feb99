// Renders the music of the first data and draws the covers, from service/music/seed/tunes.json. Run it after changing that file.
// With a file's name, only that tune is made.
import { readFileSync, writeFileSync } from 'node:fs';
import { chromium } from 'playwright';
import { findChromium } from './chromium.mjs';
import { drawCover } from './tunes/covers.mjs';

const FOLDER = 'service/music/seed';
const PLACE = 'https://tunes.invalid/';

const browser = await chromium.launch({ executablePath: findChromium() });
const page = await browser.newPage();
// No server stands behind this address: the bare one gives an empty page, and `/record.mjs` gives
// `scripts/tunes/record.mjs`. The route has to exist before the page goes there.
await page.route(`${PLACE}**`, (route) => {
  const name = new URL(route.request().url()).pathname.slice(1);
  if (!name) return route.fulfill({ contentType: 'text/html', body: '' });
  return route.fulfill({ contentType: 'text/javascript', body: readFileSync(`scripts/tunes/${name}`) });
});
await page.goto(PLACE);

/**
 * Runs inside the page, so it can use only its argument and what the browser offers. The bytes
 * return as base64 text, which `save` decodes.
 */
async function paint(drawing) {
  const picture = new Image();
  picture.src = `data:image/svg+xml,${encodeURIComponent(drawing)}`;
  // An image that is still loading would leave the canvas empty.
  await picture.decode();
  const canvas = new OffscreenCanvas(512, 512);
  canvas.getContext('2d').drawImage(picture, 0, 0);
  const blob = await canvas.convertToBlob({ type: 'image/webp', quality: 0.8 });
  return new Uint8Array(await blob.arrayBuffer()).toBase64();
}

const only = process.argv[2];
for (const tune of JSON.parse(readFileSync(`${FOLDER}/tunes.json`, 'utf8'))) {
  // The name must match `file` exactly, without `.ogg` or `.webp`.
  if (only && tune.file !== only) continue;
  const save = (ending, bytes) => writeFileSync(`${FOLDER}/${tune.file}.${ending}`, Buffer.from(bytes, 'base64'));
  // The import resolves against the page's address, so the route above answers it.
  save('ogg', await page.evaluate((recipe) => import('/record.mjs').then(({ record }) => record(recipe)), tune));
  if (tune.cover) save('webp', await page.evaluate(paint, drawCover(tune)));
  console.log(tune.title);
}
await browser.close();
