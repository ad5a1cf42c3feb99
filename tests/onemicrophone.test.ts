/*
 * Calls run in several browser windows, and the tests count how many voices really arrive in each,
 * from the statistics of its WebRTC connections. watchConnections has to run in a window before a
 * call starts there, since voices() reads the list that it fills. Polling covers the time until
 * sound arrives; a plain check of zero follows once another window's result has settled.
 */
import type { Page } from '@playwright/test';
import { expect, openTalk, showChats, talk, test } from './local';

declare global {
  interface Window {
    connections: RTCPeerConnection[];
  }
}

const LONG = { timeout: 40_000 };

/** Notes the connections that the page opens from now on. */
const watchConnections = (page: Page): Promise<void> =>
  page.evaluate(() => {
    // Connections opened earlier aren't in the list, and a navigation discards both the list and
    // the replaced class.
    window.connections = [];
    // The parent class is evaluated before the assignment, so the new class extends the browser's
    // own one and not itself.
    window.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(settings?: RTCConfiguration) {
        super(settings);
        window.connections.push(this);
      }
    };
  });

/** How many voices arrive in this window. The test microphones beep once a second. */
const voices = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const energies = () =>
      Promise.all(
        window.connections.map(async (connection) => {
          const all = [...(await connection.getStats()).values()];
          return all.reduce(
            (sum, { type, kind, totalAudioEnergy }) => sum + (type === 'inbound-rtp' && kind === 'audio' ? totalAudioEnergy : 0),
            0,
          );
        }),
      );
    // The energy only grows, so a voice shows as a difference. With 0.5 and 0.2 before, and 0.52
    // and 0.2 after, one voice is counted.
    const before = await energies();
    // A pause of 1.5 seconds is longer than the gap between two beeps, so a live microphone is
    // heard at least once.
    await new Promise((done) => setTimeout(done, 1500));
    // A connection that opened during the pause has no earlier value; the difference is NaN and it
    // isn't counted.
    return (await energies()).filter((energy, at) => energy - before[at] > 1e-4).length;
  });

/** Another window of the same browser. */
async function windowOf(page: Page): Promise<Page> {
  // A page of the same context shares the sign-in, so this is the same person.
  const other = await page.context().newPage();
  await other.goto(page.url());
  await showChats(other);
  await watchConnections(other);
  return other;
}

const key = (page: Page, name: string) => page.getByRole('navigation', { name: 'Управление звонком' }).getByRole('button', { name });

// Each page encodes video and sound for the others.
test.slow();

test('whoever turns to one person is heard by nobody else, in whichever window', async ({ signIn }) => {
  const [hers, his, sonyas] = [await signIn('anya'), await signIn('ilya'), await signIn('sonya')];
  for (const page of [hers, his, sonyas]) await watchConnections(page);
  for (const page of [hers, his]) await (await openTalk(page, 'Поход на Ладогу')).getByRole('button', { name: 'Войти' }).click();
  await expect.poll(() => voices(his), LONG).toBe(1);

  const other = await windowOf(hers);
  await (await openTalk(sonyas, 'Аня Ветрова')).getByRole('button', { name: 'Позвонить' }).click();
  await other.getByRole('button', { name: 'Принять' }).click();
  await expect.poll(() => voices(sonyas), LONG).toBe(1);
  expect(await voices(his)).toBe(0);
  await expect(hers.getByText('На паузе: вы в другом звонке')).toBeVisible();

  // Anya returns to the group call for a moment.
  await key(hers, 'Вкл. микр.').click();
  // Turning the microphone on in one window must take it away from the call in the other.
  await expect.poll(() => voices(his)).toBe(1);
  expect(await voices(sonyas)).toBe(0);
  await key(other, 'Вкл. микр.').click();
  await expect.poll(() => voices(sonyas)).toBe(1);
  expect(await voices(his)).toBe(0);

  // Closing a window ends its call, and the other one has the microphone again.
  await other.close();
  await expect.poll(() => voices(his), LONG).toBe(1);
});

test('a call that goes on in another window is as it was in the one before: off stays off, and on stays on', async ({ signIn }) => {
  const [hers, his] = [await signIn('anya'), await signIn('ilya')];
  for (const page of [hers, his]) await watchConnections(page);
  const enter = async (page: Page) => (await openTalk(page, 'Поход на Ладогу')).getByRole('button', { name: 'Войти' }).click();
  for (const page of [hers, his]) await enter(page);
  await expect.poll(() => voices(his), LONG).toBe(1);
  await key(hers, 'Микрофон').click();
  await expect.poll(() => voices(his)).toBe(0);

  const other = await windowOf(hers);
  await enter(other);
  await expect(hers.getByText('Звонок продолжается в другом окне')).toBeVisible();
  await expect.poll(() => voices(other), LONG).toBe(1);
  // Anya was muted in the first window, and moving the call must not unmute her, although she
  // hears Ilya.
  expect(await voices(his)).toBe(0);
  await key(other, 'Вкл. микр.').click();
  await expect.poll(() => voices(his)).toBe(1);
  await talk(hers, 'Поход на Ладогу').getByRole('button', { name: 'Войти' }).click();
  await expect(other.getByText('Звонок продолжается в другом окне')).toBeVisible();
  // The button is called "Микрофон" while sound is on, and "Вкл. микр." while it is off.
  await expect(key(hers, 'Микрофон')).toBeVisible();
  await expect.poll(() => voices(his), LONG).toBe(1);
});
