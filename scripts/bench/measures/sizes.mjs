/*
 * Adds up the sizes of the files a page requests before a chosen element appears, once for a
 * newcomer and once for a signed-in user, and then the fonts loaded up to an open conversation.
 * `before` gets the paths from the browser's own resource timing, and `size` reads the same paths
 * from the build in `dist`. The sizes are therefore those of the files on disk, not of the bytes
 * transferred.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { kb, line } from '../report.mjs';
import { PHONE } from '../world.mjs';

/** The bytes that must arrive before the first paint. */
export default async function sizes({ browser, url, visit }) {
  // `visit` would sign in, so the newcomer gets a browser context of its own with nothing stored.
  const newcomer = await (await browser.newContext({ viewport: PHONE, locale: 'ru-RU' })).newPage();
  const signIn = await before(newcomer, '.auth input', () => newcomer.goto(`${url()}/web/`));
  // Preloaded files for signed-in users arrive in the background.
  const behind = await newcomer.evaluate(() =>
    [...document.querySelectorAll('link[fetchpriority="low"]')].map(({ href }) => new URL(href).pathname),
  );
  await newcomer.context().close();
  const awaited = signIn.filter((file) => !behind.includes(file));
  line('script before signing in, gzip', 'at most 60 KB', kb(size(awaited, '.js')));

  const { page, showChats, open, close } = await visit(PHONE);
  const firstTab = await before(page, '.post[data-key]', () => page.reload());
  line('script before the first tab, gzip', 'at most 60 KB', kb(size(firstTab, '.js')));
  line('style sheets before the first paint, gzip', 'at most 20 KB', kb(size(firstTab, '.css')));
  await showChats();
  await open('Поход на Ладогу');
  // The list of resources began anew with the reload above, so it covers everything from that
  // start to the open conversation.
  const loaded = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname));
  line('fonts before the first conversation', 'at most 50 KB', kb(size(loaded, '.woff2', false)));
  await close();
}

/**
 * Paths such as `/web/a.js` are looked up as `dist/web/a.js`. Fonts are counted unpacked, since
 * woff2 is compressed already.
 */
const size = (files, end, packed = true) =>
  files
    .filter((file) => file.endsWith(end))
    .map((file) => readFileSync(join('dist', file)))
    .reduce((sum, bytes) => sum + (packed ? gzipSync(bytes) : bytes).length, 0);

/** The files that were requested before an element appeared. */
async function before(page, selector, start) {
  // Has to be registered before `start` navigates, because it runs in documents created
  // afterwards. Disconnecting at the first match leaves a single mark.
  await page.addInitScript((wanted) => {
    const watch = new MutationObserver(() => {
      if (!document.querySelector(wanted)) return;
      performance.mark('there');
      watch.disconnect();
    });
    watch.observe(document, { childList: true, subtree: true });
  }, selector);
  await start();
  await page.locator(selector).first().waitFor();
  return page.evaluate(() => {
    const [{ startTime }] = performance.getEntriesByName('there');
    // A file counts if its request began before the mark, even if it finished later.
    const files = performance.getEntriesByType('resource').filter((entry) => entry.startTime < startTime);
    return files.map(({ name }) => new URL(name).pathname);
  });
}
