import { line } from '../report.mjs';
import { DESK } from '../world.mjs';

const PEOPLE = 8;
const SECONDS = 10;

/** The most who get along without a media server: each sends a camera to each, and all of them share this machine. */
export default async function calls({ browser, url, newcomer, ask }) {
  const people = [];
  for (let i = 0; i < PEOPLE; i++) people.push(await newcomer(`guest_${i}`));
  const [{ token }, ...others] = people;
  const members = others.map(({ user }) => user.id);
  const { id } = await ask('/api/chats', { type: 'group', title: 'Восемь', is_public: false, members }, token);
  const pages = [];
  for (const { token } of people) {
    const context = await browser.newContext({ viewport: DESK, locale: 'ru-RU', serviceWorkers: 'block' });
    await context.addInitScript((token) => {
      localStorage.qx_token = JSON.stringify(token);
    }, token);
    const page = await context.newPage();
    // The first ones already keep the machine busy.
    page.setDefaultTimeout(180_000);
    await page.goto(`${url()}/web/#chat=${id}`);
    await page.getByRole('button', { name: 'Видеозвонок' }).click();
    pages.push(page);
  }

  const sees = (people) => [...document.querySelectorAll('.call-tile video')].filter((film) => film.videoWidth).length === people;
  for (const page of pages) await page.waitForFunction(sees, PEOPLE);
  const devtools = await browser.newBrowserCDPSession();
  const busy = async () => (await devtools.send('SystemInfo.getProcessInfo')).processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0);
  const frames = () =>
    [...document.querySelectorAll('.call-tile video')].reduce((sum, film) => sum + film.getVideoPlaybackQuality().totalVideoFrames, 0);
  const shown = async () => {
    const counts = await Promise.all(pages.map((page) => page.evaluate(frames)));
    return counts.reduce((sum, count) => sum + count) / PEOPLE ** 2;
  };
  const before = [performance.now(), await busy(), await shown()];
  await new Promise((done) => setTimeout(done, SECONDS * 1000));
  const after = [performance.now(), await busy(), await shown()];
  const [ms, cpu, drawn] = after.map((value, i) => value - before[i]);
  line(
    'eight people who see each other, on one machine',
    'to read',
    `${(cpu / (ms / 1000)).toFixed(1)} cores, ${(drawn / (ms / 1000)).toFixed(0)} frames a second`,
  );
  await Promise.all(pages.map((page) => page.context().close()));
}
