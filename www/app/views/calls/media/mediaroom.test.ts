/*
 * Loads the `livekit-client` code through `mediaClient` and checks that a connection to a local
 * port is rejected with a message that isn't empty.
 */
import { expect, test, vi } from 'vitest';
import { mediaClient, type RoomEvents } from './mediaroom';

const events = (): RoomEvents => ({
  came: vi.fn(),
  left: vi.fn(),
  onTrack: vi.fn(),
  gone: vi.fn(),
  muted: vi.fn(),
  speaking: vi.fn(),
  allowed: vi.fn(),
  lost: vi.fn(),
});

test('the media server’s client loads when it is needed, and says why it can’t get there', async () => {
  const room = (await mediaClient.load())(events());
  await expect(room.connect('ws://127.0.0.1:9', 'token')).rejects.toThrow(/./);
  room.close();
});
