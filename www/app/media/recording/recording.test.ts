/*
 * Runs the recorders against the browser's real media devices and reads the results back with
 * `videoMeta`, so it needs a microphone and a camera, and the waits take real time. `normalize`
 * and `seekable` are also tested alone, with given levels and with files. The tests of devices end
 * by counting live tracks, since a recorder must release them however it ends.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { videoMeta } from '#kit/files';
import unmarked from './samples/unmarked.webm?url';
import { VideoNoteRecorder } from './videonote';
import { normalize, VoiceRecorder } from './voice';
import { seekable } from './webm';

afterEach(() => vi.restoreAllMocks());

// Four levels in two make steps of two: the peaks 0.5 and 0.25, divided by the loudest, give 1 and
// 0.5. Silence is divided by at least 0.01 and raised to 0.08, so 0.001 gives 0.1.
test.each<[levels: number[], n: number, shown: number[]]>([
  [[], 48, []],
  [[0, 0, 0], 2, [0.08, 0.08]],
  [[0.1, 0.5, 0.2, 0.25], 2, [1, 0.5]],
  [[0.2, 0.4], 4, [0.5, 0.5, 1, 1]],
  [[0.001], 1, [0.1]],
])('%o in %i levels: %o', (levels, n, shown) => expect(normalize(levels, n)).toEqual(shown));

const live = ({ stream }: { stream: MediaStream | null }) => stream!.getTracks().filter(({ readyState }) => readyState === 'live').length;

test('a voice recording knows its length and its levels; a pause is in neither', async () => {
  const recorder = new VoiceRecorder();
  await recorder.start();
  const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));
  await wait(1200);
  recorder.rec!.pause();
  const heard = recorder.samples.length;
  await wait(1000);
  expect(recorder.samples).toHaveLength(heard);
  recorder.rec!.resume();
  await wait(300);
  const { blob, duration, waveform } = (await recorder.stop())!;
  expect(blob.type).toBe('audio/webm');
  expect(duration).toBeGreaterThanOrEqual(2.5);
  expect(waveform).toHaveLength(48);
  // Holds only if the microphone hears something: below 0.01, the loudest level would stay under
  // 1.
  expect(Math.max(...waveform)).toBe(1);
  const length = (await videoMeta(blob)).duration;
  expect(length).toBeGreaterThan(1);
  // `duration` counts the pause of one second and the file doesn't. The remaining 0.3 s are
  // leeway.
  expect(length).toBeLessThan(duration - 0.7);
  expect(live(recorder)).toBe(0);
  expect(await recorder.stop()).toBeNull();
});

test('a round video is square and can be sought', async () => {
  const recorder = new VideoNoteRecorder();
  await recorder.start();
  await new Promise((done) => setTimeout(done, 1500));
  const { blob } = (await recorder.stop())!;
  const { w, h, duration } = await videoMeta(blob);
  expect(w).toBe(h);
  expect(duration).toBeGreaterThan(0.7);
  expect(live(recorder)).toBe(0);
});

test('whoever leaves while the permission is asked for leaves no device open', async () => {
  // Bound before the spy replaces it, or the mock would call itself.
  const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  let agree = () => {};
  const agreed = new Promise<void>((resolve) => {
    agree = resolve;
  });
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (devices) => {
    await agreed;
    return ask(devices);
  });
  const recorder = new VoiceRecorder();
  const started = recorder.start();
  // There is no stream to release yet. `cancel` leaves a flag, and `start` stops the tracks when
  // they arrive.
  recorder.cancel();
  agree();
  await expect(started).rejects.toThrow();
  expect(live(recorder)).toBe(0);
  expect(await recorder.stop()).toBeNull();
});

test('a microphone that is taken away leaves what it has recorded', async () => {
  const recorder = new VoiceRecorder();
  await recorder.start();
  await new Promise((done) => setTimeout(done, 600));
  const ended = new Promise((done) => recorder.rec!.addEventListener('stop', done));
  for (const track of recorder.stream!.getTracks()) track.stop();
  await ended;
  expect((await recorder.stop())!.blob.size).toBeGreaterThan(0);
});

test('a recording whose sizes have eight bytes and whose sounds have no marks gets its length and places to begin from', async () => {
  // Wrapped again to set the type, without which `seekable` would return it untouched.
  const recording = new Blob([await (await fetch(unmarked)).blob()], { type: 'audio/webm' });
  const whole = await seekable(recording);
  expect((await videoMeta(whole)).duration).toBeCloseTo(4.5, 0);
  // The new front is as long as the added bytes plus the old front, for which 400 bytes are
  // allowed.
  const added = new Uint8Array(await whole.arrayBuffer()).subarray(0, whole.size - recording.size + 400);
  const hex = [...added].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  // A cue has a time, a track and a cluster.
  expect(hex.match(/bb01000000000000..b301/g)).toHaveLength(3);
});

test('what is no recording stays as it is', async () => {
  // The type passes, but the second byte, 0x9d, announces 29 bytes of content where 15 follow, so
  // reading fails.
  const file = new Blob(['Не запись'], { type: 'video/webm' });
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(await seekable(file)).toBe(file);
});
