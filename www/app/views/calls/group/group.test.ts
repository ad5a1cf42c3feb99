/*
 * Runs group calls from joining to leaving against a simulated socket and service, and checks the
 * frames sent, the toasts shown and the state of the media tracks. A test pushes the service's
 * frames with `Line.last.push` and answers HTTP requests through `service.next`, so a call waits
 * at each step until the test lets it go on. The order counts: `enter` listens for frames only
 * once the config request is answered, so a `gcall:joined` pushed earlier would be lost. The
 * running call, the socket, the toasts and the device spy are shared by the tests and reset before
 * each one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Joined } from '#common/records/calls';
import type { CallMode, Chat, ClientFrames, Me } from '#common/types';
import { bus } from '#core/bus';
import { running, setRunning, turnTo } from '#core/calls';
import { socket } from '#core/net/socket';
import { Line, service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { mediaClient, type RoomEvents } from '../media/mediaroom';
import { openStandin } from '../media/mediastandin';
import type { GroupCall } from './call';
import { joinVoice, obeyMove } from './channel';
import { joinGroupCall } from './join';
import { followRing, showRing } from './ring';

const me = { id: 7, name: 'Аня' } as Me;
const ilya = { id: 8, name: 'Илья' };
const hike: Chat = { id: 3, type: 'group', title: 'Поход', role: 'member' };

/**
 * Without a replacement, the spy passes requests on to the browser, so the tests work with real
 * tracks, and its recorded results let `allClosed` find them again.
 */
const asked = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
const call = () => running.group as GroupCall;
const toasts = () => $$('.toast').map(({ textContent }) => textContent);
/**
 * The list grows during a test; one that has to count from nothing again empties `Line.last.sent`
 * itself.
 */
const sent = <T extends keyof ClientFrames>(name: T) => Line.last.sent.filter(({ t }) => t === name).map(({ d }) => d as ClientFrames[T]);
/**
 * `more` is spread last, so it can replace any default, even the chat id, as the channel test does
 * with -5.
 */
const answer = (more: Partial<Joined> = {}) =>
  Line.last.push('gcall:joined', { chat_id: hike.id, mode: 'call', participants: [], now: Date.now(), ...more } satisfies Joined);

/** Checks that every opened track was stopped. */
async function allClosed(): Promise<void> {
  // A refused request becomes an empty stream. Otherwise one refusal would reject the whole
  // `Promise.all`, and the tracks of the other requests would go unchecked.
  const streams = await Promise.all(asked.mock.results.map(({ value }) => (value as Promise<MediaStream>).catch(() => new MediaStream())));
  expect(streams.flatMap((stream) => stream.getTracks()).filter(({ readyState }) => readyState === 'live')).toEqual([]);
}

// The previous call ends while its own line is still open. If it ended after the new line is
// accepted, its leave frame could be counted in the next test.
beforeEach(() => {
  running.group?.end();
  for (const toast of $$('.toast')) toast.remove();
  state.me = me;
  state.chats.set(hike.id, hike);
  socket.close();
  socket.open();
  Line.last.accept();
  asked.mockClear();
  // Relay requests are answered at once with an empty list; `undefined` leaves the other paths to
  // `service.next`.
  service.always = ({ path }) => (path === '/api/ice' ? { iceServers: [] } : undefined);
});

/** Joins without a media server. The failed request isn't remembered, so the next call asks again. */
async function join(...args: Parameters<typeof joinGroupCall>): Promise<void> {
  // This promise isn't awaited, because `enter` goes on only after `gcall:joined`, which the tests
  // push once this helper has returned.
  void joinGroupCall(...args);
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join')).toHaveLength(1));
}

// The two refusals have different causes: `hike` gives the user the role of a member, who may not
// start a stream, and then the socket is closed.
test('a call that can’t be joined says why, and opens nothing', async () => {
  await joinGroupCall(hike, true, 'stream');
  socket.close();
  await joinGroupCall(hike);
  expect(toasts()).toEqual(['Эфир может начать только администратор', 'Нет соединения с сервером']);
  expect([running.group, asked.mock.calls]).toEqual([null, []]);
});

// The call is in `running.group` before the first await, so a second tap on the same chat finds it
// without a toast, while chat 4 is refused with one.
test('a second tap finds the first call; whoever goes before it stands leaves nothing open', async () => {
  void joinGroupCall(hike, true);
  const first = call();
  await joinGroupCall(hike);
  await joinGroupCall({ id: 4, title: 'Другие' });
  expect([running.group, toasts()]).toEqual([first, ['Сначала завершите текущий звонок']]);
  // `enter` asks for the devices before it knows the way to the others, so tracks may still arrive
  // after the call has ended. They must be stopped, and no join may follow.
  bus.emit('page:end');
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(asked.mock.results).toHaveLength(1));
  await until(allClosed);
  expect([running.group, sent('gcall:join')]).toEqual([null, []]);

  // The refusal is queued three times, so up to three device requests of this join fail, not only
  // the first.
  for (let way = 0; way < 3; way++) asked.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  const refused = joinGroupCall(hike, true);
  (await service.next('GET /api/live/config')).answerText('', 500);
  await refused;
  expect(toasts()).toContain('Нет доступа к микрофону');
  // The single leave frame belongs to the call that the end of the page closed. A refused
  // microphone ends the call with `end(false)`, which sends none.
  expect([running.group, sent('gcall:join'), sent('gcall:leave').length]).toEqual([null, [], 1]);
});

test('what the service takes away is off, told once, and told to the others after every answer', async () => {
  await join(hike, true);
  expect(sent('gcall:join')).toEqual([{ chat_id: 3, video: true, mode: 'call', lk: false }]);
  answer({ participants: [{ user: ilya, video: false, muted: true }] });
  await until(() => expect(sent('gcall:media')).toMatchObject([{ video: true, muted: false }]));
  expect(call().peers.get(8)).toMatchObject({ muted: true, screen: false });
  // The participant is heard as soon as the service lets them speak again.
  const plays = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  call().players.play(8, 'mic', call().devices.mic!);
  // `contexts` holds the `this` of each `play`, here the element that plays the participant. It
  // starts muted because the answer listed them with `muted: true`.
  const player = plays.mock.contexts.at(-1) as HTMLMediaElement;
  expect(player.muted).toBe(true);
  Line.last.push('gcall:media', { chat_id: 3, user_id: 8, video: false, screen: false, muted: false, deaf: false });
  expect(player.muted).toBe(false);
  plays.mockRestore();
  // The track is kept here to check later that the camera was really stopped: its state must be
  // 'ended', not merely disabled.
  const camera = call().devices.picture;
  // After a lost connection, the user has fewer rights and the other participant has left.
  bus.emit('ws:open');
  expect(sent('gcall:join').at(-1)).toMatchObject({ again: true });
  // The second, equal answer changes no right, so it must not repeat the toasts. Both list no
  // participants, which removes the peer with id 8.
  for (let again = 0; again < 2; again++) answer({ can_speak: false, can_video: false });
  expect(toasts()).toEqual(['В этом канале вы можете только слушать', 'В этом канале вам нельзя включать камеру']);
  expect([call().devices.mic?.enabled, call().devices.cameraOn, camera?.readyState, call().peers.size]).toEqual([false, false, 'ended', 0]);
  expect(sent('gcall:media').at(-1)).toMatchObject({ video: false, muted: true });
  // Rights that come back don't switch anything on.
  answer({ can_vad: false });
  // A right that is absent from an answer counts as granted. The answer with only `can_vad: false`
  // therefore gives back speech by button, and the empty one after it lifts the button too.
  expect(toasts().at(-1)).toBe('Вам снова можно говорить');
  answer();
  expect(toasts().at(-1)).toBe('Вам снова можно говорить без кнопки — включите микрофон');
  expect([call().ptt, call().devices.mic?.enabled, call().devices.cameraOn]).toEqual([false, false, false]);
  await call().action('mute');
  await call().action('cam');
  expect([call().devices.mic?.enabled, call().devices.cameraOn]).toEqual([true, true]);
  // A frame about chat 4 must not touch the call in chat 3. The next frame does end it, and no
  // leave frame follows, since the service already knows.
  Line.last.push('gcall:ended', { chat_id: 4 });
  expect(running.group).not.toBeNull();
  Line.last.push('gcall:ended', { chat_id: 3, reason: 'kicked' });
  expect([running.group, sent('gcall:leave'), toasts().at(-1)]).toEqual([null, [], 'Вас отключили от голосового канала']);
  await allClosed();
});

test('who goes on in another window has off there what was off before, and after a lost line what is off by now', async () => {
  await join(hike);
  answer({ off: { mic: true, sound: true, camera: true } });
  await until(() =>
    expect(sent('gcall:media')).toMatchObject([{ muted: true, deaf: true, off: { mic: true, sound: true, camera: true } }]),
  );
  await call().action('deaf');
  await call().action('mute');
  bus.emit('ws:open');
  // The answer repeats the old `off`, but the call has joined before, so `enter` skips it. The
  // sound and the microphone stay on as the user set them, and only the untouched camera is still
  // reported as off.
  answer({ off: { mic: true, sound: true, camera: true } });
  expect([call().deaf, call().devices.mic?.enabled]).toEqual([false, true]);
  expect(sent('gcall:media').at(-1)).toMatchObject({ muted: false, off: { mic: false, sound: false, camera: true } });
});

test('whoever may neither speak nor show anything is not heard or seen, whatever their program sends', async () => {
  await join(hike);
  answer();
  const media = { chat_id: 3, video: false, screen: false, muted: true, deaf: false };
  Line.last.push('gcall:peer_joined', { user: ilya, ...media });
  const plays = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue();
  for (const slot of ['mic', 'sound'] as const) call().players.play(8, slot, call().devices.mic!);
  // Each pair is the microphone, then the sound of the screen. The first follows `muted`, the
  // second follows `screen`: with `muted: false, screen: false` the result is [false, true], and
  // with `muted: true, screen: true` it is [true, false].
  const muted = () => plays.mock.contexts.map((player) => (player as HTMLMediaElement).muted);
  expect(muted()).toEqual([true, true]);
  Line.last.push('gcall:media', { user_id: 8, ...media, muted: false });
  expect(muted(), 'the sound of a screen that they don’t show').toEqual([false, true]);
  Line.last.push('gcall:media', { user_id: 8, ...media, video: true, screen: true });
  expect(muted()).toEqual([true, false]);
  plays.mockRestore();
});

test('nobody is on air who only wanted to watch, and whoever comes second to go live watches', async () => {
  // Although an admin may start a stream, the one already running with host 8 makes the user a
  // viewer, and no device is asked for.
  await join({ ...hike, role: 'admin', active_call: { mode: 'stream', host: 8, count: 1, participants: [] } });
  expect([call().viewer, asked.mock.calls]).toEqual([true, []]);
  // `again`: if the stream has ended, joining must not start a new one.
  expect(sent('gcall:join')).toMatchObject([{ again: true }]);
  // Host 7 is the user. A viewer named as the host means that joining would have begun a new
  // stream, so the call ends and tells the service with one leave frame.
  answer({ mode: 'stream', host: 7 });
  expect([running.group, sent('gcall:leave').length]).toEqual([null, 1]);
  // `join` waits for exactly one join frame, so the one from the first half has to go.
  Line.last.sent.length = 0;
  await join({ ...hike, role: 'admin' }, true, 'stream');
  // The user asked to go live and has opened devices, but the answer names host 8. `enter` makes
  // them a viewer and closes the devices before it looks at the rights, so `can_speak: false`
  // brings no further toast.
  answer({ mode: 'stream', host: 8, can_speak: false });
  expect([call().viewer, toasts()]).toEqual([true, ['Эфир завершён']]);
  await allClosed();
});

const rings = { chat_id: 3, mode: 'call' as CallMode, title: 'Поход', from: ilya, video: true };
const news = () => $('.banner')?.textContent;

test('a ring is heard until somebody takes it, it is over, or the user wants quiet; a protected chat names nobody', async () => {
  const log: string[] = [];
  window.QuorvexNative = { incomingCall: (name) => log.push(`ring ${name}`), callEnded: () => log.push('end') };
  // Reading empties the log, so each check sees only what happened since the one before.
  const told = () => log.splice(0);
  state.chats.set(3, { ...hike, muted: true });
  showRing(rings);
  expect([news(), told()]).toEqual([undefined, []]);

  state.chats.set(3, hike);
  showRing(rings);
  expect(news()).toContain('Илья зовёт в видеозвонок');
  const there = { mode: 'call' as CallMode, count: 1, participants: [ilya] };
  followRing({ chat_id: 3, state: there });
  // Somebody else in the call doesn't stop the ring; it stops once the user's own id, 7, is among
  // the participants.
  expect(told()).toEqual(['ring Поход: групповой звонок']);
  // The user has answered on another device.
  followRing({ chat_id: 3, state: { ...there, participants: [ilya, me] } });
  expect(told()).toEqual(['end']);
  state.chats.set(3, { ...hike, locked: true });
  showRing(rings);
  expect([news(), ...told()].join()).not.toMatch(/Поход|Илья/);
  $('.banner [data-quiet]')?.click();
  expect([told(), running.group]).toEqual([['end'], null]);

  // With the chat gone from `state.chats`, the call has to take its id and title from the ring
  // itself.
  state.chats.delete(3);
  showRing(rings);
  bus.emit('native:call', 'answer');
  await until(() => expect(call()).toMatchObject({ chatId: 3, title: 'Поход' }));
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join')).toHaveLength(1));
  expect(told()).toEqual(['ring Поход: групповой звонок', 'end']);
  // The user is already in this call, so another ring for it stays silent.
  showRing(rings);
  expect(told()).toEqual([]);
  // The window is shared by the tests, so a bridge left here would also receive the rings of later
  // ones.
  delete window.QuorvexNative;
});

test('whoever is moved to another channel keeps the microphone off, and sees no more of the call than before', async () => {
  const channel = { id: 5, title: 'Лобби', kind: 'voice' };
  const server = { ...hike, type: 'group' as const, title: 'Сервер' };
  joinVoice(server, channel);
  (await service.next('GET /api/live/config')).answerText('', 500);
  // Channel 5 becomes chat -5, and a kind other than 'video' gives the mode 'room' without a
  // camera.
  await until(() => expect(sent('gcall:join')).toMatchObject([{ chat_id: -5, mode: 'room', video: false }]));
  const lobby = call();
  expect(lobby.window?.minimized).toBe(true);
  await lobby.action('mute');
  const move = { chat_id: -5, server_id: 3, to: 6 };
  void obeyMove(move);
  // The user isn't in chat -9, so `obeyMove` returns before its request, and one answer about the
  // server is enough.
  void obeyMove({ ...move, chat_id: -9 });
  (await service.next('GET /api/servers/3')).answerText(
    JSON.stringify({ chat: server, channels: [channel, { id: 6, title: 'Игры' }] }),
    200,
  );
  await until(() => expect(running.group?.chatId).toBe(-6));
  expect([call().title, call().muted, call().window?.minimized, lobby.signal.aborted]).toEqual(['🔊 Игры · Сервер', true, true, true]);
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join')).toHaveLength(2));
  // The new call opens its own microphone but keeps it disabled, as the user left it in the lobby.
  // Only the old channel is left.
  expect([call().devices.mic?.enabled, sent('gcall:leave')]).toEqual([false, [{ chat_id: -5 }]]);

  // A moderator who moves the user doesn't switch on their camera.
  void obeyMove({ chat_id: -6, server_id: 3, to: 7 });
  // By itself, `joinVoice` would open a video channel at full size with the camera on. `obeyMove`
  // passes the present camera state, here off, and minimises the call again afterwards.
  const films = JSON.stringify({ chat: server, channels: [{ id: 7, title: 'Кино', kind: 'video' }] });
  (await service.next('GET /api/servers/3')).answerText(films, 200);
  await until(() => expect(running.group?.chatId).toBe(-7));
  // The call stays minimised, and the server doesn't open.
  expect([call().window?.minimized, $('.srv')]).toEqual([true, null]);
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join').at(-1)).toMatchObject({ chat_id: -7, mode: 'call', video: false }));
  // A full channel doesn't end the user's present call.
  call().end();
  Line.last.sent.length = 0;
  await join(hike);
  // Chat 3 has a positive id, so `joinVoice` doesn't offer that call for replacement. It remains
  // in `running.group`, and because nothing was replaced, it isn't minimised either.
  joinVoice(server, channel);
  expect([running.group?.chatId, call().window?.minimized]).toEqual([3, false]);
});

test('nobody loses the channel in which they talk for one that they can’t enter', async () => {
  await join({ ...hike, id: -5 }, false, 'room');
  const lobby = call();
  // One participant with a limit of one is full, as the check is `count >= user_limit`.
  joinVoice(hike, { id: 6, title: 'Игры', user_limit: 1, voice: { mode: 'room', count: 1, participants: [ilya] } });
  socket.close();
  // This channel has room, so the refusal comes from the closed socket. It must come before the
  // lobby is ended, or the user would be in neither channel.
  joinVoice(hike, { id: 6, title: 'Игры' });
  expect(toasts()).toEqual(['В этом канале уже нет места', 'Нет соединения с сервером']);
  expect([running.group, lobby.signal.aborted]).toEqual([lobby, false]);
});

test.each(['can_speak', 'can_vad'])('a microphone that a channel kept closed (%s) isn’t opened by the next one', async (right) => {
  await join({ ...hike, id: -5 }, false, 'room');
  answer({ chat_id: -5, mode: 'room', [right]: false });
  joinVoice(hike, { id: 6, title: 'Игры' });
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join')).toHaveLength(2));
  // The new channel hasn't answered yet, so neither restriction applies in it. The microphone
  // still stays off, because what the last channel closed is for the user to open.
  expect([call().chatId, call().ptt, call().noSpeak, call().devices.mic?.enabled]).toEqual([-6, false, false, false]);
});

test('whoever talks with one person isn’t heard in a channel into which they are put meanwhile', async () => {
  await join({ ...hike, id: -5 }, false, 'room');
  // `turnTo` makes the one-to-one call the active one and sets the group call to `away`, which
  // closes its microphone without counting as the user's own mute.
  setRunning('one', { hold() {}, goOn() {} } as typeof running.one);
  turnTo('one');
  expect([call().away, call().devices.mic?.enabled]).toEqual([true, false]);
  joinVoice(hike, { id: 6, title: 'Игры' });
  (await service.next('GET /api/live/config')).answerText('', 500);
  await until(() => expect(sent('gcall:join')).toHaveLength(2));
  expect([call().chatId, call().away, call().devices.mic?.enabled]).toEqual([-6, true, false]);
  // When the other call is gone, the microphone opens by itself, since the user never switched it
  // off.
  setRunning('one', null);
  expect([call().away, call().devices.mic?.enabled]).toEqual([false, true]);
});

test('over a media server, people see, hear and mute each other; one that can’t be reached ends the call', async () => {
  // The first load fails, and later ones give the simulated room. The successful config answer is
  // remembered, so the second join asks for none; a test placed after this one would wait in vain
  // for that request.
  const load = vi.spyOn(mediaClient, 'load').mockRejectedValueOnce(new Error('нет модуля')).mockResolvedValue(openStandin);
  const live = joinGroupCall(hike, true);
  (await service.next('GET /api/live/config')).answer({ livekit: true });
  await live;
  expect([running.group, toasts()]).toEqual([null, ['Медиасервер недоступен: нет модуля']]);

  const events = {
    came: vi.fn(),
    left: vi.fn(),
    onTrack: vi.fn(),
    gone: vi.fn(),
    muted: vi.fn(),
    speaking: vi.fn(),
    allowed: vi.fn(),
    lost: vi.fn(),
  };
  // A second client in the same room plays the other participant, so the test sees both what the
  // user receives and what reaches the others.
  const other = openStandin(events satisfies RoomEvents);
  await other.connect('ws://hub', JSON.stringify(ilya));
  const picture = document.createElement('canvas').captureStream().getVideoTracks()[0];
  await other.send('picture', picture, true);
  void joinGroupCall(hike, true);
  await until(() => expect(sent('gcall:join')).toMatchObject([{ lk: true }]));
  answer();
  // The token is requested only after `gcall:joined`, because `enter` connects to the media server
  // last.
  (await service.next('POST /api/live/token')).answer({ url: 'ws://hub', token: JSON.stringify(me), can_publish: true });
  await until(() => expect(events.onTrack.mock.calls.map(([, slot]) => slot)).toEqual(['mic', 'picture']));
  const peer = call().peers.get(8);
  expect(peer).toMatchObject({ video: true, screen: true, muted: false, connecting: false });
  const video = document.createElement('video');
  peer?.show(video);
  expect((video.srcObject as MediaStream).getTracks()).toEqual([picture]);
  await other.send('picture', null, false);
  // Without a picture, `show` must clear the element, or the last frame of the ended track could
  // remain.
  peer?.show(video);
  expect([peer?.video, video.srcObject]).toEqual([false, null]);
  other.setMic(false);
  expect(peer?.muted).toBe(true);
  await call().devices.setCamera(false);
  await until(() => expect(events.gone).toHaveBeenCalledWith(7, 'picture', expect.anything()));
  // The media server has removed the microphone, and accepts it again.
  answer({ can_speak: false });
  call().devices.close();
  // The microphone was already announced once, so the earlier calls are cleared to prove that it
  // is sent anew.
  events.onTrack.mockClear();
  answer();
  await until(() => expect(events.onTrack.mock.calls.map(([, slot]) => slot)).toContain('mic'));
  expect(call().devices.mic?.enabled).toBe(false);
  call().end();
  expect(events.left).toHaveBeenCalledWith(7);
  await allClosed();
  load.mockRestore();
});
