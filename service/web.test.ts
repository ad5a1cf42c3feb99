/*
 * Builds a small web folder in the system's temporary directory and asks a running service for its
 * files over HTTP. The checks cover compression, caching, conditional and partial requests,
 * framing headers, redirects into the application and the invitation page. The folder has to be
 * filled while the module loads, before the tests send their requests, and it is removed after the
 * last one. One test starts a second service of its own to look at the mode of the data folder.
 */
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { startService } from './main';
import { service, useService } from './testing';

const web = mkdtempSync(join(tmpdir(), 'vantiro-web-'));
const script = 'console.log("Раз, два, три");'.repeat(200);
/**
 * The addresses under test leave out what the service has to add: an empty name stands for
 * index.html, and pay/done for pay/done.html.
 */
const files = { 'index.html': '<p>', 'pay/done.html': '<p>', 'assets/main-Ab3_-x9Z.js': script, 'assets/clip-Ab3_-x9Z.mp3': 'ID3' };
// The folders come first, since writeFileSync does not create missing parents.
for (const folder of ['assets', 'pay']) mkdirSync(join(web, folder));
for (const [name, text] of Object.entries(files)) writeFileSync(join(web, name), text);
useService({ web });
afterAll(() => rmSync(web, { recursive: true }));

const LASTING = 'public, max-age=31536000, immutable';

test.each([
  ['', 'br, gzip', 'br', 'no-cache'],
  ['pay/done', 'br, gzip', 'br', 'no-cache'],
  ['assets/main-Ab3_-x9Z.js', 'gzip, deflate, br', 'br', LASTING],
  ['assets/main-Ab3_-x9Z.js', 'gzip', 'gzip', LASTING],
  ['assets/main-Ab3_-x9Z.js', 'identity', null, LASTING],
  ['assets/clip-Ab3_-x9Z.mp3', 'gzip, br', null, LASTING],
])('the built file "%s" for who accepts %s', async (name, accepted, encoding, cache) => {
  // fetch unpacks the body by itself, so the text can be compared with the script whatever
  // encoding was chosen.
  const get = (headers: object) => fetch(`${service.url}/web/${name}`, { headers: { 'Accept-Encoding': accepted, ...headers } });
  const answer = await get({});
  expect([answer.headers.get('content-encoding'), answer.headers.get('cache-control')]).toEqual([encoding, cache]);
  if (name.endsWith('.js')) expect(await answer.text()).toBe(script);
  expect((await get({ 'If-None-Match': answer.headers.get('etag') })).status).toBe(304);
  // The shortest files, "<p>" and "ID3", have three bytes, so bytes 1-2 exist in each of them.
  expect((await get({ Range: 'bytes=1-2' })).headers.get('content-range')).toMatch(/^bytes 1-2/);
});

test('no page shows the application within itself or keeps a hold on its window, however its address is written', async () => {
  // fetch resolves "./" before sending, but leaves %2F as it is, so the encoded spellings reach
  // the service unchanged.
  for (const path of ['', 'index.html', '/index.html', '%2Findex.html', './index.html', 'assets/..%2findex.html']) {
    const { headers } = await fetch(`${service.url}/web/${path}`);
    const told = ['content-security-policy', 'cross-origin-opener-policy'].map((name) => headers.get(name));
    // The path is part of the comparison only so that a failure shows which spelling broke.
    expect([path, ...told]).toEqual([path, "frame-ancestors 'none'", 'same-origin-allow-popups']);
  }
});

test('only whoever runs the service gets into the folder with everybody’s messages, also into an older one', async () => {
  const data = join(web, 'data');
  mkdirSync(data, { mode: 0o755 });
  await (await startService({ port: 0, data, print: () => {} })).close();
  // The mask drops the file type bits of the mode and leaves the permissions.
  expect(statSync(data).mode & 0o777).toBe(0o700);
});

test.each([
  ['@anya', '/web/#@anya'],
  ['@news/15', '/web/#@news/15'],
  ['theme/night_sky', '/web/#theme=night_sky'],
])('the address "%s", passed on, leads into the application', async (path, target) => {
  // Without the manual mode, fetch would follow the redirect and the 302 with its location could
  // not be seen.
  const { status, headers } = await fetch(`${service.url}/${path}`, { redirect: 'manual' });
  expect([status, headers.get('location')]).toEqual([302, target]);
});

test('an invitation knows who sent it, and nothing else gets into its page', async () => {
  const page = async (ref: string) => (await fetch(`${service.url}/download/?ref=${encodeURIComponent(ref)}`)).text();
  expect(await page('anya')).toContain('href="/web/?ref=anya"');
  expect(await page('"><script>')).toContain('href="/web/"');
});
