/*
 * Puts a small TCP proxy between the browser and the service and times reloads through it with
 * three kinds of answers: prompt, late and none. The shared `delay` is read as each chunk arrives,
 * so `times` can switch the line while connections stay open. The service worker must have
 * installed and stored the files first, or the silent line would show nothing.
 */
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { line, median } from '../report.mjs';
import { DESK } from '../world.mjs';

/** How soon the cached posts appear, on connections of several kinds. */
export default async function start({ url, visit }) {
  let delay = 0;
  const proxy = createServer((client) => {
    const service = connect(Number(new URL(url()).port), '127.0.0.1');
    client.pipe(service);
    // Requests pass at once and only answers wait. With null the chunk is dropped, not kept for
    // later.
    service.on('data', (data) => delay !== null && setTimeout(() => client.write(data), delay));
    client.on('error', () => {}).on('close', () => service.destroy());
    service.on('error', () => {}).on('close', () => client.destroy());
  }).listen(0, '127.0.0.1');
  await once(proxy, 'listening');

  const { page, close } = await visit(DESK, { address: `http://localhost:${proxy.address().port}` });
  await page.evaluate(() => navigator.serviceWorker.ready);
  // The worker stores the files at the first start after its installation.
  await page.reload();
  await page.locator('.post[data-key]').first().waitFor();
  await page.waitForTimeout(2000);
  const times = async (answersAfter) => {
    const list = [];
    for (let i = 0; i < 7; i++) {
      delay = answersAfter;
      const began = performance.now();
      // Not awaited, since on a silent line the reload may never finish.
      void page.reload({ waitUntil: 'commit' }).catch(() => {});
      // The old document still shows posts, so its earlier `timeOrigin` is what rules it out.
      await page.waitForFunction((since) => performance.timeOrigin > since && document.querySelector('.post[data-key]'), Date.now() - 5);
      list.push(performance.now() - began);
      delay = 0;
      await page.waitForTimeout(300);
    }
    return `${median(list).toFixed(0)} ms`;
  };
  line('a second start, answers at once', 'at once', await times(0));
  line('a second start, each answer 400 ms late', 'at most 1.5 s', await times(400));
  line('a second start on a line that never answers', 'at most 1.5 s', await times(null));
  await close();
  proxy.close();
}
