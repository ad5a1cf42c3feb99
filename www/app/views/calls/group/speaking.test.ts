/*
 * Runs the detection of speech on real audio, with tones in place of voices. The first half
 * follows the user's own microphone through the events it causes; the second adds two peers and
 * reads their `speaking` marks and the volumes of their players. Measuring takes time, so most
 * results are polled.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { setPrefs } from '../voice/prefs';
import { startActs } from './acts';
import { GroupCall, type Peer } from './call';

/** A track with a tone that can be switched on and off. */
function voice(context: AudioContext) {
  const tone = new OscillatorNode(context);
  const level = new GainNode(context, { gain: 0 });
  const out = new MediaStreamAudioDestinationNode(context);
  tone.connect(level).connect(out);
  tone.start();
  const talk = (on: boolean) => {
    level.gain.value = on ? 0.5 : 0;
  };
  return { stream: out.stream, track: out.stream.getAudioTracks()[0], talk };
}

test('who talks is seen, and others are lowered while a priority speaker does', async () => {
  const context = new AudioContext();
  const [mine, host, guest] = [voice(context), voice(context), voice(context)];
  // The call opens its microphone as usual, but gets the test's tone.
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(mine.stream);
  const call = new GroupCall({ id: 7, title: 'Поход', voice_sounds: false }, 'call');
  onTestFinished(async () => {
    call.end();
    open.mockRestore();
    await context.close();
  });
  setPrefs({ vol: 50 });
  // A transport without `served` means no media server, and just then are volumes measured here.
  call.transport = { send() {} };
  startActs(call, document.createElement('div'));
  await call.devices.open(false);
  const told: boolean[] = [];
  bus.on('gcall:selfspeak', ({ on }) => told.push(on), { signal: call.signal });

  mine.talk(true);
  await expect.poll(() => told).toEqual([true]);
  // The end of speech comes late: measured every 300 ms, silence passes the pause of 450 ms at
  // about 600 ms.
  mine.talk(false);
  await expect.poll(() => told).toEqual([true, false]);
  mine.talk(true);
  await expect.poll(() => told).toHaveLength(3);
  await call.action('mute');
  // Muting reports the end at once, without that pause, so nothing is polled.
  expect(told).toEqual([true, false, true, false]);

  const players: HTMLMediaElement[] = [];
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
    players.push(this);
  });
  onTestFinished(() => play.mockRestore());
  const others = [host, guest].map(({ track }, at) => {
    // The host, at 0, is the one with priority.
    const peer = { user: { id: at + 2, name: '' }, tracks: new Map([['mic', track]]), speaking: false, prio: !at, muted: false };
    call.peers.set(at + 2, peer as Partial<Peer> as Peer);
    call.players.play(at + 2, 'mic', track);
    return peer;
  });
  const heard = () => [others.map(({ speaking }) => speaking), players.map(({ volume }) => volume)];
  guest.talk(true);
  await expect.poll(heard).toEqual([
    [false, true],
    [0.5, 0.5],
  ]);
  host.talk(true);
  // The guest drops to 0.15, which is 30% of the 0.5 set above; the priority speaker keeps the
  // full 0.5.
  await expect.poll(heard).toEqual([
    [true, true],
    [0.5, 0.15],
  ]);
  // A muted participant doesn't count as speaking, even if a modified client sends sound.
  others[0].muted = true;
  await expect.poll(heard).toEqual([
    [false, true],
    [0.5, 0.5],
  ]);
  // During a private call, the others aren't heard.
  for (const away of [true, false]) {
    if (away) call.hold();
    else call.goOn();
    expect(players.at(-1)?.muted).toBe(away);
  }
});
