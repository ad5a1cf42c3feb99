/*
 * Plays calls between two people and in groups over real connections: people send frames as their
 * windows would, and the tests check what the others hear and what the chat keeps. Time limits
 * aren't waited for, since `pass` makes stored timers due. That something was not sent is checked
 * with `got` after `settled`, when earlier frames have surely arrived. The last tests set
 * variables of the process for relays and a media server, some with a small HTTP server in its
 * place.
 */
import { createHmac } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import type { IceServers } from '#common/records/calls';
import type { Message, ServerFrames } from '#common/types';
import type { Due } from '../base/timers';
import { groupOf, newcomer, PASSWORD, Person, restart, service, useService } from '../testing';

useService();

/** Another window of the same browser. */
const windowOf = ({ me, token }: Person): Promise<Person> => new Person(me, token).listen();
/** Another device of the same user. */
async function deviceOf({ me, ask }: Person): Promise<Person> {
  // Signs in again and so gets a token of its own, while `windowOf` shares the token. The service
  // tells the two apart: after an answer, one hears `answered_in_window`, the other
  // `answered_elsewhere`.
  const { body } = await ask<{ token: string }>('POST', '/api/auth/login', { username: me.username, password: PASSWORD });
  return new Person(me, body.token).listen();
}
const comers = (count: number): Promise<Person[]> => Promise.all(Array.from({ length: count }, async () => (await newcomer()).listen()));

/** Lets timers of this name run at once. */
function pass(name: keyof Due): void {
  // Timers are rows in the database, so moving their time to 0 makes them due without waiting.
  // There must be such a row already, so first cause what sets the timer.
  service.db.run`UPDATE timers SET at = 0 WHERE name = ${name}`;
  service.timers.begin();
}

/**
 * A frame that was heard is no longer in `frames`. That is why later checks can expect `got` to be
 * empty for a kind of frame that did come once.
 */
const hears = <T extends keyof ServerFrames>(who: Person, t: T, fits?: (d: ServerFrames[T]) => boolean) =>
  who.hear<ServerFrames[T]>(t, fits);
async function loseLine(who: Person): Promise<void> {
  // The service notices a closed line a little later, so a test that went on at once could be
  // faster. `online` is about the person, not the window: with a second window open, this would
  // never become false.
  who.leave();
  await expect.poll(() => service.realtime.online(who.me.id)).toBe(false);
}

/** Waits for an answer to `ping`: frames come in order, so all earlier ones have arrived. */
async function settled(...people: Person[]): Promise<void> {
  for (const who of people) {
    who.send('ping', {});
    await who.hear('pong');
  }
}
/**
 * Looks at what is there now and doesn't wait. Call `settled` first, or an empty list proves
 * nothing.
 */
const got = (who: Person, t: string): unknown[] => who.frames.filter((frame) => frame.t === t).map(({ d }) => d);

const offer = { type: 'offer', sdp: { type: 'offer', sdp: 'v=0' } };

test('one person calls another: every window rings, one answers, and only then do they learn how to connect', async () => {
  const [anna, boris] = await comers(2);
  const [phone, tablet] = [await windowOf(boris), await deviceOf(boris)];
  anna.send('call:start', { call_id: 'a', to: boris.me.id, video: true });
  expect(await hears(boris, 'call:incoming')).toMatchObject({ call_id: 'a', video: true, from: { id: anna.me.id, name: anna.me.name } });
  await hears(phone, 'call:incoming');
  // This window opens after the call has begun, and still has to ring.
  const late = await windowOf(boris);
  await hears(late, 'call:incoming');
  phone.send('call:ringing', { call_id: 'a' });
  await hears(anna, 'call:ringing');
  // Before the call is accepted, signals go nowhere. They tell how to reach a device, and the
  // called person hasn't agreed to anything yet.
  for (const who of [anna, phone]) who.send('call:signal', { call_id: 'a', data: offer });
  await settled(anna, phone, boris);
  expect([...got(anna, 'call:signal'), ...got(phone, 'call:signal'), ...got(boris, 'call:signal')]).toEqual([]);

  phone.send('call:accept', { call_id: 'a' });
  await hears(anna, 'call:accepted');
  // Both stop ringing because the phone has answered, but for different reasons: this window
  // shares the phone's token, and the tablet has signed in by itself.
  expect(await hears(boris, 'call:end')).toEqual({ call_id: 'a', reason: 'answered_in_window' });
  expect(await hears(tablet, 'call:end')).toEqual({ call_id: 'a', reason: 'answered_elsewhere' });
  anna.send('call:signal', { call_id: 'a', data: offer });
  expect(await hears(phone, 'call:signal')).toEqual({ call_id: 'a', data: offer });

  // A lost connection keeps the place in the call. The window gets it back with its first frame.
  await loseLine(anna);
  await anna.listen();
  phone.send('call:signal', { call_id: 'a', data: offer });
  await hears(anna, 'call:signal');
  anna.send('call:signal', { call_id: 'a', data: { type: 'ice', candidate: null } });
  await hears(phone, 'call:signal');
  // The line was lost and came back, and no timer may be left that could end the call later.
  expect(service.db.number`SELECT count(*) FROM timers WHERE name = 'call line lost'`).toBe(0);

  phone.send('call:end', { call_id: 'a', reason: 'hangup' });
  expect(await hears(anna, 'call:end')).toEqual({ call_id: 'a', reason: 'hangup' });
  const message = await hears(anna, 'message');
  expect(message).toMatchObject({
    type: 'call',
    media: { status: 'done', video: true, duration: expect.any(Number) },
    sender: { id: anna.me.id },
  });
});

// Each row names what happens, the reason in `call:end`, the status in the chat's message, and the
// action. The reason alone doesn't settle the status: `hangup` gives `declined` if Boris sends it
// and `cancelled` if Anna does.
test.each<[what: string, reason: string, status: string, end: (anna: Person, boris: Person, call_id: string) => unknown]>([
  ['nobody answers', 'timeout', 'missed', () => pass('call unanswered')],
  ['they decline', 'hangup', 'declined', (_, boris, call_id) => boris.send('call:end', { call_id, reason: 'hangup' })],
  ['they talk already', 'busy', 'busy', (_, boris, call_id) => boris.send('call:end', { call_id, reason: 'busy' })],
  ['the caller gives up', 'hangup', 'cancelled', (anna, _, call_id) => anna.send('call:end', { call_id, reason: 'hangup' })],
  [
    'the caller is gone',
    'lost',
    'cancelled',
    async (anna) => {
      // Losing the line doesn't end the ringing by itself, but sets a timer. The order matters,
      // since `pass` can move the timer once it exists.
      await loseLine(anna);
      pass('call line lost');
    },
  ],
])('a call ends unheld: %s', async (what, reason, status, end) => {
  const [anna, boris] = await comers(2);
  const tablet = await deviceOf(boris);
  // The title serves as the id, so the rows don't get in each other's way.
  const call_id = what;
  anna.send('call:start', { call_id, to: boris.me.id, video: false });
  await hears(boris, 'call:incoming');
  await end(anna, boris, call_id);
  // Picks a side that surely hears of the end. If the caller gave up or is gone, that is Boris; if
  // he declined, was busy or didn't answer, it is Anna.
  const other = status === 'cancelled' ? boris : anna;
  expect(await hears(other, 'call:end')).toEqual({ call_id, reason });
  // On the called person's other device, a busy line would seem to be the caller's.
  expect(await hears(tablet, 'call:end')).toEqual({ call_id, reason: reason === 'busy' ? 'hangup' : reason });
  const message = (await hears(boris, 'message')) as Message;
  expect(message).toMatchObject({ type: 'call', media: { status } });
  // Somebody who has declined a call doesn't get it as unread.
  expect((await boris.chat(message.chat_id)).unread).toBe(status === 'declined' ? 0 : 1);
  // The rest is about a caller who was offline when the call ended. In the other rows, Anna has
  // kept her line.
  if (reason !== 'lost') return;
  // A window that reconnects later learns that the call is over.
  expect(await hears(await anna.listen(), 'call:end')).toEqual({ call_id, reason });
});

test('who loses the line while it rings stays in the call; whether two still talk, their devices know', async () => {
  const [anna, boris] = await comers(2);
  const waits = (name: keyof Due = 'call line lost') => service.db.number`SELECT count(*) FROM timers WHERE name = ${name}`;
  const start = { call_id: 'blip', to: boris.me.id, video: false };
  anna.send('call:start', start);
  await hears(boris, 'call:incoming');
  await loseLine(anna);
  // While it rings, the loss of the caller's line starts the time after which the call is given
  // up.
  expect(waits()).toBe(1);
  await anna.listen();
  // The same `call_id` again is no second call. It shows that Anna is back, so the timer has to
  // go.
  anna.send('call:start', start);
  await settled(anna);
  expect(waits()).toBe(0);
  boris.send('call:accept', { call_id: 'blip' });
  await hears(anna, 'call:accepted');

  await loseLine(anna);
  // After the answer, one lost line sets no timer, because Boris is still connected. The next test
  // shows that it is different when both are gone.
  expect(waits()).toBe(0);
  await anna.listen();
  // The call ends while Anna is offline, and is forgotten before she is back.
  await loseLine(anna);
  boris.send('call:end', { call_id: 'blip', reason: 'failed' });
  await settled(boris);
  // Makes the service drop what it still knew of the ended call. The poll below waits until the
  // timer has run.
  pass('call forgotten');
  await expect.poll(() => waits('call forgotten')).toBe(0);
  await anna.listen();
  anna.send('call:signal', { call_id: 'blip', data: { type: 'ice', candidate: null } });
  // Boris ended it with `failed`, but that was forgotten together with the call. A signal for an
  // unknown call gets `hangup`, so the window doesn't stay in a call that is over.
  expect(await hears(anna, 'call:end')).toEqual({ call_id: 'blip', reason: 'hangup' });
});

test('a call of which neither says anything any more is over some time', async () => {
  const [anna, boris] = await comers(2);
  anna.send('call:start', { call_id: 'silent', to: boris.me.id, video: false });
  await hears(boris, 'call:incoming');
  boris.send('call:accept', { call_id: 'silent' });
  await hears(anna, 'call:accepted');
  for (const who of [anna, boris]) await loseLine(who);
  // With both lines lost, nobody is left to say that the call goes on, and the timer ends it.
  pass('call line lost');
  const { id } = await anna.chatWith(boris);
  const last = async () => (await anna.chat(id)).last_message;
  // The call had been accepted, so it counts as `done` and not as missed, although hardly any time
  // went by. Nobody is connected to hear of it, hence the poll through the API.
  await expect.poll(last).toMatchObject({ type: 'call', media: { status: 'done', duration: 0 } });
});

test('a call of two outlasts a restart, and its end is passed on', async () => {
  const [anna, boris] = await comers(2);
  anna.send('call:start', { call_id: 'long', to: boris.me.id, video: false });
  await hears(boris, 'call:incoming');
  boris.send('call:accept', { call_id: 'long' });
  await hears(anna, 'call:accepted');
  // The connections break here, but the call must be kept. Each person then connects again and
  // sends a frame for the call, by which their window takes its place again.
  await restart();
  for (const who of [anna, boris]) {
    await who.listen();
    who.send('call:signal', { call_id: 'long', data: { type: 'ice', candidate: null } });
  }
  // Boris's signal reaches Anna, so the two are joined again before she hangs up.
  await hears(anna, 'call:signal');
  anna.send('call:end', { call_id: 'long', reason: 'hangup' });
  expect(await hears(boris, 'call:end')).toEqual({ call_id: 'long', reason: 'hangup' });
  expect(await hears(boris, 'message')).toMatchObject({ type: 'call', media: { status: 'done' } });
});

test('of two calls that meet, the chat tells of the one in which they talked', async () => {
  const [anna, boris] = await comers(2);
  anna.send('call:start', { call_id: 'hers', to: boris.me.id, video: false });
  await hears(boris, 'call:incoming');
  // Now two calls of the same pair ring at once. Boris ends his own and accepts hers.
  boris.send('call:start', { call_id: 'his', to: anna.me.id, video: false });
  await hears(anna, 'call:incoming');
  boris.send('call:end', { call_id: 'his', reason: 'hangup' });
  boris.send('call:accept', { call_id: 'hers' });
  await hears(anna, 'call:accepted');
  anna.send('call:end', { call_id: 'hers', reason: 'hangup' });
  // The first message that Boris hears is already that of the accepted call. Had the other one
  // left a `cancelled` in the chat, it would have come first.
  expect(await hears(boris, 'message')).toMatchObject({ type: 'call', media: { status: 'done' }, sender: { id: anna.me.id } });
});

test('what was said while a line was lost is learned afterwards', async () => {
  const [anna, boris] = await comers(2);
  const phone = await windowOf(boris);
  anna.send('call:start', { call_id: 'late', to: boris.me.id, video: false });
  await hears(phone, 'call:incoming');
  await loseLine(anna);
  phone.send('call:accept', { call_id: 'late' });
  // Boris's first window is told of the answer, so the service has handled it before Anna comes
  // back.
  await hears(boris, 'call:end');
  await anna.listen();
  // The frame was due while she was offline, so she gets it on her return. Otherwise her window
  // would go on ringing.
  expect(await hears(anna, 'call:accepted')).toEqual({ call_id: 'late' });
  // Another window that rings, or answers only now, is told that the call is taken.
  for (const t of ['call:ringing', 'call:accept']) {
    // Empties the list, so that the `call:end` heard next is the answer to this frame and not an
    // earlier one.
    boris.frames.length = 0;
    boris.send(t, { call_id: 'late' });
    expect(await hears(boris, 'call:end')).toEqual({ call_id: 'late', reason: 'answered_in_window' });
  }
  boris.frames.length = 0;
  boris.send('call:ringing', { call_id: 'unknown' });
  // An id that the service doesn't know is answered as well, so that the window stops ringing.
  expect(await hears(boris, 'call:end')).toEqual({ call_id: 'unknown', reason: 'hangup' });
});

test('nobody is called against their will', async () => {
  const [anna, boris] = await comers(2);
  await boris.ask('PATCH', '/api/me', { privacy: { calls: 'nobody' } });
  anna.send('call:start', { call_id: 'c', to: boris.me.id, video: false });
  // The caller learns the reason at once, and the called person doesn't hear that anybody tried.
  expect(await hears(anna, 'call:end')).toEqual({ call_id: 'c', reason: 'privacy' });
  await settled(boris);
  expect(got(boris, 'call:incoming')).toEqual([]);
});

test('a group talks: those who come meet those who are there, and a lost line rings nobody again', async () => {
  const [anna, boris, vera] = await comers(3);
  const { id: chat_id, active_call, perms } = await groupOf(anna, boris, vera);
  expect([active_call, perms]).toMatchObject([null, { start_calls: 0 }]);
  const join = { chat_id, video: false, mode: 'call', lk: false };
  anna.send('gcall:join', join);
  expect(await hears(anna, 'gcall:joined')).toMatchObject({ chat_id, mode: 'call', participants: [], can_speak: true, watch: null });
  expect(await hears(boris, 'gcall:ring')).toMatchObject({ chat_id, title: 'Друзья', from: { id: anna.me.id }, video: false });
  // Vera is in the group but not in the call. She gets its state, from which her chat can show who
  // is talking.
  expect(await hears(vera, 'gcall:state')).toMatchObject({ chat_id, state: { count: 1, participants: [{ id: anna.me.id }] } });

  const media = { video: false, screen: false, muted: true, deaf: false };
  // The service keeps what Anna has switched on and off, and Boris, who comes after that, finds it
  // in his list of participants.
  anna.send('gcall:media', { chat_id, ...media });
  boris.send('gcall:join', { ...join, video: true });
  expect(await hears(boris, 'gcall:joined')).toMatchObject({ participants: [{ user: { id: anna.me.id }, ...media }] });
  expect(await hears(anna, 'gcall:peer_joined')).toMatchObject({ user: { id: boris.me.id }, video: true });
  const data = { description: { type: 'offer', sdp: 'v=0' } };
  boris.send('gcall:signal', { chat_id, to: anna.me.id, data });
  expect(await hears(anna, 'gcall:signal')).toEqual({ chat_id, from: boris.me.id, data });
  // Only participants can send signals.
  vera.send('gcall:signal', { chat_id, to: anna.me.id, data });
  await settled(vera, anna);
  expect(got(anna, 'gcall:signal')).toEqual([]);

  await loseLine(boris);
  // Drops the ring of the first call, so that a ring found later can only come from Boris's
  // return.
  vera.frames.length = 0;
  await boris.listen();
  boris.send('gcall:join', join);
  await hears(boris, 'gcall:joined');
  await settled(anna, vera);
  // For the others, Boris was never away: nobody hears that he left or came, and Vera's window
  // doesn't ring again. The `gcall:peer_joined` of his first arrival was heard above and so is no
  // longer in the list.
  expect([...got(anna, 'gcall:peer_joined'), ...got(anna, 'gcall:peer_left'), ...got(vera, 'gcall:ring')]).toEqual([]);
  // Anna and Boris make 2. Counting his second join as another participant would make 3.
  expect((await vera.chat(chat_id)).active_call).toMatchObject({ count: 2 });

  // Leaving the group ends the call for a member.
  await anna.ask('DELETE', `/api/chats/${chat_id}/members/${boris.me.id}`);
  await hears(boris, 'gcall:ended');
  expect(await hears(anna, 'gcall:peer_left')).toEqual({ chat_id, user_id: boris.me.id });
  anna.send('gcall:leave', { chat_id });
  // The frame without a `state` means that the call is over. The condition skips earlier ones that
  // tell of a changed number of people.
  await hears(vera, 'gcall:state', ({ state }) => !state);
  expect(await hears<'message'>(vera, 'message', ({ type }: Message) => type === 'call')).toMatchObject({ media: { status: 'done' } });
  // After a long offline time, the client doesn't begin a new call.
  vera.frames.length = anna.frames.length = 0;
  // With `again`, the window asks to return to a call, not to begin one. As there is none any
  // more, it hears `gcall:ended` and the group isn't rung.
  anna.send('gcall:join', { ...join, again: true });
  await hears(anna, 'gcall:ended');
  await settled(vera);
  expect(got(vera, 'gcall:ring')).toEqual([]);
});

test('another window that takes the call over learns what was off in the one before', async () => {
  const [anna] = await comers(1);
  const other = await windowOf(anna);
  const { id: chat_id } = await groupOf(anna);
  const join = { chat_id, video: false, mode: 'call', lk: false };
  anna.send('gcall:join', join);
  // Nothing is known yet about what she has switched off, because this window hasn't told.
  expect((await hears(anna, 'gcall:joined')).off).toBeUndefined();
  // Anna's call is on hold in that window. Its `muted` doesn't change what she has switched off herself.
  const off = { mic: false, sound: true };
  anna.send('gcall:media', { chat_id, video: false, screen: false, muted: true, deaf: true, off });
  // Frames of two connections have no order between them. Without this wait, the other window
  // could join before `off` has arrived.
  await settled(anna);
  other.send('gcall:join', { ...join, again: true });
  expect(await hears(other, 'gcall:joined')).toMatchObject({ off });
  // A person has one place in a call. The window that loses it is told that it went to another
  // window of the same browser.
  expect(await hears(anna, 'gcall:ended')).toEqual({ chat_id, reason: 'in window' });
});

test('a device whose line was lost does not take the call back from the one with which its owner went on', async () => {
  const [anna] = await comers(1);
  const phone = await deviceOf(anna);
  const { id: chat_id } = await groupOf(anna);
  const join = { chat_id, video: false, mode: 'room', lk: false };
  anna.send('gcall:join', join);
  await hears(anna, 'gcall:joined');
  // `loseLine` would wait in vain here: the phone is connected, so Anna stays online all the time.
  anna.leave();
  phone.send('gcall:join', { ...join, again: true });
  await hears(phone, 'gcall:joined');
  await anna.listen();
  // `back` is the difference from the phone's join above. It marks a return after a lost line,
  // which may not take the place from the device that has gone on meanwhile; without it, a join
  // takes the call over.
  anna.send('gcall:join', { ...join, again: true, back: true });
  await hears(anna, 'gcall:ended');
  await settled(phone);
  expect(got(phone, 'gcall:ended')).toEqual([]);
});

test('no place is kept in a call for a device that was signed out', async () => {
  const [anna, boris] = await comers(2);
  const { id: chat_id } = await groupOf(anna, boris);
  for (const who of [anna, boris]) {
    who.send('gcall:join', { chat_id, video: false, mode: 'call', lk: false });
    await hears(who, 'gcall:joined');
  }
  boris.send('call:start', { call_id: 'out', to: anna.me.id, video: false });
  await hears(anna, 'call:incoming');
  // Signing out differs from losing the line: no timer is passed here, and still Boris's place in
  // the group's call and the call that he has started both end.
  await boris.post('/api/auth/logout');
  expect(await hears(anna, 'gcall:peer_left')).toEqual({ chat_id, user_id: boris.me.id });
  expect(await hears(anna, 'call:end')).toEqual({ call_id: 'out', reason: 'hangup' });
});

test('those in a call hear what is said and felt there, and see who gave whom how much', async () => {
  const [anna, boris, vera] = await comers(3);
  const { id: chat_id } = await groupOf(anna, boris, vera);
  const join = { chat_id, video: false, mode: 'room', lk: false };
  for (const who of [anna, boris]) {
    who.send('gcall:join', join);
    await hears(who, 'gcall:joined');
  }
  // Vera sends hers from outside the call. It must reach nobody, not even herself.
  boris.send('live:chat', { chat_id, text: 'Привет' });
  boris.send('live:react', { chat_id, emoji: '🔥' });
  vera.send('live:chat', { chat_id, text: 'Я снаружи' });
  for (const who of [anna, boris]) {
    expect(await hears(who, 'live:chat')).toMatchObject({ chat_id, user: { id: boris.me.id }, text: 'Привет' });
    expect(await hears(who, 'live:react')).toEqual({ chat_id, emoji: '🔥' });
  }
  const tip = { chat_id, to_user_id: anna.me.id, amount: 150.5, key: 'once' };
  // The second request has the same key, as if the first answer had been lost. It must succeed
  // without giving anything again.
  for (let tries = 0; tries < 2; tries++) await boris.post('/api/live/tip', tip);
  const given = { chat_id, from: { id: boris.me.id }, to: { id: anna.me.id }, amount: 150.5 };
  for (const who of [anna, boris]) expect(await hears(who, 'live:tip')).toMatchObject(given);
  // One tip was added to 1000. Had the repeated request counted too, the balance would be 1301.
  expect(await anna.get('/api/wallet')).toMatchObject({ balance: 1150.5 });
  await settled(anna, boris, vera);
  // The frames heard above are gone from the lists, so anything left here would be a second tip,
  // or Vera's words from outside.
  expect([got(anna, 'live:chat'), got(anna, 'live:tip'), got(vera, 'live:chat')]).toEqual([[], [], []]);
  // Refused are nothing, a negative amount, 5000, somebody outside the call, and oneself. Each
  // case has its own key, because with a used key the service would treat it as a repeat and not
  // check it.
  for (const change of [{ amount: 0 }, { amount: -5 }, { amount: 5000 }, { to_user_id: vera.me.id }, { to_user_id: boris.me.id }])
    await expect(boris.post('/api/live/tip', { ...tip, key: JSON.stringify(change), ...change })).rejects.toThrow();
  await expect(vera.post('/api/live/tip', { ...tip, key: 'from outside' })).rejects.toThrow();
});

test('those in a call watch one video: each change goes to all, but not what came too late for it', async () => {
  const [anna, boris, vera] = await comers(3);
  const { id: chat_id } = await groupOf(anna, boris, vera);
  for (const who of [anna, boris]) {
    who.send('gcall:join', { chat_id, video: false, mode: 'room', lk: false });
    await hears(who, 'gcall:joined');
  }
  const set = { chat_id, kind: 'yt', src: 'dQw4w9WgXcQ', title: 'YouTube' };
  // Neither people outside the call nor unsafe addresses can start a video.
  vera.send('watch:set', set);
  // Two addresses that must be refused go before a good one. The first state that Anna hears is
  // that of the good one, so the others changed nothing.
  boris.send('watch:set', { ...set, src: 'a?b=c/../' });
  boris.send('watch:set', { ...set, kind: 'file', src: 'javascript:alert(1)' });
  boris.send('watch:set', set);
  const { watch, by, action } = await hears(anna, 'watch:state');
  expect([watch, by, action]).toMatchObject([{ kind: 'yt', src: set.src, playing: true, pos: 0 }, { id: boris.me.id }, 'start']);
  await hears(boris, 'watch:state');
  // A change names the video that it is meant for, which matters further down.
  anna.send('watch:ctl', { chat_id, id: watch!.id, playing: false, pos: 12.5 });
  expect(await hears(boris, 'watch:state')).toMatchObject({ watch: { id: watch!.id, playing: false, pos: 12.5 }, by: { id: anna.me.id } });

  vera.send('gcall:join', { chat_id, video: false, mode: 'room', lk: false });
  // Who joins later gets the video as it stands. It is paused, so its position is still 12.5.
  expect(await hears(vera, 'gcall:joined')).toMatchObject({ watch: { id: watch!.id, pos: 12.5 } });
  boris.send('watch:set', { ...set, src: 'another_one' });
  // Still carries the id of the first video, although another one has begun. If the service took
  // it, the new video would be paused at 40.
  boris.send('watch:ctl', { chat_id, id: watch!.id, playing: false, pos: 40 });
  boris.send('watch:set', { chat_id, src: null });
  // Vera hears the start of the second video and right after it the end. No state with position 40
  // comes between them.
  expect(await hears(vera, 'watch:state')).toMatchObject({ watch: { src: 'another_one', playing: true }, action: 'start' });
  expect(await hears(vera, 'watch:state')).toMatchObject({ watch: null, by: { id: boris.me.id } });
});

test('who may not join learns why', async () => {
  const people = await comers(10);
  const { id: chat_id } = await groupOf(...people);
  const join = { chat_id, video: false, mode: 'call', lk: false };
  const refusal = async (who: Person, more: object) => {
    who.send('gcall:join', { ...join, ...more });
    // Each attempt is answered by `gcall:error` to the sender, whose text tells the reason.
    return (await hears(who, 'gcall:error')).error;
  };
  // Boundaries differ by person: an ordinary member of this group may not begin a call, but may
  // join one that is running. So the loop below lets the founder go first.
  expect(await refusal(people[1], {})).toBe('Здесь нельзя начать звонок');
  expect(await refusal(people[1], { mode: 'stream' })).toBe('Эфир может начать только администратор');
  expect(await refusal(people[1], { chat_id: -999999 })).toBe('Такого голосового канала нет');
  // The chat exists, but the newcomer isn't in it, and the answer doesn't reveal that there is
  // such a chat.
  expect(await refusal((await comers(1))[0], {})).toBe('Чат не найден');
  for (const who of people.slice(0, 8)) {
    who.send('gcall:join', join);
    await hears(who, 'gcall:joined');
  }
  // Eight people have joined, numbers 0 to 7, which fills the call. Number 8 is the ninth.
  expect(await refusal(people[8], {})).toBe('В звонке уже нет места');
});

test('a stream has one host, and ends with them', async () => {
  const [anna, boris] = await comers(2);
  const { id: chat_id } = await groupOf(anna, boris);
  anna.send('gcall:join', { chat_id, video: true, mode: 'stream', lk: false });
  expect(await hears(boris, 'gcall:ring')).toMatchObject({ mode: 'stream' });
  boris.send('gcall:join', { chat_id, video: false, mode: 'stream', lk: false });
  // Boris comes in as a viewer who can't speak. The participant in his list is Anna, the host.
  expect(await hears(boris, 'gcall:joined')).toMatchObject({ host: anna.me.id, can_speak: false, participants: [{ viewer: false }] });
  expect(await hears(anna, 'gcall:peer_joined')).toMatchObject({ viewer: true });
  await loseLine(anna);
  // The host's place is kept for a while after a lost line. When that time is over, the stream
  // ends for the viewer too, since it can't go on without a host.
  pass('place in call lost');
  await hears(boris, 'gcall:ended');
  expect((await boris.chat(chat_id)).active_call).toBeNull();

  // Only administrators can be on air, so Boris leaves the stream when he is none any more.
  await anna.post(`/api/chats/${chat_id}/admins/${boris.me.id}`, { admin: true });
  boris.send('gcall:join', { chat_id, video: true, mode: 'stream', lk: false });
  await hears(boris, 'gcall:joined');
  await anna.post(`/api/chats/${chat_id}/admins/${boris.me.id}`, { admin: false });
  // He had begun this stream himself as an administrator. Losing the role takes him off air, and
  // with its host gone the stream is over.
  expect(await hears(boris, 'gcall:ended')).toEqual({ chat_id });
  expect((await boris.chat(chat_id)).active_call).toBeNull();
});

test('a call and the video in it survive a restart, a stream only with its host', async () => {
  const [anna, boris] = await comers(2);
  const [talk, air] = [await groupOf(anna, boris), await groupOf(anna, boris)];
  const join = { chat_id: talk.id, video: false, mode: 'room', lk: false };
  const stream = { ...join, chat_id: air.id, mode: 'stream' };
  // Both people are in the talk and in the stream at the same time, in two different groups.
  for (const call of [join, stream])
    for (const who of [anna, boris]) {
      who.send('gcall:join', call);
      await hears(who, 'gcall:joined');
    }
  anna.send('watch:set', { chat_id: talk.id, kind: 'yt', src: 'dQw4w9WgXcQ', title: 'YouTube' });
  // Kept to compare: after the restart, the video must have the same id, position and state.
  const { watch } = await hears(boris, 'watch:state');

  await restart();
  await boris.listen();
  // Boris alone comes back, to both calls. The host of the stream stays away.
  for (const call of [join, stream]) boris.send('gcall:join', { ...call, again: true });
  expect(await hears(boris, 'gcall:joined')).toMatchObject({ chat_id: talk.id, watch });
  await hears(boris, 'gcall:joined');
  // Ends the time that the service gives people to return after a restart. The talk has Boris and
  // goes on with a count of 1; the stream has its viewer but no host, and ends.
  pass('call empty');
  expect(await hears(boris, 'gcall:ended')).toEqual({ chat_id: air.id });
  expect((await boris.chat(talk.id)).active_call).toMatchObject({ count: 1, watch });
});

const SET = {
  MEDIA_URL: 'wss://media.example',
  MEDIA_KEY: 'key',
  MEDIA_SECRET: 'secret',
  ICE_URLS: 'stun:relay.example, turn:relay.example turns:relay.example',
  ICE_SECRET: 'north',
};
// The variables belong to the process and would last into the next test. The tests for relays and
// for the media server first check how the service answers without them.
afterEach(() => {
  for (const name of Object.keys(SET)) delete process.env[name];
});

test('with relays, everybody gets a password of their own that they take for a day', async () => {
  const [anna] = await comers(1);
  expect(await anna.get('/api/ice')).toMatchObject({ iceServers: [] });
  // Set while the service is running and without a restart, so it has to read them when it is
  // asked.
  Object.assign(process.env, SET);
  const { iceServers } = await anna.get<IceServers>('/api/ice');
  const [stun, { urls, username = '', credential }] = iceServers;
  // The addresses were separated by a comma and by a space, and both work. STUN needs no password
  // and stands apart; the two TURN addresses share one.
  expect([stun, urls]).toEqual([{ urls: ['stun:relay.example'] }, ['turn:relay.example', 'turns:relay.example']]);
  const [until, who] = username.split(':').map(Number);
  // The name consists of the time at which it expires, in seconds, and the person's id. Rounded to
  // hours, 24 remain.
  expect([who, Math.round((until - Date.now() / 1000) / 3600)]).toEqual([anna.me.id, 24]);
  // The password is the name signed with the secret that the relay has too. The relay can check it
  // by itself, and nobody has to store passwords.
  expect(credential).toBe(createHmac('sha1', 'north').update(username).digest('base64'));
});

test('with a media server, whoever is in a call gets a signed way in', async () => {
  const [anna] = await comers(1);
  const { id: chat_id } = await groupOf(anna);
  expect(await anna.get('/api/live/config')).toMatchObject({ livekit: false });
  Object.assign(process.env, SET);
  expect(await anna.get('/api/live/config')).toMatchObject({ livekit: true });
  // Being in the group isn't enough: without a place in the call there is no way in, so joining
  // has to come first.
  expect((await anna.ask('POST', '/api/live/token', { chat_id, mode: 'call' })).status).toBe(403);
  anna.send('gcall:join', { chat_id, video: false, mode: 'call', lk: true });
  await hears(anna, 'gcall:joined');
  const answer = await anna.post<{ url: string; token: string; can_publish: boolean }>('/api/live/token', { chat_id, mode: 'call' });
  expect(answer).toMatchObject({ url: SET.MEDIA_URL, can_publish: true });
  const [head, claims, signature] = answer.token.split('.');
  // The signature covers the first two parts exactly as they were sent, so it is computed from the
  // text of the token and not from its decoded content.
  expect(signature).toBe(createHmac('sha256', SET.MEDIA_SECRET).update(`${head}.${claims}`).digest('base64url'));
  expect(JSON.parse(Buffer.from(claims, 'base64url').toString())).toMatchObject({
    iss: 'key',
    sub: String(anna.me.id),
    name: anna.me.name,
    video: { roomJoin: true, canPublish: true, canPublishSources: ['microphone', 'camera', 'screen_share', 'screen_share_audio'] },
  });
});

test('the media server hears at once who may send what, and who has left; who comes back by an old way in is put out', async () => {
  // Who is in the room of the small media server below, by identity, with the sources that each
  // may send.
  const guests = new Map<string, string[]>();
  const server = createServer(async (request, response) => {
    const body = JSON.parse(Buffer.concat(await request.toArray()).toString());
    // The service signs its own requests as well. The token gives it rights over the room named in
    // the request and over no other.
    const [, claims] = request.headers.authorization!.split('.');
    expect(JSON.parse(Buffer.from(claims, 'base64url').toString()).video).toEqual({ roomAdmin: true, room: body.room });
    const what = request.url!.split('/').at(-1);
    if (what === 'RemoveParticipant') guests.delete(body.identity);
    if (what === 'UpdateParticipant') guests.set(body.identity, body.permission.can_publish_sources);
    const participants = [...guests].map(([identity, can_publish_sources]) => ({ identity, permission: { can_publish_sources } }));
    // The list shows the map as it stands now, so the service sees the effect of its earlier
    // requests. The others get an empty answer.
    response.end(JSON.stringify(what === 'ListParticipants' ? { participants } : {}));
  });
  // Port 0 lets the system choose a free one, which is read below for the address.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void server.close());
  Object.assign(process.env, SET, { MEDIA_URL: `ws://127.0.0.1:${(server.address() as AddressInfo).port}` });

  const [anna, boris] = await comers(2);
  const { id: chat_id } = await groupOf(anna, boris);
  for (const who of [anna, boris]) {
    who.send('gcall:join', { chat_id, video: false, mode: 'call', lk: true });
    await hears(who, 'gcall:joined');
    const { token } = await who.post<{ token: string }>('/api/live/token', { chat_id, mode: 'call' });
    const { sub, video } = JSON.parse(Buffer.from(token.split('.')[1], 'base64url').toString());
    // No real client connects here, so the test enters each guest with the rights from their
    // token. The names are put in capitals, as in the server's API: `microphone` becomes
    // `MICROPHONE`.
    guests.set(
      sub,
      video.canPublishSources.map((source: string) => source.toUpperCase()),
    );
  }
  const his = () => guests.get(String(boris.me.id));
  expect(his()).toContain('MICROPHONE');
  await anna.post(`/api/chats/${chat_id}/mute/${boris.me.id}`, { minutes: 10 });
  // The service tells the media server by a request of its own, which may finish after the answer
  // to Anna, hence the poll. Muting for 0 minutes gives the right back.
  await expect.poll(his).not.toContain('MICROPHONE');
  await anna.post(`/api/chats/${chat_id}/mute/${boris.me.id}`, { minutes: 0 });
  await expect.poll(his).toContain('MICROPHONE');
  await anna.ask('DELETE', `/api/chats/${chat_id}/members/${boris.me.id}`);
  await expect.poll(his).toBeUndefined();
  // Puts Boris into the room again, as if he had come in with the token that he got earlier. Being
  // removed from the group doesn't make that token invalid for the media server.
  guests.set(String(boris.me.id), ['MICROPHONE']);
  anna.send('gcall:leave', { chat_id });
  // Anna was the last in the call. When she leaves, the room has to become empty, and Boris must
  // go too although he has no place in the call.
  await expect.poll(() => guests.size).toBe(0);
});

test('whoever calls a group together again and again has to wait', async () => {
  const [anna, boris] = await comers(2);
  const { id: chat_id } = await groupOf(anna, boris);
  // Each round begins a call that ends at once, so each would ring the group anew.
  for (let times = 0; times < 25; times++) {
    anna.send('gcall:join', { chat_id, video: false, mode: 'call' });
    anna.send('gcall:leave', { chat_id });
  }
  expect(await hears(anna, 'gcall:error')).toEqual({ chat_id, error: expect.stringMatching(/Позвоните через \d+ секунд/) });
  await settled(anna, boris);
  // Of 25 attempts, 20 rang. The other five rang nobody, and Anna was told how many seconds to
  // wait.
  expect(got(boris, 'gcall:ring')).toHaveLength(20);
});
