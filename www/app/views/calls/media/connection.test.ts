/*
 * Tests `Connection` and `Devices` with real peer connections and media tracks inside one page.
 * `Two` joins two connections and passes their signals on by timer, while a test can hold signals
 * back, reorder them or drop them. What each side receives ends up in `heard`, and the
 * descriptions sent end up in `log`, so tests can check both the media and the course of the
 * negotiation.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { GroupSignal } from '#common/records/calls';
import { Connection, type Slot } from './connection';
import { Devices } from './devices';

/** Two devices and the signals between them. `held` delays the signals, which then arrive in order. */
class Two {
  readonly heard: [Map<Slot, MediaStreamTrack>, Map<Slot, MediaStreamTrack>] = [new Map(), new Map()];
  /**
   * Entries such as "0 offer" are written on sending, so descriptions that are held or lost later
   * are listed too.
   */
  readonly log: string[] = [];
  /**
   * With null, signals pass by themselves. Setting it to null without `release` loses those
   * collected so far.
   */
  held: (() => void)[] | null = null;
  private sides: [Connection, Connection];

  /**
   * Side 0 is impolite and side 1 polite; `waits` applies to side 1 only.
   */
  constructor(waits = 0) {
    this.sides = [this.open(0), this.open(1, waits)];
    onTestFinished(() => {
      for (const side of this.sides) side.close();
    });
  }

  open(me: 0 | 1, waits = 0): Connection {
    const send = (signal: GroupSignal) => {
      const text = JSON.stringify(signal);
      if ('description' in signal) this.log.push(`${me} ${signal.description.type}`);
      // The receiver is looked up on delivery, so after `again` a late signal reaches the new
      // connection.
      const pass = () => this.sides[1 - me].take(JSON.parse(text));
      if (this.held) this.held.push(pass);
      else setTimeout(pass);
    };
    return new Connection({
      relays: [],
      polite: !!me,
      waits,
      send,
      onTrack: (slot, track) => this.heard[me].set(slot, track),
      changed() {},
    });
  }

  /** Reloads the page of one side. */
  again(me: 0 | 1): void {
    // The other side isn't told. The new connection has no tracks until the test sets them again.
    this.sides[me].close();
    // Without this, a track from before the reload could pass for a new one.
    this.heard[1 - me].clear();
    this.sides[me] = this.open(me);
  }

  get(me: 0 | 1): Connection {
    return this.sides[me];
  }

  release(): void {
    const late = this.held ?? [];
    // Cleared first, so that replies to the released signals aren't held in turn.
    this.held = null;
    for (const pass of late) pass();
  }

  /**
   * The limit leaves time for one restart by `Connection` itself, which looks every 8 seconds.
   */
  connected = () => expect.poll(() => this.sides.map(({ state }) => state), { timeout: 15_000 }).toEqual(['connected', 'connected']);
}

const SIZE = { width: 320, height: 240 };

function devices(sent: [Slot, MediaStreamTrack | null][] = []): { own: Devices; end: AbortController } {
  // Ending the test fires the signal, which stops the tracks that are still open.
  const end = new AbortController();
  onTestFinished(() => end.abort());
  return { own: new Devices({ signal: end.signal, send: (...one) => sent.push(one), changed() {} }, SIZE), end };
}

/** Waits until a received video moves. */
async function moves(track: MediaStreamTrack | undefined): Promise<void> {
  const video = document.createElement('video');
  video.muted = true;
  video.srcObject = new MediaStream(track ? [track] : []);
  await video.play();
  const from = video.currentTime;
  // A track can exist before any frame arrives, so both a picture size and advancing time are
  // required.
  await expect.poll(() => video.videoWidth > 0 && video.currentTime > from).toBe(true);
}

test('offers that cross become one connection; a camera that goes off and on needs no other', async () => {
  const two = new Two();
  const { own } = devices();
  await own.open(true);
  // Held before any track is set, so each side makes its offer without knowing of the other's.
  two.held = [];
  for (const me of [0, 1] as const) for (const [slot, track] of own.sent()) await two.get(me).set(slot, track);
  await expect.poll(() => two.log).toEqual(['0 offer', '1 offer']);
  // Side 1 gives way and answers, while side 0 ignores the offer it gets. That is why no "0
  // answer" is expected.
  two.release();
  await two.connected();
  // On a slow machine, the first offer may be repeated.
  expect(new Set(two.log)).toEqual(new Set(['0 offer', '1 offer', '1 answer']));
  for (const me of [0, 1] as const) {
    expect([...two.heard[me].keys()].sort()).toEqual(['mic', 'picture']);
    await moves(two.heard[me].get('picture'));
  }
  const talked = two.log.length;
  // Both calls only replace the track of an existing sender, so the log must not grow.
  await two.get(0).set('picture', null);
  await two.get(0).set('picture', own.picture);
  await moves(two.heard[1].get('picture'));
  expect(two.log).toHaveLength(talked);
  // The sound of a shared screen must not be mistaken for the voice.
  const voice = two.heard[1].get('mic');
  // A clone, because a peer connection refuses to add a track that it already sends.
  await two.get(0).set('sound', own.mic!.clone());
  await expect.poll(() => two.heard[1].get('sound')?.kind).toBe('audio');
  expect(two.heard[1].get('mic')).toBe(voice);
});

test('a camera that goes on while the other has no line to the service is seen once they are back', async () => {
  const two = new Two();
  const { own } = devices();
  await own.open(true);
  await two.get(0).set('mic', own.mic);
  await two.connected();
  two.held = [];
  await two.get(0).set('picture', own.picture);
  await expect.poll(() => two.held).toHaveLength(1);
  // The held offer is dropped here and never arrives.
  two.held = null;
  // Sends a null candidate, upon which side 0 repeats its unanswered offer.
  two.get(1).comeBack();
  await expect.poll(() => two.heard[1].get('picture')?.kind).toBe('video');
  await moves(two.heard[1].get('picture'));
});

test('one to one, the first offer is the caller’s, and addresses that come before it are kept', async () => {
  // An infinite wait sets no timer, so side 1 makes no offer before it has received one.
  const two = new Two(Number.POSITIVE_INFINITY);
  const { own } = devices();
  await own.open(false);
  await two.get(1).set('mic', own.mic);
  two.held = [];
  await two.get(0).set('mic', own.mic);
  // More than one signal means that at least one candidate is there besides the offer.
  await expect.poll(() => two.held!.length).toBeGreaterThan(1);
  // The description arrives after the ICE candidates.
  two.held.push(two.held.shift()!);
  expect(two.log).toEqual(['0 offer']);
  two.release();
  await two.connected();
  expect(two.log).toEqual(['0 offer', '1 answer']);
});

// Run for both sides, since the polite and the impolite one treat offers differently. The side
// that stays notices the new fingerprint and renews its own connection.
test.each([0, 1] as const)('whoever comes back from a new page is connected anew (%i)', async (me) => {
  const two = new Two();
  const { own } = devices();
  await own.open(true);
  const fill = async (side: 0 | 1) => {
    for (const [slot, track] of own.sent()) await two.get(side).set(slot, track);
  };
  await Promise.all([fill(0), fill(1)]);
  await two.connected();
  two.again(me);
  await fill(me);
  await two.connected();
  await moves(two.heard[me].get('picture'));
  await expect.poll(() => two.heard[(1 - me) as 0 | 1].has('picture')).toBe(true);
  await moves(two.heard[(1 - me) as 0 | 1].get('picture'));
});

test('a connection whose signals were lost finds another way', async () => {
  const two = new Two();
  const { own } = devices();
  await own.open(false);
  two.held = [];
  await two.get(0).set('mic', own.mic);
  await expect.poll(() => two.held!.length).toBeGreaterThan(0);
  two.held = null;
  // The offer is still unanswered, so this sends it again instead of restarting ICE.
  two.get(0).restart();
  await two.connected();
});

test('whoever comes back from a lost line needn’t wait until the other one tries again', async () => {
  // With a stopped clock, neither side retries by itself.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval'], now: Date.now() });
  onTestFinished(() => void vi.useRealTimers());
  const two = new Two();
  const { own } = devices();
  await own.open(false);
  two.held = [];
  await two.get(0).set('mic', own.mic);
  await expect.poll(() => two.log).toEqual(['0 offer']);
  // Side 0's offer is now 5000 ms old, above the limit of 3000. When side 1 offers, side 0 ignores
  // that but sends its own again, and side 1 answers it.
  vi.setSystemTime(Date.now() + 5000);
  two.held = null;
  await two.get(1).set('mic', own.mic);
  await two.connected();
  expect(two.log).toEqual(['0 offer', '1 offer', '0 offer', '1 answer']);
});

test('devices are as the screen says, however late they open, and none stays open', async () => {
  const sent: [Slot, MediaStreamTrack | null][] = [];
  const { own, end } = devices(sent);
  own.setMic(false);
  const opened = own.open(true);
  // Comes while the devices are still opening, so the camera track is stopped on arrival and never
  // sent.
  own.setMayFilm(false);
  await opened;
  expect([own.mic?.enabled, own.cameraOn, own.picture]).toEqual([false, false, null]);
  await own.switchMic();
  expect(own.mic?.enabled).toBe(false);
  own.setMic(true);
  expect(own.mic?.enabled).toBe(true);
  // One track from `open` and one from `switchMic`; muting only changes `enabled` and sends
  // nothing.
  expect(sent.filter(([slot, track]) => slot === 'mic' && track)).toHaveLength(2);

  own.setMayFilm(true);
  sent.length = 0;
  // The second call runs after the first, finds the camera on and does nothing, hence a single
  // send.
  await Promise.all([own.setCamera(true), own.setCamera(true)]);
  expect(sent).toEqual([['picture', own.picture]]);
  const camera = own.picture!;
  const screen = document.createElement('canvas').captureStream();
  own.share(screen);
  expect([own.picture, own.cameraOn, own.preview.getTracks()]).toEqual([screen.getVideoTracks()[0], true, screen.getTracks()]);
  // The user stops sharing with the browser's own button.
  const [shared] = screen.getTracks();
  shared.stop();
  // Calling `stop()` fires no `ended` event, so the test dispatches it itself.
  shared.dispatchEvent(new Event('ended'));
  expect([own.picture, own.sharing]).toEqual([camera, false]);

  const late = own.flip();
  // Fires before the queued step of `flip` begins, so that step rejects without opening a device.
  end.abort();
  await expect(late).rejects.toThrow();
  expect([own.mic, own.picture, camera].map((track) => track?.readyState)).toEqual(['ended', 'ended', 'ended']);
});
