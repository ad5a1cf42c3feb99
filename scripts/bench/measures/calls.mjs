import { createHash } from 'node:crypto';
import { line } from '../report.mjs';
import { DESK } from '../world.mjs';

const PEOPLE = ['anya', 'ilya', 'marina', 'gleb', 'lena', 'sonya', 'timur', 'kostya'];
/** On a machine that is too slow, the measure starts after so many ms anyway. */
const PATIENCE = 60_000;
const SECONDS = 10;

/** Signs everybody in, and makes a group of them. */
function gather(db) {
  // Without an email address, the application would ask for one first.
  db.run`UPDATE users SET email = username || '@example.org' WHERE email IS NULL`;
  const chat_id = db.add('chats', { type: 'group', title: 'Восемь' }).id;
  const tokens = PEOPLE.map((username) => {
    const user_id = db.number`SELECT id FROM users WHERE username = ${username}`;
    const id = createHash('sha256').update(username).digest('base64url');
    db.add('sessions', { id, user_id, device: 'Chromium', created_at: Date.now() });
    db.add('members', { chat_id, user_id, role: username === 'anya' ? 'owner' : 'member', read: 0 });
    return username;
  });
  return { chat_id, tokens };
}

/** The largest call without a media server. Each participant sends video to all others, all on this machine. */
export default async function calls({ browser, serve }) {
  const { db, url } = await serve();
  const { chat_id, tokens } = gather(db);
  const pages = [];
  for (const token of tokens) {
    const context = await browser.newContext({ viewport: DESK, locale: 'ru-RU', serviceWorkers: 'block' });
    await context.addInitScript((token) => {
      localStorage.qx_token = JSON.stringify(token);
    }, token);
    const page = await context.newPage();
    page.setDefaultTimeout(PATIENCE);
    pages.push(page);
    await page.goto(`${url}/web/#chat=${chat_id}`);
    await page.getByRole('button', { name: 'Видеозвонок' }).click();
  }

  /** How many videos are shown in all windows, and how many frames they have had. */
  const seen = async () => {
    const counts = await Promise.all(
      pages.map((page) =>
        page.evaluate(() => {
          const films = [...document.querySelectorAll('.call-tile video')].filter((film) => film.videoWidth);
          return [films.length, films.reduce((sum, film) => sum + film.getVideoPlaybackQuality().totalVideoFrames, 0)];
        }),
      ),
    );
    return [0, 1].map((at) => counts.reduce((sum, count) => sum + count[at], 0));
  };
  const all = PEOPLE.length ** 2;
  const late = performance.now() + PATIENCE;
  while ((await seen())[0] < all && performance.now() < late) await pages[0].waitForTimeout(500);

  const devtools = await browser.newBrowserCDPSession();
  const busy = async () => (await devtools.send('SystemInfo.getProcessInfo')).processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  const now = async () => [performance.now() / 1000, await busy(), ...(await seen())];
  const before = await now();
  await pages[0].waitForTimeout(SECONDS * 1000);
  const after = await now();
  const [seconds, cpu, , frames] = after.map((value, at) => value - before[at]);
  const pictures = after[2];
  line(
    'eight people who see each other, on one machine',
    'to read',
    `${(cpu / seconds).toFixed(1)} cores, ${(frames / seconds / pictures).toFixed(0)} frames a second, ${pictures} of ${all} pictures`,
  );
  await Promise.all(pages.map((page) => page.context().close()));
}
