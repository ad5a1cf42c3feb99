import '../standin';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bus } from '../bus';
import type { Events } from '../events';
import { ls } from '../ls';
import { Line, service } from '../standin';
import { setToken } from './session';

let socket: typeof import('./socket').socket;
let events: string[];
let stop: AbortController;
/**
 * Never reset, so no two tests get the same module address and with it the old module's state.
 */
let visit = 0;

/** Loads the channel with these preferences, as a new page does. */
async function start(preference: 'auto' | 'ws' = 'auto'): Promise<void> {
  // Must come before the import, because the channel reads its preference once, while it loads.
  ls.set('rt_pref', preference);
  const path = `./socket.ts?${++visit}`;
  ({ socket } = (await import(/* @vite-ignore */ path)) as typeof import('./socket'));
  socket.open();
}

const typing = { chat_id: 1, kind: 'text' } as const;
const ring = { call_id: 'a' };
const end = { call_id: 'a', reason: 'hangup' };

/**
 * The async variant also lets promises run between timers, which the reconnecting code needs
 * because it awaits inside its timers.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const settle = () => pass(0);

beforeEach(() => {
  vi.useFakeTimers();
  // Makes the random factor of the pauses 0.6 + 0.8 * 0.5 = 1, so the tests can count on exact
  // times.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  // A mode remembered by an earlier test would make the next channel begin with polling.
  ls.del('rt_mode');
  Line.all = [];
  Object.assign(service, { open: [], log: [] });
  events = [];
  stop = new AbortController();
  for (const name of ['ws:open', 'ws:close', 'ws:earn', 'logout'] as const)
    bus.on(name, (payload: Events[typeof name]) => events.push([name, ...(payload ? [JSON.stringify(payload)] : [])].join(' ')), stop);
});

// Closing comes first, while the fake clock is still in place, so that the channel's pending
// reconnect and ping timers are cleared.
afterEach(() => {
  socket.close();
  stop.abort();
  vi.useRealTimers();
});

test('without an answer the pauses grow', async () => {
  await start('ws');
  const pauses: number[] = [];
  for (let before = Date.now(); pauses.length < 6; before = Date.now()) {
    const attempts = Line.all.length;
    Line.last.close();
    // Steps of 100 ms hit each expected pause exactly, since all of them are multiples of 100.
    while (Line.all.length === attempts) await pass(100);
    pauses.push(Date.now() - before);
  }
  // The pause is 800 * 2 ** attempts, so the fifth would be 12,800 and is cut to 10,000.
  expect(pauses).toEqual([800, 1600, 3200, 6400, 10_000, 10_000]);
});

test('where WebSockets never open, the device polls, and remembers it', async () => {
  await start();
  // The first try times out after 6000 ms, the pause takes 800, and the second try times out too.
  // Two failed opens switch to polling.
  await pass(6000 + 800 + 6000);
  expect(Line.all).toHaveLength(2);
  (await service.next('POST /rt/open')).answer({ sid: 'a' });
  (await service.next('GET /rt/poll?sid=a')).answer([{ t: 'earn', d: 1 }, { t: 'pong' }, { t: 'earn', d: 2 }]);
  (await service.next('GET /rt/poll?sid=a')).answer({}, 410);
  (await service.next('POST /rt/open')).answer({ sid: 'b' });
  await service.next('GET /rt/poll?sid=b');
  // A session that the service has forgotten is replaced without a `ws:close`, so two openings
  // follow each other.
  expect(events).toEqual(['ws:open', 'ws:earn 1', 'ws:earn 2', 'ws:open']);
  socket.close();
  await start();
  expect(socket.mode).toBe('poll');
});

test('a device that polls goes back to WebSockets once they last', async () => {
  ls.set('rt_mode', 'poll');
  await start();
  (await service.next('POST /rt/open')).answer({ sid: 'a' });
  await service.next('GET /rt/poll?sid=a');
  await pass(60_000);
  Line.last.accept();
  Line.last.close();
  // The closed trial is judged 15 s after it began. The next one waits twice the first 60 s.
  await pass(15_000 + 120_000);
  expect([Line.all.length, socket.mode]).toEqual([2, 'poll']);
  Line.last.accept();
  await pass(15_000);
  // The third line is the real connection: the trial is closed once it has lasted 15 s, and the
  // channel opens its own.
  expect([Line.all.length, socket.mode, ls.get('rt_mode')]).toEqual([3, 'ws', null]);
  Line.last.accept();
  expect(events).toEqual(['ws:open', 'ws:open']);
});

test('a poll that the device slept through is given up as soon as it wakes', async () => {
  ls.set('rt_mode', 'poll');
  await start();
  (await service.next('POST /rt/open')).answer({ sid: 'a' });
  await service.next('GET /rt/poll?sid=a');
  socket.reconnectNow();
  expect(service.open).toEqual([]);
  // Moves the clock without running any timers, as sleep does.
  vi.setSystemTime(Date.now() + 60_000);
  socket.reconnectNow();
  (await service.next('POST /rt/open')).answer({ sid: 'b' });
  await service.next('GET /rt/poll?sid=b');
  expect(events).toEqual(['ws:open', 'ws:open']);
});

test('a time without any network says nothing against WebSockets', async () => {
  await start();
  Line.last.close();
  await pass(800);
  Line.last.close();
  (await service.next('POST /rt/open')).fail();
  // The second pause is 800 * 2. The failed polling session was never open and `rt_mode` isn't
  // set, so the mode returns to WebSockets.
  await pass(1600);
  expect(Line.all).toHaveLength(3);
  Line.last.accept();
  expect(events).toEqual(['ws:open']);
  expect(ls.get('rt_mode')).toBeNull();
});

test('three short connections in a row are enough of them; a long one in between is not', async () => {
  await start();
  // The count of short connections goes 1, 2, 0, 1, 2. The one after the loop makes it 3, which
  // starts polling.
  for (const seconds of [1, 1, 20, 1, 1]) {
    Line.last.accept();
    await pass(seconds * 1000);
    Line.last.close();
    await pass(800);
  }
  expect(service.open).toEqual([]);
  Line.last.accept();
  Line.last.close();
  await pass(800);
  await service.next('POST /rt/open');
});

test('a silent connection is given up; any frame keeps it', async () => {
  await start();
  Line.last.accept();
  await pass(25_000);
  Line.last.push('earn', 1);
  // The ping at 20 s is settled by the frame at 25 s, so the check at 30 s passes.
  await pass(10_000);
  expect(socket.connected).toBe(true);
  // The ping at 40 s gets no sign of life, so the connection is dropped at 50 s.
  await pass(15_000);
  expect(socket.connected).toBe(false);
  expect(events).toEqual(['ws:open', 'ws:earn 1', 'ws:close']);
});

test('an abandoned connection has no say', async () => {
  await start();
  const old = Line.last;
  socket.reconnectNow();
  expect(Line.all).toHaveLength(2);
  // The handlers still run, but they do nothing because `ws` now holds another connection.
  old.accept();
  old.push('earn', 1);
  await pass(1000);
  expect(Line.all).toHaveLength(2);
  expect(events).toEqual([]);
  const late = Line.last;
  socket.close();
  late.accept();
  await pass(20_000);
  expect(Line.all).toHaveLength(2);
  expect(service.open).toEqual([]);
});

test('signals of calls wait for the connection, other frames do not', async () => {
  await start();
  socket.send('call:ringing', ring);
  socket.send('typing', typing);
  // This listener runs inside the `ws:open` event, before the waiting call signals are handed
  // over, so its frame comes first. The earlier typing frame is lost.
  bus.on('ws:open', () => socket.send('typing', typing), stop);
  Line.last.accept();
  expect(Line.last.sent).toEqual([
    { t: 'typing', d: typing },
    { t: 'call:ringing', d: ring },
  ]);
});

test('a device that polls sends one request after another, each until the service has it, and frames keep their order', async () => {
  ls.set('rt_mode', 'poll');
  await start();
  (await service.next('POST /rt/open')).answer({ sid: 'a' });
  await service.next('GET /rt/poll?sid=a');
  socket.send('typing', typing);
  const first = await service.next('POST /rt/send?sid=a&n=1');
  socket.send('call:ringing', ring);
  socket.send('call:end', end);
  await settle();
  expect([first.body, service.open]).toEqual([[{ t: 'typing', d: typing }], []]);
  first.answer({});
  const signals = [
    { t: 'call:ringing', d: ring },
    { t: 'call:end', d: end },
  ];
  // A broken request and a proxy's error page both leave delivery open, so the same frames are
  // expected again under the same number.
  for (const fails of ['fail', 'answerText'] as const) {
    const second = await service.next('POST /rt/send?sid=a&n=2');
    expect(second.body).toEqual(signals);
    if (fails === 'fail') second.fail();
    else second.answerText('<h1>Bad gateway</h1>', 502);
    await pass(2000);
  }
  // The service has restarted: call signals wait for the next session.
  (await service.next('POST /rt/send?sid=a&n=2')).answer({}, 410);
  (await service.next('POST /rt/open')).answer({ sid: 'b' });
  expect((await service.next('POST /rt/send?sid=b&n=1')).body).toEqual(signals);
  // The request that is on its way when the page ends may be aborted.
  socket.send('call:end', end);
  socket.close();
  expect((await service.next('POST /rt/send?sid=b&n=1')).body).toEqual(signals);
  expect((await service.next('POST /rt/send?sid=b')).body).toEqual([{ t: 'call:end', d: end }]);
});

test('a line that takes nothing any more counts as lost, and what it should have taken goes out over the next one', async () => {
  ls.set('rt_mode', 'poll');
  await start();
  (await service.next('POST /rt/open')).answer({ sid: 'a' });
  await service.next('GET /rt/poll?sid=a');
  socket.send('call:end', end);
  // After the fourth failure the session counts as lost, and its unsent call signals return to the
  // queue for the next one.
  for (let tries = 0; tries < 4; tries++) {
    (await service.next('POST /rt/send?sid=a&n=1')).fail();
    await pass(4000);
  }
  (await service.next('POST /rt/open')).answer({ sid: 'b' });
  expect((await service.next('POST /rt/send?sid=b')).body).toEqual([{ t: 'call:end', d: end }]);
  expect(events).toEqual(['ws:open', 'ws:close', 'ws:open']);
});

test('a refused session signs out, unless a new token has taken its place', async () => {
  void setToken('first');
  await start();
  Line.last.accept();
  void setToken('second');
  Line.last.push('error', 'unauthorized');
  await settle();
  expect(Line.last.address).toContain('token=second');
  Line.last.accept();
  // The connection was opened with the current token this time, so the refusal is final. The first
  // one only led to reconnecting, which emits no `ws:close`.
  Line.last.push('error', 'unauthorized');
  expect(events).toEqual(['ws:open', 'ws:open', 'logout']);
  // The token outlives this test in the shared session module, so it is cleared.
  void setToken(null);
});
