/*
 * Checks `reportListening` from outside: a plain object stands in for the player, `bus` events
 * drive it, and a stubbed `fetch` collects each request as path and body. Fake time steps over the
 * debounce of 1500 ms. The steps build on each other, because the reporter remembers the last
 * track and `splice(0)` empties the list after each check.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { setToken } from '#core/net/session';
import type { MusicPlayer } from './machine';
import { reportListening } from './reports';
import type { PlayerTrack } from './track';

afterEach(async () => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await setToken(null);
});

test('the service learns what is heard once it lasts, and nothing of a secret chat', async () => {
  await setToken('token');
  const sent: unknown[] = [];
  // Must be in place before the first event, as a play count is sent without delay.
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    sent.push([new URL(address, location.href).pathname, JSON.parse(String(body))]);
    return new Response('{}');
  });
  vi.useFakeTimers();
  const song: PlayerTrack = { trackId: 5, url: '/a', title: 'Орбита', performer: 'Кассиопея', duration: 9 };
  const stand = { playing: false, current: song as PlayerTrack | undefined };
  reportListening(stand as MusicPlayer);
  const turn = (playing: boolean, current = stand.current) => {
    Object.assign(stand, { playing, current });
    bus.emit('player:change');
  };

  bus.emit('player:track', song);
  // Three changes within the debounce end in one report.
  turn(true);
  turn(false);
  turn(true);
  await vi.advanceTimersByTimeAsync(1600);
  const heard = ['/api/me/now-playing', { title: 'Орбита', artist: 'Кассиопея', track_id: 5 }];
  expect(sent.splice(0)).toEqual([['/api/music/play/5', {}], heard]);

  // Another window has stopped playing.
  const [other, third] = [new BroadcastChannel('listening'), new BroadcastChannel('listening')];
  // `third` was opened after the reporter's channel, so once it hears the message, the reporter
  // has heard it too.
  const arrived = new Promise((resolve) => third.addEventListener('message', resolve));
  other.postMessage(null);
  await arrived;
  await vi.advanceTimersByTimeAsync(1600);
  expect(sent.splice(0)).toEqual([heard]);
  for (const channel of [other, third]) channel.close();
  // Leaving skips the debounce, so no time has to pass here.
  dispatchEvent(new Event('pagehide'));
  expect(sent.splice(0)).toEqual([['/api/me/now-playing', {}]]);

  // A secret track counts as silence, so the report is empty.
  turn(true, { ...song, trackId: undefined, msgId: 7, secret: true });
  await vi.advanceTimersByTimeAsync(1600);
  expect(sent.splice(0)).toEqual([['/api/me/now-playing', {}]]);

  await setToken(null);
  turn(true, song);
  await vi.advanceTimersByTimeAsync(1600);
  expect(sent).toEqual([]);
});
