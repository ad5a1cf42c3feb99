/*
 * Drives private calls through `startCall`, `takeRing` and `answer`, with the browser's own media
 * and peer connections but a mocked socket. Frames of the service are imitated with `bus.emit`,
 * and outgoing ones are collected in `sent`. The checks read the page's texts, `running.one` and
 * the tracks in `opened`. The module behind `takeRing` remembers its latest call from test to test
 * and drops a ring with the same id, so each test starts with a new id.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { running, setRunning } from '#core/calls';
import { socket } from '#core/net/socket';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { overlayStack } from '#kit/overlays';
import { answer, startCall, takeRing } from './calling';
import { movable } from './movable';

const marina = { id: 7, name: 'Марина Соколова' };
const ilya = { id: 8, name: 'Илья' };
/**
 * Each entry is the frame's name, followed by its reason if it has one, such as `call:end busy`.
 */
const sent: string[] = [];
/** All opened tracks. */
let opened: MediaStreamTrack[] = [];
let count = 0;
let id = '';

beforeEach(() => {
  document.body.innerHTML = '<div id="app"><textarea></textarea></div>';
  id = `call ${++count}`;
  sent.length = 0;
  opened = [];
  // Without a connection `startCall` would refuse, and `call:start` wouldn't be sent.
  vi.spyOn(socket, 'connected', 'get').mockReturnValue(true);
  vi.spyOn(socket, 'reconnectNow').mockReturnValue();
  vi.spyOn(socket, 'send').mockImplementation((t, d) => void sent.push([t, (d as { reason?: string }).reason].filter(Boolean).join(' ')));
  const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  // Wraps the browser's function instead of replacing it, so that `afterEach` can check the tracks
  // that were handed out.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (wanted) => {
    const stream = await ask(wanted);
    opened.push(...stream.getTracks());
    return stream;
  });
});
afterEach(() => {
  running.one?.end();
  // However a call ended, it must have stopped the tracks that it opened.
  expect(opened.filter(({ readyState }) => readyState === 'live')).toEqual([]);
  state.chats.clear();
  vi.restoreAllMocks();
});

/**
 * The default id is read at each call, so it is the one of the current test.
 */
const ring = (from = marina, video = false, call_id = id) => takeRing({ call_id, from, video });
/**
 * Looks for the accessible name first, then the text. A label that isn't there throws, which fails
 * the test.
 */
const press = (label: string) =>
  $$('.call-page button')
    .find((button) => (button.ariaLabel ?? button.textContent) === label)!
    .click();
const says = () => $('.call-page [role=status]')?.textContent;

test('a call comes over everything, rings, and gives back what it took', async () => {
  const field = $('textarea')!;
  field.focus();
  const tones = vi.spyOn(OscillatorNode.prototype, 'start');
  ring(marina, true);
  // This `window` is the focused element, which must be the call's dialog, and hides the global
  // one.
  const { activeElement: window } = document;
  expect([window?.role, window?.ariaLabel, says()]).toEqual(['dialog', 'Входящий видеозвонок: Марина Соколова', 'Входящий видеозвонок']);
  await expect.poll(() => tones.mock.calls.length).toBeGreaterThan(0);
  // The service repeats the frame after a lost connection, and a second caller gets "busy".
  ring();
  ring(ilya, false, 'another');
  // `opened` is empty because a call that only rings asks for no devices.
  expect([sent, $$('.call-page').length, opened]).toEqual([['call:ringing', 'call:end busy'], 1, []]);
  // Closing the topmost overlay shrinks the call to its small form and returns the focus to the
  // text field.
  overlayStack.at(-1)?.();
  expect([$('.call-mini .name')?.textContent, document.activeElement]).toEqual(['Марина Соколова', field]);
  // While a call runs, `startCall` only restores its page, so the second person isn't called.
  await startCall(ilya, false);
  expect([$('.call-mini'), running.one]).toEqual([null, expect.anything()]);

  press('Отклонить');
  expect([sent.at(-1), running.one, document.activeElement]).toEqual(['call:end hangup', null, field]);
  // Declining without a connection is sent again with the next one.
  ring();
  // The repeated ring has the id of the call just declined, which is still the latest one, so it
  // starts nothing.
  expect(running.one).toBeNull();
  const heard = tones.mock.calls.length;
  await expect.poll(() => $$('.call-page')).toEqual([]);
  // No further tone may have started between the decline and the removal of the page.
  expect(tones.mock.calls.length).toBe(heard);
});

test('a page that ends while it rings leaves the answer to the user’s other devices', () => {
  ring();
  bus.emit('page:end');
  // `end` sends no frame in the stage `incoming`; `decline` would have sent `call:end hangup`.
  expect([sent, running.one]).toEqual([['call:ringing'], null]);
});

// The last row is a reason without a text of its own. Plain objects inherit a property of that
// name, so a bare lookup in a table of texts would find a function.
test.each([
  ['busy', 'Линия занята'],
  ['timeout', 'Нет ответа'],
  ['privacy', 'Пользователь ограничил звонки'],
  ['unavailable', 'Абонент недоступен'],
  ['lost', 'Связь потеряна'],
  ['answered_elsewhere', 'Отвечено на другом устройстве'],
  ['answered_in_window', 'Отвечено в другом окне'],
  ['constructor', 'Звонок завершён'],
])('a call that ends as "%s" says so, and answers nothing', (reason, text) => {
  ring();
  // `hear` compares the id, so the end of another call changes nothing here.
  bus.emit('ws:call:end', { call_id: 'another', reason });
  expect(says()).toBe('Входящий звонок');
  bus.emit('ws:call:end', { call_id: id, reason });
  expect([says(), sent, running.one, $('.call-answer')]).toEqual([text, ['call:ringing'], null, null]);
});

test('before the user has answered, nobody gets through', async () => {
  let connections = 0;
  const Real = RTCPeerConnection;
  onTestFinished(() => void (window.RTCPeerConnection = Real));
  // Counts the connections that are made while keeping the browser's behaviour.
  window.RTCPeerConnection = class extends Real {
    constructor(ways?: RTCConfiguration) {
      super(ways);
      connections++;
    }
  };
  ring();
  // An incoming call ignores `call:accepted`, and drops signals as long as `agreed` is false.
  bus.emit('ws:call:accepted', { call_id: id });
  bus.emit('ws:call:signal', { call_id: id, data: { type: 'offer', sdp: 'v=0' } });
  // A connection would be made asynchronously, after `relays` has answered, so a wrong one gets
  // time to show up.
  await new Promise((done) => setTimeout(done, 100));
  expect([connections, opened, says()]).toEqual([0, [], 'Входящий звонок']);
  press('Принять');
  press('Микрофон');
  await expect.poll(() => sent).toContain('call:accept');
  // `accept` sends its frame after `connect`, so the connection must exist by now, and only once.
  expect(connections).toBe(1);
  // The microphone was switched off before it had opened.
  expect(opened.map(({ kind, enabled }) => [kind, enabled])).toEqual([['audio', false]]);
});

// The caller has id 7. With 9, the user's own call gives way: it is hung up and the incoming one
// is accepted without ringing. With 5, which is smaller, `takeRing` returns and the own call
// stays.
test.each([
  ['the later one in the list takes the call', 9, ['call:start', 'call:end hangup', 'call:accept']],
  ['the earlier one goes on calling', 5, ['call:start']],
])('two call each other at once: %s', async (_, me, wanted) => {
  state.me = { id: me, name: 'Я' } as typeof state.me;
  await startCall(marina, false);
  ring(marina, true);
  await expect.poll(() => sent).toEqual(wanted);
  // The caller started without a camera, so answering doesn't switch it on.
  expect(opened.map(({ kind }) => kind)).not.toContain('video');
});

test('whoever hangs up while the devices open leaves none open', async () => {
  // Not awaited, so that the button is pressed while the devices are still opening. `open` then
  // finds the signal aborted, and `place` returns before `call:start`.
  const placed = startCall(marina, true);
  press('Завершить');
  await placed;
  expect([sent, opened.every(({ readyState }) => readyState === 'ended')]).toEqual([['call:end hangup'], true]);
});

test('what the line may have lost is said again, but nobody is called once more after a long time', async () => {
  await startCall(marina, false);
  bus.emit('ws:close');
  bus.emit('ws:open');
  // One frame came from `startCall`, the other from `catchUp` after the short break.
  expect(sent.filter((t) => t === 'call:start')).toHaveLength(2);
  bus.emit('ws:close');
  // 21 seconds after the loss is more than `LINE_KEPT`, so `catchUp` ends the call instead of
  // sending a third `call:start`.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 21_000);
  bus.emit('ws:open');
  expect([sent.filter((t) => t === 'call:start').length, says(), running.one]).toEqual([2, 'Связь потеряна', null]);
  clock.mockRestore();
  ring(ilya, false, 'next');
  press('Принять');
  await expect.poll(() => sent).toContain('call:accept');
  bus.emit('ws:open');
  // The two were never connected, so `since` is still 0 and `catchUp` repeats the consent.
  expect(sent.filter((t) => t === 'call:accept')).toHaveLength(2);

  // The connection may have been dead when the frame was sent, so it is sent once more.
  press('Завершить');
  // The first `call:end` is cleared away. What remains comes from the listener in `hangUp`, which
  // removes itself before sending, so two openings give one frame.
  sent.length = 0;
  for (let opens = 0; opens < 2; opens++) bus.emit('ws:open');
  expect(sent).toEqual(['call:end hangup']);
});

test('a browser without calls says so, and leaves the call to another device', async () => {
  const { RTCPeerConnection } = window;
  onTestFinished(() => void Object.assign(window, { RTCPeerConnection }));
  Reflect.deleteProperty(window, 'RTCPeerConnection');
  ring();
  press('Принять');
  expect([$('.toast')?.textContent, says(), sent]).toEqual([
    'Звонки доступны в приложении Vantiro для Android',
    'Входящий звонок',
    ['call:ringing'],
  ]);
});

test('of two calls at once, only the later one has the microphone, and the other gets it back', async () => {
  const [hold, goOn] = [vi.fn(), vi.fn()];
  setRunning('group', { hold, goOn } as unknown as typeof running.group);
  onTestFinished(() => setRunning('group', null));
  ring();
  running.one?.hold();
  // Neither the ring nor `hold` on a ringing call touches the group call; only accepting takes the
  // microphone from it.
  expect(hold).not.toHaveBeenCalled();
  press('Принять');
  await expect.poll(() => sent).toContain('call:accept');
  expect([hold.mock.calls.length, opened.map(({ enabled }) => enabled)]).toEqual([1, [true]]);
  running.one?.hold();
  // On hold, the track is disabled but not stopped, so the same one can be enabled again.
  expect(opened.map(({ enabled }) => enabled)).toEqual([false]);
  press('Вкл. микр., микрофон выключен');
  // Switching the microphone on takes it back, which holds the group call a second time.
  expect([hold.mock.calls.length, opened.map(({ enabled }) => enabled)]).toEqual([2, [true]]);
  expect(goOn).not.toHaveBeenCalled();
  press('Завершить');
  expect(goOn).toHaveBeenCalledOnce();
});

test('without a camera it is a call without pictures, without a microphone it is none', async () => {
  const ask = vi.mocked(navigator.mediaDevices.getUserMedia);
  // This is the recording version from `beforeEach`, so audio tracks still end up in `opened`.
  const really = ask.getMockImplementation()!;
  ask.mockImplementation((wanted) => (wanted?.video ? Promise.reject(new DOMException('', 'NotAllowedError')) : really(wanted)));
  await startCall(marina, true);
  // `place` sets `video` from the camera's state after opening, so the refused camera turns this
  // into an audio call.
  expect(vi.mocked(socket.send).mock.lastCall).toMatchObject(['call:start', { to: 7, video: false }]);
  press('Камера');
  await expect.poll(() => $('.toast')?.textContent).toBe('Нет доступа к камере');
  press('Завершить');
  // Now audio fails too: `open` ends the call with `error` before anything was started.
  ask.mockRejectedValue(new DOMException('', 'NotFoundError'));
  await startCall(ilya, false);
  expect(sent.at(-1)).toBe('call:end error');
  expect($$('.toast').at(-1)?.textContent).toBe('Нет доступа к микрофону');
});

test('a tap on the phone’s own screen counts for the call that it was meant for', async () => {
  const passed: string[] = [];
  bus.on('native:call', (action) => void passed.push(action));
  const clock = vi.spyOn(Date, 'now');
  const now = Date.now();
  answer('answer');
  // 31 seconds exceed the 30 that `WAITS` allows, so the stored tap is forgotten when the call
  // rings.
  clock.mockReturnValue(now + 31_000);
  ring();
  // An early tap is applied after 300 ms, so 400 are enough to see that none was.
  await new Promise((done) => setTimeout(done, 400));
  expect(says()).toBe('Входящий звонок');
  answer('decline');
  expect(running.one).toBeNull();
  answer('answer');
  // The clock stands still, so this tap has an age of 0 and accepts the call.
  ring(ilya, false, 'soon');
  await expect.poll(() => sent).toContain('call:accept');
  // The private call is accepted already, so the next tap is for a group call that rings.
  answer('answer');
  expect([passed, running.one]).toEqual([['answer'], expect.anything()]);
});

test.each(['locked', 'hidden'])('who calls from a %s chat is named to whoever answers', async (how) => {
  const ringing = vi.fn();
  window.QuorvexNative = { incomingCall: ringing };
  onTestFinished(() => void delete window.QuorvexNative);
  // The computed key sets one of the two flags, on a chat whose `peer` is the caller.
  state.chats.set(3, { id: 3, type: 'private', title: marina.name, peer: marina, [how]: true });
  ring();
  // Until the user answers, neither the phone's screen nor the page contains the caller's name.
  expect([ringing.mock.lastCall, $('#app')!.innerHTML.includes('Марина')]).toEqual([['Vantiro', false], false]);
  press('Принять');
  expect($('.call-who h2')?.textContent).toBe('Марина Соколова');
});

test('the own picture goes to the side to which it was moved, and stays clear of the controls', () => {
  const room = $('#app')!;
  room.style.cssText = 'position: fixed; inset: 0; width: 390px; height: 844px';
  room.innerHTML = '<i style="position: absolute; top: 16px; right: 16px; width: 112px; height: 152px"></i>';
  const picture = $('i', room)!;
  const life = new AbortController();
  onTestFinished(() => life.abort());
  movable(picture, room, life.signal);
  const drag = (x: number, y: number) => {
    const { left, top } = picture.getBoundingClientRect();
    const at = (type: string, clientX: number, clientY: number, buttons = 1) =>
      picture.dispatchEvent(new PointerEvent(type, { clientX, clientY, buttons, pointerId: 1, bubbles: true }));
    at('pointerdown', left + 5, top + 5);
    at('pointermove', left + 5 + x, top + 5 + y);
    at('pointerup', left + 5 + x, top + 5 + y, 0);
    const now = picture.getBoundingClientRect();
    return [now.left, now.top];
  };
  // The picture starts at 390 - 16 - 112 = 262. Moved by -100 its centre is at 218, right of the
  // middle at 195, so it slides back to 262; the top becomes 16 + 60 = 76.
  expect(drag(-100, 60)).toEqual([262, 76]);
  // The centre lands at 178, so the left side wins. The top is limited to 844 - 140 - 152 = 552.
  expect(drag(-140, 900)).toEqual([16, 552]);
  // The centre, at 132, is still on the left, and the offset can't go below 0, which leaves the
  // top at 16.
  expect(drag(60, -900)).toEqual([16, 16]);
});
