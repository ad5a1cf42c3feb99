/*
 * Moves a faked clock over one secret chat to check which messages `watchRead` and `sweep` remove,
 * and that they stay removed when delivered again.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { ls } from '../ls';
import { setMessages } from '../messages/loaded';
import { service } from '../standin';
import { state } from '../state';
import { sweep, watchRead } from './vanishing';

const [ME, PEER] = [
  { id: 1, name: 'Я' },
  { id: 2, name: 'Илья' },
];
const message = (id: number, sender = PEER, type: Message['type'] = 'enc') => ({ id, chat_id: 7, type, text: '{}', sender, created_at: 1 });
const left = () => state.msgs.get(7)?.map(({ id }) => id);

afterEach(() => vi.useRealTimers());

test('without a connection, messages of a secret chat go their time after they were read, for good', async () => {
  vi.useFakeTimers();
  service.always = () => ({});
  state.me = ME;
  // With these numbers only 11 and 12 go after 30 seconds: 10 isn't above `ttl_after`, 13 is a
  // system message, 14 is the user's own and beyond `peer_read_id`, and 15 is beyond
  // `last_read_id`.
  state.chats.set(7, { id: 7, type: 'secret', title: '', member: true, ttl: 30, ttl_after: 10, last_read_id: 13, peer_read_id: 11 });
  const all = [message(10), message(11, ME), message(12), message(13, PEER, 'system'), message(14, ME), message(15)];
  setMessages(7, all);
  watchRead(7);
  vi.advanceTimersByTime(29_000);
  expect(left()).toEqual([10, 11, 12, 13, 14, 15]);
  vi.advanceTimersByTime(1100);
  expect(left(), 'neither what is older than the timer nor what nobody has read').toEqual([10, 13, 14, 15]);

  // The service may not know yet that they were read.
  setMessages(7, all);
  watchRead(7);
  expect(left()).toEqual([10, 13, 14, 15]);

  // After a restart, messages are removed that expired meanwhile.
  state.chats.get(7)!.last_read_id = 15;
  watchRead(7);
  expect(ls.get('vanish')).toHaveProperty('7_15');
  // Jumps the clock without running timers, so the removal comes from the `sweep` below.
  vi.setSystemTime(Date.now() + 60_000);
  sweep();
  expect(left()).toEqual([10, 13, 14]);
});
