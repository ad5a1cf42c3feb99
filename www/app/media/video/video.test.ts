/*
 * Tests shrinking and cutting with real recordings in a browser. One clip of 3 seconds serves
 * every test, and its brightness and tone show whether the right part, length and sound survived.
 * Spies on the page and on video elements imitate slow starts, frozen pictures and hidden pages.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { videoMeta } from '#kit/files';
import { compressVideo } from './compress';
import { brightness, loudness, sampleClip } from './sampleclip';
import { trimVideo } from './trim';

let clip: Blob;
beforeAll(async () => {
  clip = await sampleClip(3);
});

/** The same video, made larger by bytes that players skip. */
function padded(video: Blob, bytes: number): Blob {
  const size = new DataView(new ArrayBuffer(8));
  // Writes a WebM filler element: its mark 0xec, then its length in 8 bytes, whose leading 1 bit
  // tells that there are 8. For 8 MiB they are 01 00 00 00 00 80 00 00.
  size.setBigUint64(0, BigInt(bytes) | (1n << 56n));
  return new Blob([video, new Uint8Array([0xec]), size, new Uint8Array(bytes)], { type: video.type });
}

const hide = (hidden: boolean): void => {
  // The value has to change before the event, because listeners read `document.hidden` when it
  // arrives.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(hidden);
  document.dispatchEvent(new Event('visibilitychange'));
};

afterEach(() => vi.restoreAllMocks());

test('a large video gets smaller and keeps its length and its sound', async () => {
  const told: number[] = [];
  // With the filler, the file exceeds the default `minSize` of 6 MiB, so the work isn't skipped.
  const small = await compressVideo(padded(clip, 8 * 1024 ** 2), (fraction) => told.push(fraction), { maxSide: 100 });
  expect(small!.size).toBeLessThan(1024 ** 2);
  const { w, h, duration } = await videoMeta(small!);
  // 160 × 90 is scaled by 100 / 160. The height of 56.25 becomes 56, the nearest even number.
  expect([w, h]).toEqual([100, 56]);
  expect(Math.abs(duration - 3)).toBeLessThan(0.7);
  expect(await loudness(small!)).toBeGreaterThan(0.2);
  expect(Math.abs((await brightness(small!, 2)) - 2 / 3)).toBeLessThan(0.15);
  expect(told.at(-1)).toBe(1);
  // Progress must never go back.
  expect(told).toEqual(told.toSorted());
});

test('a video that is slow to begin gets no longer by it', async () => {
  const { play } = HTMLMediaElement.prototype;
  // Playback begins 1.5 seconds late. The recorder rests until `playing`, so the result should
  // last 3 seconds and not 4.5.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    await new Promise((begin) => setTimeout(begin, 1500));
    return play.call(this);
  });
  const small = await compressVideo(padded(clip, 8 * 1024 ** 2), null, { maxSide: 100 });
  expect(Math.abs((await videoMeta(small!)).duration - 3)).toBeLessThan(0.7);
});

test('a video that needs no shrinking, is too long or none at all stays as it is', async () => {
  expect(await compressVideo(clip)).toBeNull();
  // A `minSize` of 0 rules out the size as the reason, which leaves the duration.
  expect(await compressVideo(clip, null, { minSize: 0, maxDuration: 1 })).toBeNull();
  expect(await compressVideo(new Blob(['text'], { type: 'video/webm' }), null, { minSize: 0 })).toBeNull();
});

test('a video whose picture stands still while its sound goes on is sent as it was', async () => {
  const next = HTMLVideoElement.prototype.requestVideoFrameCallback;
  vi.spyOn(HTMLVideoElement.prototype, 'requestVideoFrameCallback').mockImplementation(function (this: HTMLVideoElement, run) {
    // Frames stop being reported after about 1 second while playback goes on. The last time seen
    // is then some 2 seconds before the end, more than `STANDS` allows.
    return this.currentTime < 1 ? next.call(this, run) : 0;
  });
  expect(await compressVideo(padded(clip, 8 * 1024 ** 2), null, { maxSide: 100 })).toBeNull();
});

test('a hidden page draws nothing: shrinking gives up, cutting waits', async () => {
  const small = compressVideo(padded(clip, 8 * 1024 ** 2), (fraction) => fraction > 0.1 && hide(true));
  expect(await small).toBeNull();

  hide(false);
  let paused = false;
  const cut = await trimVideo(new File([clip], 'a.webm'), 0, 2, (fraction) => {
    // Hides the page just once, at 40 percent of the cut. The wait of 1.5 seconds must not show up
    // in its length.
    if (paused || fraction < 0.4) return;
    paused = true;
    hide(true);
    setTimeout(hide, 1500, false);
  });
  expect(Math.abs((await videoMeta(cut)).duration - 2)).toBeLessThan(0.7);
});

test('a cut begins with the picture at its start', async () => {
  const cut = await trimVideo(new File([clip], 'Наш поход.2.mov'), 1.5, 2.5);
  // Only the last ending is replaced, and the type follows the recording, not the source.
  expect([cut.name, cut.type]).toEqual(['Наш поход.2-cut.webm', 'video/webm']);
  expect(Math.abs((await videoMeta(cut)).duration - 1)).toBeLessThan(0.5);
  // The clip is half bright at 1.5 of 3 seconds. A darker picture would mean that recording began
  // before the seek was done.
  expect(Math.abs((await brightness(cut, 0)) - 0.5)).toBeLessThan(0.1);
  expect(await loudness(cut)).toBeGreaterThan(0.2);
});

test('a video whose sound is out of reach is not made smaller, but can be cut', async () => {
  // Creating the context now throws, so there are no sound tracks. Only shrinking treats that as a
  // reason to give up.
  vi.stubGlobal('AudioContext', undefined);
  expect(await compressVideo(clip, null, { minSize: 0 })).toBeNull();
  const cut = await trimVideo(new File([clip], 'a.webm'), 0, 1);
  expect((await videoMeta(cut)).duration).toBeGreaterThan(0.5);
  // `restoreAllMocks` is for spies, so the global is put back here.
  vi.unstubAllGlobals();
});

test('what is no video, and a change of mind, end a cut', async () => {
  await expect(trimVideo(new File(['text'], 'a.mp4'), 0, 1)).rejects.toThrow('Не удалось открыть видео');
  const life = new AbortController();
  // Aborts at the first report of progress, when recording is already under way.
  const cut = trimVideo(new File([clip], 'a.webm'), 0, 2, () => life.abort(), life.signal);
  await expect(cut).rejects.toThrow(expect.objectContaining({ name: 'AbortError' }));
});
