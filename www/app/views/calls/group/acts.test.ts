/*
 * Drives a real `GroupCall` through its actions, key events and moderators' frames, then reads the
 * call's fields and the tracks of its devices. `begin` starts the acts before it opens a device,
 * since rights and push-to-talk have to count before a track exists. Calls end with their test,
 * because each registers itself as the running one and listens on the shared bus.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { $$ } from '#kit/html';
import { setPrefs } from '../voice/prefs';
import { startActs } from './acts';
import { GroupCall } from './call';
import { limit } from './share';

/**
 * Returns false if a handler has prevented the default, so true means that the key was left to the
 * page.
 */
const key = (type: 'keydown' | 'keyup', code: string, held: KeyboardEventInit = {}, on: EventTarget = document.body): boolean =>
  on.dispatchEvent(new KeyboardEvent(type, { code, bubbles: true, cancelable: true, ...held }));

/**
 * The id has to be that of the call in `begin`: `hear` drops frames of other chats.
 */
const moderate = (order: 'mute' | 'deaf') => bus.emit(`ws:gcall:force${order}`, { chat_id: 7 });

async function begin(place: Partial<GroupCall['place']> = {}): Promise<GroupCall> {
  const call = new GroupCall({ id: 7, title: 'Поход', voice_sounds: false, ...place }, 'call');
  onTestFinished(() => call.end());
  startActs(call, document.body);
  await call.devices.open(false);
  return call;
}

// Preferences outlast a test, so push-to-talk has to be switched off again for the next one.
beforeEach(() => setPrefs({ ptt: false, ptt_delay: 0 }));

const steps: Record<string, (call: GroupCall) => unknown> = {
  mic: (call) => call.action('mute'),
  hear: (call) => call.action('deaf'),
  'moderator mutes': () => moderate('mute'),
  'moderator deafens': () => moderate('deaf'),
  'push-to-talk': (call) => {
    // Goes by the call's own state, so the same step switches push-to-talk on and, later, off.
    setPrefs({ ptt: !call.ptt });
    call.applyKeys();
  },
  press: () => key('keydown', 'Backquote'),
  release: () => key('keyup', 'Backquote'),
  'other window': () => dispatchEvent(new Event('blur')),
  'new microphone': (call) => call.switchMic(),
  'call of two': (call) => call.hold(),
  'its end': (call) => call.goOn(),
};

// Each row gives the steps and the microphone's state after each. In `hear, moderator mutes, hear,
// mic`, the order sets `silent` while `deaf` is already on; the second `hear` clears only `deaf`,
// so the microphone stays off until `mic` clears `silent`. With push-to-talk on, `mic` shows a
// toast and changes nothing.
test.each([
  ['mic, mic', 'off on'],
  // `hear` switches the sound off, and the microphone with it. Switched on again, the microphone is as it was.
  ['hear, hear', 'off on'],
  ['mic, hear, hear', 'off off off'],
  ['hear, mic', 'off on'],
  ['mic, hear, mic', 'off off off'],
  ['hear, moderator mutes, hear, mic', 'off off off on'],
  ['moderator deafens, moderator deafens, hear', 'off off on'],
  ['push-to-talk, mic, press, release, push-to-talk', 'off off on off on'],
  ['mic, push-to-talk, press, other window, release', 'off off on off off'],
  ['push-to-talk, press, hear, hear, release, press', 'off on off off off on'],
  ['push-to-talk, press, moderator mutes, release, press', 'off on off off on'],
  ['hear, push-to-talk, push-to-talk, hear', 'off off off off'],
  ['mic, new microphone, mic, new microphone', 'off off on on'],
  ['call of two, mic', 'off on'],
  ['hear, call of two, hear, mic', 'off off off on'],
  ['push-to-talk, press, call of two, release, press', 'off on off off off'],
  ['call of two, its end', 'off on'],
  ['mic, call of two, its end', 'off off off'],
])('%s: the microphone is %s', async (did, wanted) => {
  const call = await begin();
  const found: string[] = [];
  for (const name of did.split(', ')) {
    await steps[name](call);
    // Push-to-talk closes the microphone with a short delay.
    if (name === 'release' || name === 'other window') await vi.waitFor(() => expect(call.talking).toBe(false));
    // The track itself has to agree with `muted` after every step, or the user would be heard
    // while shown as off.
    expect(call.devices.mic?.enabled).toBe(!call.muted);
    found.push(call.muted ? 'off' : 'on');
  }
  expect(found.join(' ')).toBe(wanted);
});

test('where one may only talk with a key held, the microphone never opens by itself', async () => {
  // The setter is watched on the prototype, which catches even a brief opening that a look at the
  // final state would miss.
  const enabled = vi.spyOn(MediaStreamTrack.prototype, 'enabled', 'set');
  onTestFinished(() => enabled.mockRestore());
  const call = await begin({ can_vad: false });
  expect(enabled.mock.calls.flat()).not.toContain(true);
  expect([call.ptt, call.devices.mic?.enabled]).toEqual([true, false]);
});

test('whoever only watches opens nothing, whichever way they ask', async () => {
  const { mediaDevices } = navigator;
  const asked = [vi.spyOn(mediaDevices, 'getUserMedia'), vi.spyOn(mediaDevices, 'getDisplayMedia')];
  const call = new GroupCall({ id: 7, title: 'Эфир' }, 'stream', true);
  onTestFinished(() => call.end());
  startActs(call, document.body);
  for (const name of ['cam', 'flip', 'screen', 'mute']) await call.action(name);
  // `switchMic` gives false for a viewer, the key isn't taken, and `silent` is unchanged because
  // `mute` never reached its action.
  expect([await call.switchMic(), key('keydown', 'Backquote'), call.silent]).toEqual([false, true, false]);
  for (const spy of asked) {
    expect(spy).not.toHaveBeenCalled();
    spy.mockRestore();
  }
});

test('a key types where one writes, and is a hotkey everywhere else', async () => {
  const call = await begin();
  const field = document.body.appendChild(document.createElement('input'));
  onTestFinished(() => field.remove());
  setPrefs({ hk_mute: 'M', hk_deaf: 'Ctrl+Shift+D', hk_ptt: 'Space' });
  expect([key('keydown', 'KeyM', {}, field), call.silent]).toEqual([true, false]);
  expect([key('keydown', 'KeyM'), call.silent]).toEqual([false, true]);
  // A held key repeats its `keydown`; a second toggle would switch the microphone on again.
  key('keydown', 'KeyM', { repeat: true });
  expect(call.silent).toBe(true);
  // A combination with Ctrl types no text, so it works inside a field too.
  expect([key('keydown', 'KeyD', { ctrlKey: true, shiftKey: true }, field), call.deaf]).toEqual([false, true]);
  await call.action('deaf');
  setPrefs({ ptt: true });
  call.applyKeys();
  expect([key('keydown', 'Space', {}, field), call.talking]).toEqual([true, false]);
  setPrefs({ hk_ptt: 'Ctrl+G' });
  expect([key('keydown', 'KeyG', { ctrlKey: true }, field), call.talking]).toEqual([false, true]);
  // The settings change the key while it is held, and the other key of the combination is released first.
  setPrefs({ hk_ptt: '`' });
  key('keyup', 'ControlLeft');
  await vi.waitFor(() => expect(call.talking).toBe(false));
});

test('whoever pulls out their only microphone is shown as not heard, until one is there again', async () => {
  const call = await begin();
  // Refused before the track stops, so that no replacement can be opened at once.
  const open = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', 'NotFoundError'));
  onTestFinished(() => open.mockRestore());
  const { mic } = call.devices;
  mic?.stop();
  // `stop` fires no `ended` event by itself, so the test sends it.
  mic?.dispatchEvent(new Event('ended'));
  await vi.waitFor(() => expect(call.muted).toBe(true));
  expect($$('.toast').at(-1)?.textContent).toBe('Микрофон отключился');
  // As `muted` is true, this press sets `silent` to false. The attempt fails, but the microphone
  // that opens after `devicechange` is therefore enabled.
  await call.action('mute');
  expect([call.muted, $$('.toast').at(-1)?.textContent]).toEqual([true, 'Нет доступа к микрофону']);
  open.mockRestore();
  navigator.mediaDevices.dispatchEvent(new Event('devicechange'));
  await vi.waitFor(() => expect([call.muted, call.devices.mic?.readyState, call.devices.mic?.enabled]).toEqual([false, 'live', true]));
});

test('a phone that opens one camera at a time goes from one to the other, or says that it can’t', async () => {
  const call = await begin();
  await call.action('cam');
  const front = call.devices.picture;
  const { mediaDevices } = navigator;
  // Taken before the spy replaces the method, or the mock would call itself; bound, because the
  // browser rejects the call without its object.
  const ask = mediaDevices.getUserMedia.bind(mediaDevices);
  const busy = new DOMException('', 'NotReadableError');
  const open = vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(async () => {
    // Opening the other camera succeeds only if the first has been stopped before the request.
    if (front?.readyState === 'live') throw busy;
    return ask({ video: true });
  });
  onTestFinished(() => open.mockRestore());
  await call.action('flip');
  const back = call.devices.picture;
  expect([front?.readyState, back?.readyState, call.devices.facing]).toEqual(['ended', 'live', 'environment']);
  // Now every request fails, so the camera stopped for the flip can't be replaced and counts as
  // off.
  open.mockRejectedValue(busy);
  await call.action('flip');
  expect([back?.readyState, call.devices.cameraOn]).toEqual(['ended', false]);
  expect($$('.toast').at(-1)?.textContent).toBe('Не удалось переключить камеру');
});

test('a shared screen keeps within its share of the line', async () => {
  const connection = new RTCPeerConnection();
  onTestFinished(() => connection.close());
  const sender = connection.addTrack(document.createElement('canvas').captureStream().getTracks()[0]);
  await limit(sender);
  // Read back from the sender, so these are the values the browser has accepted. When the line is
  // short, sharpness gives way before the frame rate.
  expect(sender.getParameters()).toMatchObject({ degradationPreference: 'maintain-framerate', encodings: [{ maxBitrate: 2_500_000 }] });
});

test('a screen stands in for the camera, and whoever may not show it stops', async () => {
  const call = await begin();
  const shown = document.createElement('canvas').captureStream();
  const pick = vi.spyOn(navigator.mediaDevices, 'getDisplayMedia').mockResolvedValue(shown);
  onTestFinished(() => pick.mockRestore());
  await call.action('cam');
  const camera = call.devices.picture;
  // The second press comes while the first still waits for the picker, and must not open another.
  await Promise.all([call.action('screen'), call.action('screen')]);
  expect([pick.mock.calls.length, call.sharing, call.devices.picture]).toEqual([1, true, shown.getVideoTracks()[0]]);
  bus.emit('ws:gcall:noscreen', { chat_id: 7 });
  // The end of sharing brings back the same camera track, not a newly opened one.
  expect([call.sharing, shown.getVideoTracks()[0].readyState, call.devices.picture]).toEqual([false, 'ended', camera]);

  // The camera was switched off during screen sharing, and must not come back with its end.
  call.rights = {};
  // Empty rights lift the ban, since only `false` forbids. The first stream has ended, so a new
  // one is needed.
  pick.mockResolvedValue(document.createElement('canvas').captureStream());
  await call.action('screen');
  await call.action('cam');
  // The button only pauses the shared picture; `cameraOn` stays true until sharing ends.
  expect([call.devices.picture?.enabled, call.devices.cameraOn]).toEqual([false, true]);
  await call.action('screen');
  expect([call.devices.picture, camera?.readyState]).toEqual([null, 'ended']);

  // A moderator forbids screen sharing, or the call ends, while the user still chooses a window.
  call.rights = {};
  // The end of the call has to come last, as no action could share a screen after it.
  for (const meanwhile of [() => bus.emit('ws:gcall:noscreen', { chat_id: 7 }), () => call.end()]) {
    const late = document.createElement('canvas').captureStream();
    pick.mockImplementationOnce(async () => {
      // Runs after the picker was asked and before it answers. The stream that still arrives has
      // to be stopped, or the browser would go on capturing.
      meanwhile();
      return late;
    });
    await call.action('screen');
    expect([call.sharing, late.getVideoTracks()[0].readyState]).toEqual([false, 'ended']);
    call.rights = {};
  }
  expect(running.group).toBeNull();
});
