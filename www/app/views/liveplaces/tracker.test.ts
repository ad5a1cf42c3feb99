/*
 * Tests the tracker with a geolocation and a clock under their control. `be` moves the clock on
 * and reports a position to the callback that the tracker registered, and `told` takes out the
 * requests this has caused. The tracker keeps its state in its module, which all these tests
 * share, so each has to leave it without tracked places.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { notePlace, placesFromHere } from '#core/messages/liveplaces';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { resumeLive, track, untrack } from './tracker';

/**
 * The callback of the running watch. Undefined means that the page itself isn't following the
 * device.
 */
let tell: PositionCallback | undefined;
const clearWatch = vi.fn(() => {
  tell = undefined;
});
vi.spyOn(navigator.geolocation, 'watchPosition').mockImplementation((found) => {
  tell = found;
  return 1;
});
vi.spyOn(navigator.geolocation, 'clearWatch').mockImplementation(clearWatch);

let now = Date.now();
const be = (latitude: number, later = 0) => {
  now += later;
  tell?.({ coords: { latitude, longitude: 30, accuracy: 5, heading: null } } as GeolocationPosition);
};
/** The positions sent since the last call, with their messages. */
const told = () =>
  service.open.splice(0).map(({ path, body, ...request }) => ({ to: Number(path.split('/')[3]), lat: body?.lat, ...request }));

beforeEach(() => {
  vi.spyOn(Date, 'now').mockImplementation(() => now);
  state.me = { id: 1, name: 'Я' };
  // The time of the last send outlives a test. A minute is well over the 5 seconds of spacing, so
  // the first position of the next test isn't held back.
  now += 60_000;
});
afterEach(() => {
  // Untracking the last tracked place also clears the watch and the last position, so the next
  // test begins its own.
  for (const id of placesFromHere()) untrack(id);
  delete window.QuorvexNative;
  service.open = [];
});

test('positions go out every five seconds at most, to each place until it ends', async () => {
  track(7, now + 20_000);
  track(8, now + 600_000);
  be(1);
  // Only 3 seconds after the first position, so it is held back: both requests below carry
  // latitude 1.
  be(2, 3000);
  expect(told().map(({ to, lat }) => [to, lat])).toEqual([
    [7, 1],
    [8, 1],
  ]);
  // Now 6 seconds after the last send, so this one goes out.
  be(3, 3000);
  const [seven] = told();
  expect([seven.to, seven.lat]).toEqual([7, 3]);
  // The sharing was ended on another device.
  seven.answer({ error: 'Закончилась' }, 410);
  await until(() => expect(placesFromHere()).toEqual([8]));
  be(4, 6000);
  expect(told().map(({ to }) => to)).toEqual([8]);
  // 612 seconds after the start, place 8 is past its end at 600. It is dropped instead of sent to,
  // and as it was the last one, the watch is cleared.
  be(5, 600_000);
  expect([told(), placesFromHere(), clearWatch.mock.calls.length]).toEqual([[], [], 1]);
});

test('a place whose message has got another number goes on under that one, also after a restart', async () => {
  track(7, now + 600_000);
  be(1);
  // The answer names 90 where 7 was asked for, so the tracker takes up 90 with the same end and
  // then drops 7.
  told()[0].answer({ id: 90 });
  await until(() => expect(placesFromHere()).toEqual([90]));
  be(2, 6000);
  expect(told().map(({ to }) => to)).toEqual([90]);
});

test('the native side takes over what it can, and the page then sends nothing', () => {
  const startLiveLocation = vi.fn();
  window.QuorvexNative = { startLiveLocation };
  track(7, now + 1000);
  // Id and end are handed over as strings. The place is noted as begun here, yet no watch is
  // started.
  expect([startLiveLocation.mock.calls, tell, placesFromHere()]).toEqual([[['7', String(now + 1000)]], undefined, [7]]);
  startLiveLocation.mockImplementation(() => {
    throw new Error('No permission');
  });
  // The native call now throws, so the page has to follow the device itself.
  track(8, now + 1000);
  expect(tell).toBeDefined();
});

test('a start goes on only with what this account has begun on this device', async () => {
  for (const id of [7, 8]) notePlace(id);
  state.me = { id: 2, name: 'Другая' };
  notePlace(9);
  state.me = { id: 1, name: 'Я' };
  const resumed = resumeLive();
  // Of the places noted here, 8 is no longer running and 9 was noted by the other account. 10
  // runs, but was never noted on this device. That leaves 7.
  const running = [7, 9, 10].map((id) => ({ id, until: now + 60_000 }));
  (await service.next('GET /api/me/live-locations')).answer({ list: running });
  await resumed;
  be(1);
  expect([told().map(({ to }) => to), placesFromHere()]).toEqual([[7], [7]]);
});
