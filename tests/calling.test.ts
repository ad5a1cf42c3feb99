/*
 * Lets two signed-in pages call each other and measures the media in them: opened tracks, running
 * video and audible sound. `watchDevices` must run on a loaded page before the call, because it
 * replaces `getUserMedia` and keeps the tracks in `window.devices`, which `openDevices` counts; a
 * reload would undo this. `sees` and `hears` give one answer for the moment, so the tests poll
 * them. A broken connection has two parts here, the signals through `line` and the media through
 * `breakableMedia`.
 */
import type { Page } from '@playwright/test';
import { expect, openSettings, openTalk, signOut, test } from './local';

declare global {
  interface Window {
    /** All tracks that were opened. */
    devices: MediaStreamTrack[];
  }
}

/** Notes the tracks that the page opens from now on. */
const watchDevices = (page: Page): Promise<void> =>
  page.evaluate(() => {
    window.devices = [];
    // Without `bind` the method would lose its object and throw when called.
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await ask(wanted);
      // Noted before the stream is handed over, so a track is in the list even if the application
      // stops it at once.
      window.devices.push(...stream.getTracks());
      return stream;
    };
  });

/**
 * A stopped track goes to `ended`, so 0 means that camera and microphone have been released.
 */
const openDevices = (page: Page): Promise<number> =>
  page.evaluate(() => window.devices.filter(({ readyState }) => readyState === 'live').length);

const call = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

/** Whether the other person's video plays in this window. */
const sees = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    // A film that the application hides doesn't match, which makes the answer false when the other
    // camera is off.
    const film = document.querySelector<HTMLVideoElement>('.one-call > .call-film:not([hidden]) > video');
    const before = film?.currentTime ?? 0;
    await new Promise((done) => setTimeout(done, 200));
    // The width is 0 until there is a picture, and the time must have moved on within the 200 ms,
    // so a film that stands still doesn't count.
    return !!film?.videoWidth && film.currentTime > before;
  });

/** Whether the other person is heard. The test microphones beep once a second. */
const hears = (page: Page): Promise<boolean> =>
  page.evaluate(async () => {
    const voice = document.querySelector<HTMLAudioElement>('.one-call > audio');
    if (!voice?.srcObject || voice.paused || voice.muted) return false;
    const context = new AudioContext();
    const level = new AnalyserNode(context);
    context.createMediaStreamSource(voice.srcObject as MediaStream).connect(level);
    const samples = new Float32Array(level.fftSize);
    let heard = false;
    // 60 looks 30 ms apart cover at least 1.8 seconds, more than the second between two beeps, so
    // the pause between them isn't taken for silence.
    for (let tries = 0; tries < 60 && !heard; tries++) {
      await new Promise((done) => setTimeout(done, 30));
      level.getFloatTimeDomainData(samples);
      heard = samples.some((sample) => Math.abs(sample) > 0.01);
    }
    await context.close();
    return heard;
  });

// Both pages encode and decode video.
test.slow();

/** Lets sound and picture between the devices get lost. Must be called before the call begins. */
async function breakableMedia(page: Page): Promise<(lost: boolean) => Promise<unknown>> {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Network.enable');
  // Minus 1 leaves the throughput unlimited; only the packet loss is varied, between 0 and 100
  // percent.
  const way = { offline: false, latency: 1, downloadThroughput: -1, uploadThroughput: -1 };
  const lose = (lost: boolean) => browser.send('Network.emulateNetworkConditions', { ...way, packetLoss: lost ? 100 : 0 });
  await lose(false);
  return lose;
}

test('two people talk, through a broken line and a camera that goes off and on, until one signs out', async ({ signIn, line }) => {
  const hers = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const his = await signIn('ilya', { url: line.url });
  for (const page of [hers, his]) await watchDevices(page);
  const loseMedia = await breakableMedia(his);
  // Ilya looks at a picture in full screen.
  await (await openTalk(his, 'Аня Ветрова')).getByRole('button', { name: 'Фото' }).last().click();
  await expect(his.getByRole('dialog', { name: 'Просмотр' })).toBeVisible();
  const talk = await openTalk(hers, 'Илья Кравцов');
  await talk.getByRole('button', { name: 'Видеозвонок' }).click();
  await expect(call(hers, 'Илья Кравцов').getByRole('status')).toHaveText('Вызов…');

  const ring = call(his, 'Входящий видеозвонок: Аня Ветрова');
  await expect(ring).toBeFocused();
  // Minimizes the call and opens it again.
  await his.keyboard.press('Escape');
  await expect(ring).toBeHidden();
  await his.locator('.call-mini').click();
  await expect(ring).toBeFocused();
  // Ringing alone must not open the camera or the microphone.
  expect(await openDevices(his)).toBe(0);
  // The order of the Tab stops matters: it ends on the button that takes the call, which the Enter
  // below presses.
  for (const name of ['Свернуть', 'Отклонить', 'Принять']) {
    await his.keyboard.press('Tab');
    await expect(ring.getByRole('button', { name })).toBeFocused();
  }
  await his.keyboard.press('Enter');
  for (const page of [hers, his]) {
    await expect.poll(() => sees(page), { timeout: 45_000 }).toBe(true);
    await expect.poll(() => hears(page)).toBe(true);
  }

  await press(his, 'Камера');
  await expect.poll(() => sees(hers)).toBe(false);
  await expect(call(hers, 'Илья Кравцов').getByRole('heading')).toBeVisible();
  await press(hers, 'Микрофон');
  await expect.poll(() => hears(his)).toBe(false);
  await press(his, 'Камера');
  await hers.getByRole('button', { name: 'Вкл. микр.' }).click();
  await expect.poll(() => sees(hers)).toBe(true);
  await expect.poll(() => hears(his)).toBe(true);

  // The devices lose each other, and can't exchange signals either.
  await Promise.all([line.cut(), loseMedia(true)]);
  // `as const` makes each entry a pair of page and name; without it both variables would get the
  // union type, and the call below wouldn't compile.
  for (const [page, name] of [
    [hers, 'Илья Кравцов'],
    [his, 'Аня Ветрова'],
  ] as const)
    await expect(call(page, name).getByRole('status')).toHaveText('Переподключение…');
  await Promise.all([line.open(), loseMedia(false)]);
  for (const page of [hers, his]) await expect.poll(() => sees(page)).toBe(true);

  // In a wide window, the application can be used during the call.
  await press(hers, 'Свернуть');
  await expect(hers.locator('.call-mini')).toContainText(/Илья Кравцов· \d+:\d\d/);
  // Signing out has to hang up, which the other side shows by its status and its released devices.
  await signOut(hers);
  await expect(call(his, 'Аня Ветрова').getByRole('status')).toHaveText('Звонок завершён');
  await expect(hers.getByLabel('Логин')).toBeVisible();
  expect(await openDevices(his)).toBe(0);
  await expect(his.locator('.one-call')).toHaveCount(0);
});

test('headphones, their volume and a microphone that are chosen during a call of two count at once', async ({ signIn }) => {
  const [hers, his] = [await signIn('anya'), await signIn('ilya')];
  await watchDevices(hers);
  await (await openTalk(his, 'Аня Ветрова')).getByRole('button', { name: 'Позвонить' }).click();
  await press(hers, 'Принять');
  await expect(hers.getByRole('timer')).toBeVisible();
  await press(hers, 'Свернуть');
  await openSettings(hers, 'Уведомления', 'Микрофон и динамики');
  const choose = async (name: string): Promise<string> => {
    const field = hers.getByLabel(name);
    // Index 1 is the second entry of the list; its value is the device id that is compared below.
    await field.selectOption({ index: 1 });
    return field.inputValue();
  };
  const out = await choose('Вывод звука');
  await hers.getByRole('slider', { name: 'Громкость собеседников' }).fill('30');
  const voice = () => hers.locator('.one-call > audio').evaluate(({ sinkId, volume }: HTMLAudioElement) => [sinkId, volume]);
  // 30 on the slider is a volume of 0.3, and `sinkId` has to be the chosen output while the call
  // goes on.
  await expect.poll(voice).toEqual([out, 0.3]);
  const mic = await choose('Микрофон');
  const opened = () =>
    hers.evaluate(() => window.devices.filter(({ readyState }) => readyState === 'live').map((track) => track.getSettings().deviceId));
  // Exactly one live track may be left: the new microphone is open and the earlier one is stopped.
  await expect.poll(opened).toEqual([mic]);
});

test('a busy line, a call that nobody answers, and one that is refused', async ({ signIn }) => {
  const hers = await signIn('anya');
  const his = await signIn('ilya');
  for (const page of [hers, his]) await watchDevices(page);
  // Marina is offline.
  const away = await openTalk(hers, 'Марина Соколова');
  // This call is still waiting when Ilya calls, which is what makes the line busy for him.
  await away.getByRole('button', { name: 'Позвонить' }).click();
  await expect(call(hers, 'Марина Соколова').getByRole('status')).toHaveText('Звоним…');

  const talk = await openTalk(his, 'Аня Ветрова');
  await talk.getByRole('button', { name: 'Позвонить' }).click();
  await expect(his.locator('.one-call [role=status]')).toHaveText('Линия занята');
  await expect(his.locator('.one-call')).toHaveCount(0);
  await expect(hers.locator('.one-call [role=status]')).toHaveText('Нет ответа', { timeout: 60_000 });
  await expect(hers.locator('.one-call')).toHaveCount(0);

  // Tapping the message about a call calls again.
  await talk
    .getByRole('button', { name: /звонок/i })
    .last()
    .click();
  await call(hers, 'Входящий звонок: Илья Кравцов').getByRole('button', { name: 'Отклонить' }).click();
  await expect(his.locator('.one-call [role=status]')).toHaveText('Звонок завершён');
  await expect(his.locator('.one-call')).toHaveCount(0);
  // Calls that came to nothing must give the devices back, too, on both sides.
  for (const page of [hers, his]) expect(await openDevices(page)).toBe(0);
});
