/*
 * Drives a real `MusicPlayer` whose surroundings are all fakes: the audio element, the clock, the
 * fetched copies and the connection. A test calls the player, fires events of the element or
 * passes time, and then compares title, source and flags. `said` collects the toasts and `begun`
 * the titles of started tracks. Promises are real, so `settle` must run before checking what
 * depends on an answer. Each test gets new objects, but the bus is shared, which is why its
 * listener ends with `life`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import { type More, MusicPlayer, type Sounding } from './machine';
import type { PlayerTrack } from './track';

/** An audio element that the test controls. */
class FakeAudio extends EventTarget implements Sounding {
  src = '';
  currentTime = 0;
  /**
   * Unknown, as before the metadata of a real element. The player then relies on the track's own
   * duration.
   */
  duration = Number.NaN;
  paused = true;
  ended = false;
  /**
   * The name of the error with which `play` rejects, or null to let it succeed.
   */
  refuse: string | null = null;
  async play() {
    this.ended = false;
    if (this.refuse) throw new DOMException('', this.refuse);
    // Like a real element, it doesn't fire `play` again while it is already playing.
    if (!this.paused) return;
    this.paused = false;
    this.fire('play');
  }
  pause() {
    if (this.paused) return;
    this.paused = true;
    this.fire('pause');
  }
  load() {}
  removeAttribute() {
    this.src = '';
  }
  fire(event: string) {
    this.dispatchEvent(new Event(event));
  }
  /**
   * Keeps the order of browsers: `pause` comes before `ended`, so the player's handler for `ended`
   * finds the element paused.
   */
  end() {
    this.ended = true;
    this.pause();
    this.fire('ended');
  }
}

/** A clock that the test sets. */
class FakeClock {
  private time = 0;
  private waiting: { at: number; run(): void; signal?: AbortSignal }[] = [];
  now = () => this.time;
  after = (ms: number, run: () => void, signal?: AbortSignal) => {
    const entry = { at: this.time + ms, run, signal };
    this.waiting.push(entry);
    return () => void this.waiting.splice(this.waiting.indexOf(entry), 1);
  };
  /**
   * Due entries leave the list before they run, so whatever they schedule waits for another
   * `pass`. An aborted signal is noticed only here, when the entry's turn comes.
   */
  pass(ms: number) {
    this.time += ms;
    const due = this.waiting.filter(({ at }) => at <= this.time);
    this.waiting = this.waiting.filter(({ at }) => at > this.time);
    for (const { run, signal } of due) if (!signal?.aborted) run();
  }
}

const track = (name: string): PlayerTrack => ({ url: `https://x/${name}`, title: name, performer: '', duration: 100 });
/**
 * One track per letter: `abc` gives the tracks a, b and c.
 */
const tracks = (names: string) => [...names].map(track);
/** Lets resolved promises run. */
const settle = () => new Promise((done) => setTimeout(done));

let audio: FakeAudio;
let ahead: { src: string; load(): void };
let clock: FakeClock;
let player: MusicPlayer;
let said: string[];
let online: boolean;
/**
 * Every copy asked for stays open until the test calls `give` or `fail`, so that other things can
 * happen in between.
 */
let copies: { address: string; give(copy: string): void; fail(): void }[];
let begun: string[];
let life: AbortController;

beforeEach(() => {
  audio = new FakeAudio();
  ahead = { src: '', load() {} };
  clock = new FakeClock();
  [said, copies, begun, online] = [[], [], [], true];
  const copyOf = (address: string) =>
    new Promise<string>((give, fail) => {
      copies.push({ address, give, fail: () => fail(new Error()) });
    });
  player = new MusicPlayer({ audio, ahead, clock, copyOf, online: () => online, toast: (text) => void said.push(text) });
  life = new AbortController();
  bus.on('player:track', ({ title }) => void begun.push(title), life);
});
afterEach(() => life.abort());

const order = () => player.queue.list.map(({ title }) => title).join('');
const title = () => player.current?.title;

test('moves through the queue, restarts what has played a while, and rests at the end', async () => {
  player.play(tracks('abc'), 1);
  expect([title(), player.playing, player.loading, audio.src]).toEqual(['b', true, true, 'https://x/b']);
  audio.fire('playing');
  expect(player.loading).toBe(false);
  clock.pass(2500);
  expect(ahead.src, 'the next one is fetched ahead').toBe('https://x/c');

  // `prev` restarts a track after more than 3 seconds: at 4 it stays on b, at 2 it goes back to a.
  audio.currentTime = 4;
  player.prev();
  expect([title(), audio.currentTime]).toEqual(['b', 0]);
  audio.currentTime = 2;
  player.prev();
  expect(title()).toBe('a');
  player.pause();
  player.prev();
  expect([title(), player.playing]).toEqual(['a', true]);

  player.playAt(2);
  // There is no track 7, so the call changes nothing and c goes on.
  player.playAt(7);
  audio.end();
  await settle();
  expect([title(), player.playing, audio.currentTime]).toEqual(['c', false, 0]);
  // Restarting b and a has added nothing: `player:track` is sent when a track is chosen, not when
  // it starts over.
  expect(begun.join('')).toBe('bac');

  player.setRepeat(true);
  player.toggle();
  audio.end();
  expect([title(), player.playing, begun.join('')]).toEqual(['c', true, 'bac']);
  player.stop();
  player.resume();
  expect([player.current, player.playing, player.repeat, audio.src]).toEqual([undefined, false, true, '']);
});

test('goes to a part of the track once its length is known', () => {
  // Neither the track nor the element knows a length, so `total` is 0 and `seek` has nothing to
  // take a part of.
  player.play([{ ...track('a'), duration: 0 }]);
  player.seek(0.5);
  expect(audio.currentTime).toBe(0);
  audio.duration = 200;
  audio.fire('loadedmetadata');
  player.seek(0.5);
  expect([audio.currentTime, player.progress, player.current?.duration]).toEqual([100, 0.5, 200]);
  // 0.2 seconds remain, within the 0.3 that `resume` counts as the end.
  audio.currentTime = 199.8;
  player.pause();
  player.toggle();
  expect(audio.currentTime, 'at its very end, it starts again').toBe(0);
});

test('shuffling keeps the current track, and its order comes back around it', async () => {
  player.play(tracks('abcdef'), 2, async () => tracks('x'));
  expect(player.toggleShuffle()).toBe(true);
  expect([player.queue.index, title(), [...order()].sort().join('')]).toEqual([0, 'c', 'abcdef']);
  expect(player.toggleShuffle()).toBe(false);
  expect([player.queue.index, order()]).toEqual([2, 'abcdef']);

  player.toggleShuffle();
  // The last of six tracks, so `next` has to wait for x, which isn't part of the remembered order.
  player.playAt(5);
  await player.next();
  expect(title()).toBe('x');
  player.toggleShuffle();
  expect([player.queue.index, order()], 'one that came in later goes in front').toEqual([0, 'xabcdef']);
  expect(begun.join('').length, 'none of it starts a track').toBe(3);
});

test('an endless queue goes on before its end, for whoever still listens to it', async () => {
  const answers: ((list: PlayerTrack[]) => void)[] = [];
  const more: More = () => new Promise((answer) => answers.push(answer));
  // More is asked for from the third track before the last. With ten tracks that is index 7, so
  // the step from 6 to 7 asks nothing.
  player.play(tracks('abcdefghij'), 6, more);
  await player.next();
  expect([title(), answers.length]).toEqual(['h', 0]);

  await player.next();
  await player.next();
  expect([title(), answers.length], 'nobody waits for what comes later').toEqual(['j', 1]);
  const step = player.next();
  expect([title(), answers.length], 'the last one waits for the same answer').toEqual(['j', 1]);
  answers[0](tracks('k'));
  await step;
  expect([title(), order()]).toEqual(['k', 'abcdefghijk']);

  // k is the last one again, so this asks a second time. `play` then replaces the queue, and the
  // answer l must neither be added nor move it.
  const late = player.next();
  player.play(tracks('yz'));
  answers[1](tracks('l'));
  await late;
  expect([title(), order()], 'another queue took its place').toEqual(['y', 'yz']);

  player.play(tracks('a'), 0, () => Promise.reject(new Error()));
  await player.next();
  expect([title(), player.playing]).toEqual(['a', false]);
});

test('a sound that fails goes on from a copy, where it broke off', async () => {
  player.play(tracks('ab'));
  audio.currentTime = 30;
  audio.fire('error');
  copies[0].give('blob:copy');
  await settle();
  expect([copies[0].address, audio.src, audio.currentTime, said]).toEqual(['https://x/a', 'blob:copy', 30, []]);
  // The copy fails as well. It is tried once per opening, so the player gives up without asking
  // for another.
  audio.fire('error');
  await settle();
  expect([copies.length, said.length]).toEqual([1, 1]);
});

// Choosing the same track again shows that comparing addresses wouldn't do: the late copy belongs
// to an earlier turn, which `open` and `stop` abort.
test.each<[string, () => void, string]>([
  ['another track', () => player.playAt(1), 'https://x/b'],
  ['the same track again', () => player.playAt(0), 'https://x/a'],
  ['silence', () => player.stop(), ''],
])('a late copy does not disturb what was chosen meanwhile: %s', async (_, choose, source) => {
  player.play(tracks('ab'));
  audio.fire('error');
  choose();
  copies[0].give('blob:copy');
  await settle();
  expect(audio.src).toBe(source);
});

test('what cannot be had is passed over, unless something else was chosen', async () => {
  const lose = async () => {
    audio.fire('error');
    copies.at(-1)!.fail();
    await settle();
  };
  player.play(tracks('abc'));
  await lose();
  expect(said).toEqual(['Не удалось загрузить трек — переключаю на следующий']);
  clock.pass(1200);
  await settle();
  expect(title()).toBe('b');

  await lose();
  // Chosen within the 1200 ms before the skip. The new turn cancels it; otherwise b would follow.
  player.playAt(0);
  clock.pass(1200);
  await settle();
  expect(title()).toBe('a');

  player.playAt(2);
  await lose();
  clock.pass(1200);
  await settle();
  expect([title(), player.playing, said.at(-1)]).toEqual(['c', false, 'Не удалось воспроизвести']);
  // `resume` opens a broken track anew from its address, which also allows another copy.
  player.toggle();
  expect([player.playing, audio.src], 'a tap tries it again').toEqual([true, 'https://x/c']);

  player.playAt(0);
  player.pause();
  await lose();
  clock.pass(1200);
  await settle();
  expect([title(), player.playing], 'who has paused hears nothing').toEqual(['a', false]);
});

test('without a connection, a track waits and goes on where it was', async () => {
  player.play(tracks('ab'));
  audio.currentTime = 42;
  online = false;
  audio.fire('error');
  copies[0].fail();
  await settle();
  clock.pass(5000);
  expect([title(), player.loading, player.playing, player.time]).toEqual(['a', true, false, 42]);
  // Shows that the place comes from what the player remembered, not from the element.
  audio.currentTime = 0;
  online = true;
  player.reconnect();
  expect([player.playing, audio.currentTime, begun.join('')]).toEqual([true, 42, 'a']);
});

test('a browser that wants a touch first gets one', async () => {
  audio.refuse = 'NotAllowedError';
  player.play(tracks('a'));
  // The refusal arrives as a rejected promise, and only then does `loading` end.
  await settle();
  expect([player.playing, player.loading, said]).toEqual([false, false, []]);
  audio.refuse = null;
  player.toggle();
  expect(player.playing).toBe(true);
});
