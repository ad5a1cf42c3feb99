/*
 * Checks what the overlay is told about a group call. The call is set with `setRunning`, its
 * people and speakers arrive as bus events, and `told` lists every `voice` record sent so far.
 * `feedVoice` runs once and keeps its state and its interval through both tests, so each test has
 * to end its call.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { type RunningGroupCall, setRunning } from '#core/calls';
import { state } from '#core/state';
import { feedVoice } from './voice';

const overlay = vi.fn();
const told = () => overlay.mock.calls.map(([data]) => JSON.parse(data).voice);
const lena = { id: 2, name: 'Лена', avatar: '/uploads/lena.jpg', color: 3 };
const quiet = { speaking: false, muted: false, deaf: false, screen: false };
const call = { chatId: 7, title: 'Поход', muted: true, deaf: false, sharing: false, selfSpeaking: false, goOn() {}, end() {} };
/**
 * The cast is needed because `call` has only a part of the fields of a running call.
 */
const begin = (changes: object = {}) => setRunning('group', { ...call, ...changes } as RunningGroupCall);
const tellState = (chat_id: number, ...participants: { id: number; name: string }[]) =>
  bus.emit('ws:gcall:state', { chat_id, state: { count: participants.length, participants } });

// The fake clock must be in place before `feedVoice` starts its interval, or `advanceTimersByTime`
// would not move it.
vi.useFakeTimers();
window.QuorvexNative = { overlay };
state.me = { id: 1, name: 'Я' };
feedVoice();

beforeEach(() => {
  overlay.mockClear();
  // Ends the call and lets the timers run, so that `feedVoice` sends its last null and forgets the
  // call. The next `mockClear` drops that record.
  onTestFinished(() => {
    setRunning('group', null);
    vi.advanceTimersByTime(4000);
  });
});

test('the overlay shows who is in the call and who talks, and hears once that it is over', () => {
  begin();
  tellState(7, { id: 1, name: 'Я' }, lena, { id: 3, name: '' });
  // Chat 8 is not the user's call, so its people must not appear. The same holds for the speaking
  // event of chat 8 below, although user 3 is also in chat 7.
  tellState(8, { id: 9, name: 'Чужой' });
  bus.emit('ws:gcall:speak', { chat_id: 7, user_id: 2, on: true });
  bus.emit('ws:gcall:speak', { chat_id: 8, user_id: 3, on: true });
  vi.advanceTimersByTime(60);
  // The user's own entry is built from the running call, which is why it is muted. The entry for
  // id 1 in the event is filtered out, so the user isn't listed twice.
  const users = [
    { id: 1, name: 'Вы', avatar_url: null, color: 0, ...quiet, muted: true },
    { id: 2, name: 'Лена', avatar_url: expect.stringMatching(/^http.*\/uploads\/lena\.jpg$/), color: 3, ...quiet, speaking: true },
    { id: 3, name: '…', avatar_url: null, color: 0, ...quiet },
  ];
  expect(told()).toEqual([{ title: 'Поход', users, muted: true, deaf: false }]);
  // The interval fires once in this time and repeats the state, which makes two records.
  vi.advanceTimersByTime(4000);
  expect(told()).toHaveLength(2);

  // Another chat id starts with an empty list, so Лена is not carried over into this call.
  begin({ chatId: -5, title: 'Общий' });
  vi.advanceTimersByTime(60);
  expect(told()[2]).toMatchObject({ title: 'Общий', users: [{ id: 1 }] });
  setRunning('group', null);
  // The interval fires three times here, but null goes out once: after it there is no call left to
  // report.
  vi.advanceTimersByTime(12_000);
  expect(told().slice(3)).toEqual([null]);
});

test('a call that ends with its page leaves nothing over the game', () => {
  begin();
  vi.advanceTimersByTime(60);
  setRunning('group', null);
  // `pagehide` sends at once. No time passes on the fake clock after the call ends, so a delayed
  // record would not be there yet.
  dispatchEvent(new Event('pagehide'));
  expect(told().at(-1)).toBeNull();
});
