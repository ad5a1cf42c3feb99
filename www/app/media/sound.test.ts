/*
 * Checks who may be heard: `playAlone` with mere `pause` functions, then the lock with real audio
 * and video elements. The module keeps the current speaker and the lock for all tests, so the
 * second test has to unlock at its end.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { playAlone, Sound } from './sound';

test('one thing is heard at a time, in all windows of a browser', async () => {
  const [song, voice] = [{ pause: vi.fn() }, { pause: vi.fn() }];
  playAlone(song);
  playAlone(voice);
  playAlone(voice);
  expect([song.pause.mock.calls.length, voice.pause.mock.calls.length]).toEqual([1, 0]);

  // A channel never hears itself, but a second one in the same window does, and so acts as another
  // window.
  const other = new BroadcastChannel('sound');
  other.postMessage(null);
  await vi.waitFor(() => expect(voice.pause).toHaveBeenCalledOnce());
  other.close();
});

/** The address of half a second of silence: a header, and samples in the middle of their range. */
function silence(): string {
  const rate = 8000;
  const length = rate / 2;
  // Eleven words of four bytes make a header of 44 bytes. The size in it leaves out the first 8,
  // hence 36 + `length`.
  const header = [0x46464952, 36 + length, 0x45564157, 0x20746d66, 16, 0x10001, rate, rate, 0x80001, 0x61746164, length];
  return URL.createObjectURL(new Blob([new Uint32Array(header), new Uint8Array(length).fill(128)], { type: 'audio/wav' }));
}

test('beneath the lock of the application nobody is heard: not the voice message that plays, nor the next one, nor a film', async () => {
  const file = silence();
  const [first, next] = [new Sound(file), new Sound(file)];
  const film = document.createElement('video');
  film.src = file;
  film.loop = true;
  // The lock finds only videos within the document.
  document.body.append(film);
  onTestFinished(() => film.remove());
  await film.play();
  first.play();
  expect([first.playing, film.paused]).toEqual([true, false]);
  bus.emit('applock:shut');
  expect([first.playing, film.paused]).toEqual([false, true]);
  next.play();
  // The lock pauses it again after its `play` event, which can reject this promise.
  film.play().catch(ignore);
  await vi.waitFor(() => expect([next.playing, film.paused]).toEqual([false, true]));
  bus.emit('applock:opened');
  next.play();
  expect(next.playing).toBe(true);
});
