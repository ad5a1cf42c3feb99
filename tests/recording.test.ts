/*
 * Plays both ends of a chat in real browser pages: one records or uploads, and the other must
 * receive something that plays. `hold` presses a button with the raw mouse and returns the means
 * to slide and let go, so the test decides how long the press lasts. `newestVideo` fetches the
 * last video of a conversation and measures it with the browser's own decoders. `guardMicrophone`
 * replaces `getUserMedia` inside the page, so it has to run after the page has loaded and before
 * the first recording.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, test } from './local';

const voices = (chat: Locator) => chat.getByRole('button', { name: 'Воспроизвести' });
const timer = (chat: Locator) => chat.getByRole('timer');
/** Matches the timer from this second on. */
const atLeast = (second: number) => new RegExp(`^0:(?:0[${second}-9]|[1-5])`);

/** Presses the record button and keeps it pressed. */
async function hold(chat: Locator, name = 'Записать голосовое') {
  const { mouse } = chat.page();
  // `boundingBox` gives null for a button that isn't visible, and the destructuring then throws,
  // so the button has to be on screen before `hold` is called.
  const { x, y, width, height } = (await chat.getByRole('button', { name }).boundingBox())!;
  const [left, top] = [x + width / 2, y + height / 2];
  await mouse.move(left, top);
  await mouse.down();
  return {
    // Distances count from the centre of the button, not from the last position: `slide(0, -95)`
    // ends 95 pixels above it. The four steps send moves in between, as a dragged finger would.
    slide: (toX: number, toY: number) => mouse.move(left + toX, top + toY, { steps: 4 }),
    leave: () => mouse.up(),
  };
}

/** Plays the newest video of the conversation, and returns what the player knows about it. */
const newestVideo = (chat: Locator) =>
  chat
    .locator('.msg-list video')
    .last()
    .evaluate(async (shown: HTMLVideoElement) => {
      const bytes = await (await fetch(shown.src)).arrayBuffer();
      const video = Object.assign(document.createElement('video'), { src: URL.createObjectURL(new Blob([bytes])) });
      // The listener is added in the same task that sets `src`, so the event can't fire before
      // anybody waits for it.
      await new Promise((done) => video.addEventListener('loadedmetadata', done));
      // The size has to be read before `decodeAudioData`, which detaches the buffer and leaves it
      // with a length of 0.
      const size = bytes.byteLength;
      // The context's own length of one sample doesn't matter: decoding returns the whole sound.
      // It rejects when there is no sound to decode, so a silent file fails the test here.
      const sound = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes);
      return { size, duration: video.duration, sound: sound.duration, seekable: video.seekable.end(0) };
    });

test('what one says and films is heard and seen on the other side', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);

  for (const count of [1, 2]) {
    const finger = await hold(hers);
    // `atLeast(1)` accepts 0:01 up to 0:59 and refuses 0:00, so a slow machine that looks late
    // still passes.
    await expect(timer(hers)).toHaveText(atLeast(1));
    if (count === 1) await expect(his.getByText('записывает аудио')).toBeVisible();
    await finger.leave();
    await expect(voices(his)).toHaveCount(count);
  }
  // The second voice message plays after the first.
  await voices(his).first().click();
  await expect(his.getByRole('button', { name: 'Пауза' })).toBeVisible();
  await expect(voices(his).first()).toBeVisible();
  // `voices` finds buttons by their name, and a message that shows «Пауза» isn't among them. The
  // count is 2 again only when both messages offer to be played.
  await expect(voices(his)).toHaveCount(2);

  // A short click switches the button from voice to video, which is why the next `hold` looks for
  // it under another name.
  await hers.getByRole('button', { name: 'Записать голосовое' }).click();
  await expect(anya.getByText('Удерживайте для записи видеосообщения')).toBeVisible();
  const finger = await hold(hers, 'Записать видеосообщение');
  await expect(timer(hers)).toBeVisible();
  // Sliding up locks the recording, so it goes on after the button is released.
  await finger.slide(0, -95);
  await finger.leave();
  await expect(hers.getByText('Нажмите ➤, чтобы отправить')).toBeVisible();
  // The finger is already up, so a timer that still reaches 0:02 shows that the recording is
  // running by itself.
  await expect(timer(hers)).toHaveText(atLeast(2));
  await hers.getByRole('button', { name: 'Отправить' }).click();

  const note = his.getByRole('button', { name: 'Видеосообщение' }).last();
  await expect(note).toBeVisible();
  const { duration, seekable } = await newestVideo(his);
  expect(duration).toBeGreaterThan(1);
  // The player can jump to any point only if the seekable range reaches the very end.
  expect(seekable).toBe(duration);
  await note.click();
  await expect.poll(() => note.locator('video').evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(0.5);
});

/** Lets the test decide when the microphone opens, and notes whether it is open. */
const guardMicrophone = (page: Page) =>
  page.evaluate(() => {
    const devices = navigator.mediaDevices;
    // Without `bind`, the browser would refuse the call, because `getUserMedia` needs its
    // `MediaDevices` object as `this`.
    const ask = devices.getUserMedia.bind(devices);
    const streams: MediaStream[] = [];
    // All requests wait for this one promise. After the first `agree()`, later requests open the
    // microphone without delay.
    const agreed = new Promise((resolve) => Object.assign(window, { asked: false, agree: resolve }));
    devices.getUserMedia = async (wanted) => {
      Object.assign(window, { asked: true });
      await agreed;
      const stream = await ask(wanted);
      streams.push(stream);
      return stream;
    };
    // A stream counts as open while at least one of its tracks is live; stopping a track turns its
    // state into "ended".
    const open = () => streams.filter((stream) => stream.getTracks().some(({ readyState }) => readyState === 'live')).length;
    // The pair is the number of streams handed out and the number still open: [1, 0] means that
    // one was opened and has been stopped.
    Object.assign(window, { opened: () => [streams.length, open()] });
  });

test('nothing is sent that was not meant', async ({ signIn }) => {
  const page = await signIn('anya');
  const chat = await openTalk(page, 'Илья Кравцов');
  await guardMicrophone(page);
  const opened = () => page.evaluate('opened()');

  // The button is released while the request for the microphone is still pending. The stream comes
  // when nobody holds the button any more, so it must be stopped at once, and no timer may appear.
  const asked = await hold(chat);
  await expect.poll(() => page.evaluate('asked')).toBe(true);
  await asked.leave();
  await page.evaluate('agree()');
  await expect.poll(opened).toEqual([1, 0]);
  await expect(timer(chat)).toBeHidden();

  const away = await hold(chat);
  await expect(timer(chat)).toHaveText(atLeast(1));
  await away.slide(-125, 0);
  // This is checked before the release: sliding left alone discards the recording, and letting go
  // afterwards must not send it.
  await expect(timer(chat)).toBeHidden();
  await away.leave();

  const kept = await hold(chat);
  await expect(timer(chat)).toBeVisible();
  await kept.slide(0, -95);
  await kept.leave();
  await expect(timer(chat)).toHaveText(atLeast(1));
  // Going back asks first, since the recording would be lost.
  await page.keyboard.press('Escape');
  await page.getByRole('dialog', { name: 'Удалить запись?' }).getByRole('button', { name: 'Удалить' }).click();
  await expect(timer(chat)).toBeHidden();
  await expect(chat).toBeVisible();

  // Three presses opened three streams: one released too early, one slid away and one deleted.
  // None of them may keep the microphone on.
  await expect.poll(opened).toEqual([3, 0]);
  await expect(voices(chat)).toHaveCount(0);
  await expect(chat.getByRole('button', { name: 'Записать голосовое' })).toBeVisible();
});

test('a large video arrives smaller, with its length and its sound', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  const film = await readFile(join(import.meta.dirname, '../service/messages/seed/train.webm'));
  // A WebM "Void" element, which players skip, makes the file large.
  const padding = Buffer.alloc(8 * 1024 ** 2);
  padding[0] = 0xec;
  // The size field takes four bytes, and its leading 1 bit marks that width. The element's own
  // header is 5 bytes (one for the kind, four for the size), so 8388608 - 5 = 8388603 bytes of
  // content are declared, written as 0x107FFFFB. A wrong size would make the file end inside or
  // after the element.
  padding.writeUInt32BE(0x10000000 + padding.length - 5, 1);

  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  // The wait has to start before the click, or the event could pass unnoticed.
  const choosing = anya.waitForEvent('filechooser');
  await anya.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Галерея' }).click();
  const file = test.info().outputPath('train.webm');
  await writeFile(file, Buffer.concat([film, padding]));
  await (await choosing).setFiles(file);
  await hers.getByRole('button', { name: 'Отправить' }).click();
  await expect(anya.getByText(/Сжатие видео… \d+%/)).toBeVisible();
  await expect(anya.getByText(/Видео сжато: 8\.1 МБ →/)).toBeVisible({ timeout: 30_000 });

  await expect(his.getByRole('button', { name: 'Видео 0:06' })).toBeVisible();
  const { size, duration, sound, seekable } = await newestVideo(his);
  // The padding alone is 8 MB, so a result below 4 MB can't contain it any more.
  expect(size).toBeLessThan(4 * 1024 ** 2);
  expect(Math.abs(duration - 6)).toBeLessThan(1);
  expect(Math.abs(sound - 6)).toBeLessThan(1);
  expect(seekable).toBe(duration);
});
