/*
 * Plays the server and the user against a group call's shared video and checks both directions: a
 * watch state put on the bus must move the player, and what the user does in the player must leave
 * as a `watch:ctl` message. Media elements in a real browser do the playing, in real time, while
 * `Date` and the timers are fake and move only when a test or `vi.waitFor` advances them. The
 * usual order is to enter a call, tell it a state, wait until the player is there, let the grace
 * period pass with `obeyed`, act as the user, then count the reports.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Me, ServerFrames, WatchState } from '#common/types';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { GroupCall } from '../group/call';
import { openScreen } from '../group/screen';
import { ytId } from './pick';

/**
 * The user of this device: `state.me` is set to her before each test, so a state sent `by` her
 * confirms her own action, and one by Boris is somebody else's.
 */
const anya = { id: 7, name: 'Аня' } as Me;
const boris = { id: 8, name: 'Борис' };

/** A silent WAV file of 100 seconds. */
function silence(): string {
  // One byte a sample and one channel, so 100 s take 100 * 8000 = 800000 bytes.
  const rate = 8000;
  const size = 100 * rate;
  const head = new DataView(new ArrayBuffer(44));
  const words = [0x52494646, 36 + size, 0x57415645, 0x666d7420, 16, 0x10001, rate, rate, 0x80001, 0x64617461, size];
  const texts = new Set([0, 2, 3, 9]);
  // The words at 0, 2, 3 and 9 are text tags and go in big-endian to keep their letters in order;
  // WAV wants the numbers little-endian.
  for (const [at, word] of words.entries()) head.setUint32(at * 4, word, !texts.has(at));
  // In 8-bit WAV samples are unsigned, so silence is the middle value 128 and not 0.
  return URL.createObjectURL(new Blob([head, new Uint8Array(size).fill(128)], { type: 'audio/wav' }));
}
const src = silence();

/**
 * Paused at 50 s unless `more` says otherwise. `at` is read anew on each call, so it follows the
 * fake clock.
 */
const film = (more: Partial<WatchState> = {}): WatchState => {
  return { id: 'a', kind: 'file', src, title: 'Хребет', playing: false, pos: 50, at: Date.now(), ...more };
};
/**
 * Stands in for the server's broadcast. `now` is the server's clock at sending; `more` can replace
 * it and add who acted.
 */
const tell = (watch: WatchState | null, more: Partial<ServerFrames['watch:state']> = {}) =>
  bus.emit('ws:watch:state', { chat_id: 3, watch, now: Date.now(), ...more });

const player = () => $<HTMLVideoElement>('.watch-player > video')!;
/**
 * Waits for a running seek to end before it compares. The tolerance of 1.5 s leaves room for a
 * playing video that moves on between tries.
 */
const isAt = (place: number, playing: boolean) =>
  vi.waitFor(() => {
    expect(player().seeking).toBe(false);
    expect(player().paused).toBe(!playing);
    expect(Math.abs(player().currentTime - place)).toBeLessThan(1.5);
  });
const toasts = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent);

/**
 * Nothing reaches the network. The spy is shared by all tests, so `beforeEach` clears its calls
 * but keeps the empty implementation.
 */
const sent = vi.spyOn(socket, 'send').mockImplementation(() => {});
const reports = () => sent.mock.calls.filter(([t]) => t === 'watch:ctl').map(([, d]) => d as unknown as { playing: boolean; pos: number });
/** Waits until events of the player count as the user's again. */
const obeyed = () => vi.advanceTimersByTime(900);

/**
 * The call ends with the test even if an expectation fails, so its timers and bus listeners don't
 * act in the next one.
 */
function enter(viewer = false): GroupCall {
  const call = new GroupCall({ id: 3, title: 'Поход' }, viewer ? 'stream' : 'call', viewer);
  onTestFinished(() => call.end(false));
  openScreen(call);
  return call;
}

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = anya;
  sent.mockClear();
  // Has to come before `enter`, or the call would start real timers that `advanceTimersByTime`
  // can't move. Only the named functions are faked; promises and media events stay real.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'], now: Date.now() });
  onTestFinished(() => void vi.useRealTimers());
});

const LINK = 'https://www.youtube.com/';
// A bare id needs all 11 characters, so the one with 10 fails. Links may stand inside other text
// and have capitals in the host, but a host that merely ends in the right letters is refused.
test.each([
  ['dQw4w9WgXcQ', 'dQw4w9WgXcQ'],
  ['dQw4w9WgXc', undefined],
  [' https://youtu.be/dQw4w9WgXcQ?t=5 ', 'dQw4w9WgXcQ'],
  [`${LINK}watch?v=dQw4w9WgXcQ`, 'dQw4w9WgXcQ'],
  ['Https://m.YouTube.com/watch?list=a&v=dQw4w9WgXcQ&t=1', 'dQw4w9WgXcQ'],
  [`${LINK}shorts/dQw4w9WgXcQ`, 'dQw4w9WgXcQ'],
  [`Смотри: ${LINK}live/dQw4w9WgXcQ`, 'dQw4w9WgXcQ'],
  [`${LINK}@channel`, undefined],
  ['https://notyoutube.com/watch?v=dQw4w9WgXcQ', undefined],
  ['https://example.org/film.mp4', undefined],
])('"%s" is the video %s', (text, id) => expect(ytId(text)).toBe(id));

test('the player goes where everybody is, and small differences are left alone', async () => {
  const call = enter();
  // The video was at 50 s ten seconds ago and has been playing since, so whoever joins has to land
  // at 60.
  bus.emit('ws:gcall:joined', {
    chat_id: 3,
    mode: 'call',
    participants: [],
    watch: film({ playing: true, at: Date.now() - 10_000 }),
    now: Date.now(),
  });
  await isAt(60, true);
  expect([call.watch?.title, toasts()]).toEqual(['Хребет', []]);
  tell(film({ pos: 60 }));
  await isAt(60, false);
  // Sets up the two gaps that follow: from 70 to 69 is 1 s and stays, from 70 to 67 is 3 s and is
  // corrected.
  player().currentTime = 70;
  await isAt(70, false);
  tell(film({ pos: 69 }));
  expect(player().currentTime).toBe(70);
  tell(film({ pos: 67 }));
  await isAt(67, false);
  // The clock of this device is an hour slow.
  const at = Date.now() + 3_600_000;
  // The time played is `now` minus `at`, both by the server's clock: 5 s, so 10 becomes 15.
  // Measured with this device's clock, the start would lie an hour ahead.
  tell(film({ pos: 10, playing: true, at }), { now: at + 5000 });
  await isAt(15, true);
  // For somebody who joins late, the video is over and must not start again.
  tell(film({ pos: 90, playing: true, at: Date.now() - 60_000 }));
  // 90 + 60 = 150 s is past the end at 100. The 8 s afterwards give a repeated correction time to
  // restart the video, which it must not do.
  await vi.waitFor(() => expect(player().ended).toBe(true));
  vi.advanceTimersByTime(8000);
  expect([player().ended, reports()]).toEqual([true, []]);
});

test('what the user does in the player goes to all; what the stage does there goes to nobody', async () => {
  enter();
  tell(film());
  await isAt(50, false);
  obeyed();
  await player().play();
  // Starting and seeking follow each other closely, so they are expected as one report with the
  // final state, not as two.
  player().currentTime = 20;
  await isAt(20, true);
  vi.advanceTimersByTime(300);
  expect(reports()).toEqual([{ chat_id: 3, id: 'a', playing: true, pos: expect.closeTo(20, 0) }]);

  // Others acted before the user did: that doesn't undo the user's action, which waits for its own confirmation.
  tell(film({ pos: 80 }), { by: boris });
  // Boris's pause at 80 came before the server confirmed the user's report, so it is passed over.
  // After the confirmation the same order is obeyed.
  expect(player().paused).toBe(false);
  tell(film(reports()[0]), { by: anya });
  tell(film({ pos: 80 }), { by: boris });
  await isAt(80, false);

  // A slow seek of the player isn't an action of the user.
  obeyed();
  // The fake clock jumps ahead at once while the element still seeks in real time, so the events
  // of the seek can arrive after the grace period.
  tell(film({ pos: 5 }), { by: boris });
  vi.advanceTimersByTime(1000);
  await isAt(5, false);
  vi.advanceTimersByTime(1000);
  expect(reports()).toHaveLength(1);

  // Neither a phone that pauses a hidden page nor a removed player counts as the user.
  tell(film({ pos: 5, playing: true }));
  await isAt(5, true);
  obeyed();
  // The pause must look like the browser's own, made while the page is hidden: no report, and
  // playback resumes when the page is visible again.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  player().pause();
  await isAt(5, false);
  vi.advanceTimersByTime(300);
  hidden.mockRestore();
  document.dispatchEvent(new Event('visibilitychange'));
  await isAt(5, true);
  obeyed();
  // Kept because `player()` finds nothing once the video is taken away, and the old element must
  // not go on sounding.
  const old = player();
  tell(null, { by: boris });
  expect(old.paused).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(reports()).toHaveLength(1);
  expect([toasts().at(-1), player()]).toEqual(['Борис остановил(а) совместный просмотр', null]);
});

test('a tap right after the others have done something counts as well', async () => {
  enter();
  tell(film({ playing: true }));
  await isAt(50, true);
  obeyed();
  tell(film(), { by: boris });
  await isAt(50, false);
  // No `obeyed()` before this: the tap falls into the time in which the player's events are still
  // put down to Boris's order.
  await player().play();
  await isAt(50, true);
  // The player fires its events some time after the tap.
  const told = (expected: object[]) =>
    vi.waitFor(() => {
      vi.advanceTimersByTime(200);
      expect(reports()).toMatchObject(expected);
    });
  await told([{ playing: true }]);
  tell(film({ ...reports()[0], at: Date.now() }), { by: anya });

  tell(film({ pos: 80 }), { by: boris });
  await isAt(80, false);
  player().currentTime = 20;
  await isAt(20, false);
  await told([{ playing: true }, { playing: false, pos: 20 }]);
});

test('a browser that wants a tap first gets one', async () => {
  enter();
  // Browsers refuse playback without a user gesture with exactly this error.
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValue(new DOMException('', 'NotAllowedError'));
  tell(film({ playing: true }), { action: 'start', by: boris });
  const tap = await vi.waitFor(() => $('.watch-tap') ?? Promise.reject(new Error('no tap')));
  expect(toasts()).toEqual(['🎬 Борис включил(а): Хребет']);
  // The real `play` has to be back before the click, which is what starts the video.
  play.mockRestore();
  tap!.click();
  await isAt(50, true);
  expect($('.watch-tap')).toBeNull();
});

test('whoever only watches a stream decides nothing for the others', async () => {
  enter(true);
  tell(film({ playing: true }));
  await isAt(50, true);
  obeyed();
  // A viewer's pause works on their own player but isn't reported, and no button to stop the video
  // for all is offered.
  player().pause();
  await isAt(50, false);
  vi.advanceTimersByTime(300);
  expect([reports(), $('[data-watch="stop"]')]).toEqual([[], null]);
});

test('only the id of a video gets into the address of its site', () => {
  enter();
  tell(film({ kind: 'yt', src: 'dQw4w9WgXcQ' }));
  expect($<HTMLIFrameElement>('.watch-player > iframe')!.src).toMatch(/^https:\/\/www\.youtube-nocookie\.com\/embed\/dQw4w9WgXcQ\?/);
  // The frame has sent no message for 12 s, which counts as a site that can't be reached.
  vi.advanceTimersByTime(12_000);
  expect($('.watch-note')!.textContent).toContain('YouTube недоступен в вашей сети');
  // This text isn't a video id, so no frame may be built from it; a note takes its place.
  tell(film({ id: 'b', kind: 'yt', src: '../evil?x' }));
  expect([$('.watch-player > iframe'), $('.watch-note')!.textContent]).toEqual([null, 'Это видео не удалось открыть']);
});

test('the player of the video site is driven by messages, and only what the user does there goes to all', () => {
  enter();
  tell(film({ kind: 'yt', src: 'dQw4w9WgXcQ', playing: true }), { by: boris });
  // A `MessageEvent` accepts only a window, a port or a service worker as its source, so a port
  // plays the frame's window.
  const { port1: site } = new MessageChannel();
  const orders: string[] = [];
  site.postMessage = (data: string) => {
    const { event, func, args = [] } = JSON.parse(data);
    // Records the command and its first argument, rounded, such as "seekTo 54".
    orders.push([func ?? event, ...args.slice(0, 1).map(Math.round)].join(' '));
  };
  Object.defineProperty($('.watch-player > iframe')!, 'contentWindow', { value: site });
  const says = (info: object, origin = 'https://www.youtube-nocookie.com') =>
    dispatchEvent(new MessageEvent('message', { source: site, origin, data: JSON.stringify({ event: 'infoDelivery', info }) }));
  const [OVER, PLAYS, PAUSED, LOADS] = [0, 1, 2, 3];

  vi.advanceTimersByTime(250);
  says({ currentTime: 50, playerState: -1, duration: 600 });
  says({ currentTime: 50, playerState: LOADS });
  expect(orders).toEqual(['listening']);
  // On a slow line the player starts late and is corrected later. Messages from other origins are ignored.
  vi.advanceTimersByTime(3000);
  says({ currentTime: 50, playerState: PLAYS });
  says({ playerState: PAUSED }, 'https://example.org');
  // 250 + 3000 + 1000 ms have passed since the video was at 50, so the correction goes to 54.25,
  // recorded as 54.
  vi.advanceTimersByTime(1000);
  expect(orders).toEqual(['listening', 'seekTo 54']);
  vi.advanceTimersByTime(2000);
  says({ currentTime: 54, playerState: LOADS });
  says({ playerState: PLAYS });
  vi.advanceTimersByTime(300);
  expect(reports()).toEqual([]);

  // A jump from about 57 to 300 can't come from playing, so it counts as the user's seek.
  says({ currentTime: 300 });
  vi.advanceTimersByTime(300);
  says({ currentTime: 300, playerState: PAUSED });
  vi.advanceTimersByTime(300);
  expect(reports()).toMatchObject([
    { playing: true, pos: expect.closeTo(300, 0) },
    { playing: false, pos: 300 },
  ]);
  tell(film({ kind: 'yt', playing: false, pos: 300 }), { by: anya });
  tell(film({ kind: 'yt', playing: true, pos: 300, at: Date.now() }), { by: boris });
  // The player already stands at 300, so Boris's start needs no second seek.
  expect(orders.slice(2)).toEqual(['playVideo']);
  says({ playerState: PLAYS });
  // Reaching the end stops the player too, but that isn't a pause by the user, so there are still
  // two reports.
  says({ currentTime: 600, playerState: OVER });
  vi.advanceTimersByTime(300);
  expect(reports()).toHaveLength(2);
});
