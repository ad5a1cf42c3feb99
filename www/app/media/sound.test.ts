import { expect, test, vi } from 'vitest';
import { playAlone } from './sound';

test('one thing is heard at a time, in all windows of a browser', async () => {
  const [song, voice] = [{ pause: vi.fn() }, { pause: vi.fn() }];
  playAlone(song);
  playAlone(voice);
  playAlone(voice);
  expect([song.pause.mock.calls.length, voice.pause.mock.calls.length]).toEqual([1, 0]);

  const other = new BroadcastChannel('sound');
  other.postMessage(null);
  await vi.waitFor(() => expect(voice.pause).toHaveBeenCalledOnce());
  other.close();
});
