/*
 * Plays the races and edge cases of the chat store against a service that the tests answer by
 * hand. A test starts a load without awaiting it, takes the request with `service.next`, lets
 * something happen and only then answers; awaiting the load any earlier would hang. What the
 * realtime channel tells is emitted on `bus` as `ws:…` events. Results are read from `state`,
 * which the tests share, as they do the module variables of the code they call.
 */
import '../standin';
import { beforeEach, expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { bus } from '../bus';
import { loadMessages } from '../messages/history';
import { service } from '../standin';
import { state } from '../state';
import { goOffline } from './cache';
import { fetchChat, loadChats, loadMembers, removeChat, upsertChat } from './chats';
import { sortedChats } from './order';
import { readChat } from './reading';
import { typingText } from './typingtext';

/**
 * The sender is user 2 while the reader is user 1, so the message counts as unread unless a test
 * changes its sender or type.
 */
const message = (id: number, chat_id = 7): Message => ({ id, chat_id, type: 'text', created_at: id, sender: { id: 2, name: 'Лена' } });
/**
 * Takes ids to have no gaps: `record(10, 3)` ends with message 10 and was read up to 7. `fields`
 * is spread last and can override that.
 */
const record = (last: number, unread: number, fields: Partial<Chat> = {}): Chat => ({
  id: 7,
  type: 'group',
  title: 'Дача',
  member: true,
  unread,
  last_read_id: last - unread,
  last_message: message(last),
  ...fields,
});

// This hook resets the user and the chats alone. A test that depends on the open chat or on loaded
// messages has to set or clear them itself.
beforeEach(() => {
  state.me = { id: 1, name: 'Я' };
  state.chats.clear();
});

interface Race {
  meanwhile: () => unknown;
  /** What the service answers: the record as it was before, or after, what happened meanwhile. */
  answer: Chat;
  /**
   * The fields that must match afterwards; undefined means that the chat must be gone.
   */
  ends: Partial<Chat> | undefined;
}

/**
 * Each race starts from `record(10, 3)`. When message 11 arrives, the count becomes 4. An answer
 * without 11 needs it added again, 3 + 1 = 4, but one that includes it already says 4 and must not
 * become 5.
 */
const races: [string, Race][] = [
  ['a message that the record lacks', { meanwhile: () => arrive(11), answer: record(10, 3), ends: { unread: 4 } }],
  ['a message that the record has', { meanwhile: () => arrive(11), answer: record(11, 4), ends: { unread: 4 } }],
  ['reading up to the end', { meanwhile: () => readBy(1, 10), answer: record(10, 3), ends: { unread: 0, last_read_id: 10 } }],
  [
    'reading, then a new message',
    { meanwhile: () => [readBy(1, 10), arrive(11)], answer: record(10, 3), ends: { unread: 1, last_read_id: 10 } },
  ],
  [
    'a change by the user',
    { meanwhile: () => upsertChat({ id: 7, muted: true }), answer: record(10, 3), ends: { muted: true, unread: 3 } },
  ],
  [
    'an edit of the message that the record brings',
    {
      // The known record still ends with message 10, so this edit fits only the record that is on
      // its way. It has to be kept and made again there.
      meanwhile: () => bus.emit('ws:message_edit', { ...message(11), text: 'новое' }),
      answer: record(11, 4),
      ends: { last_message: { ...message(11), text: 'новое' } },
    },
  ],
  ['leaving', { meanwhile: () => removeChat(7), answer: record(10, 3), ends: undefined }],
];
/**
 * The table above may name these constants before they are set, because its functions run only
 * inside the tests.
 */
const arrive = (id: number) => bus.emit('ws:message', message(id));
const readBy = (user_id: number, message_id: number) => bus.emit('ws:read', { chat_id: 7, user_id, message_id });

/**
 * Both ways to get a record. The promise is handed out unawaited, and `wrap` gives the answer the
 * form its path has: an array for the list, the bare record for one chat.
 */
const roads = {
  list: () => ({ loading: loadChats(), path: '/api/chats', wrap: (chat: Chat) => [chat] as unknown }),
  record: () => ({ loading: fetchChat(7), path: '/api/chats/7', wrap: (chat: Chat) => chat as unknown }),
};

// Seven races over two roads make 14 cases. `as const` keeps the road a literal type, so that it
// can index `roads`.
test.each(races.flatMap(([name, race]) => [['list', name, race] as const, ['record', name, race] as const]))(
  'a %s on its way does not undo %s',
  async (road, _, { meanwhile, answer, ends }) => {
    upsertChat(record(10, 3));
    const { loading, path, wrap } = roads[road]();
    // Once the request is taken, `meanwhile` surely falls between question and answer, which is
    // what the journals are for.
    const asked = await service.next(`GET ${path}`);
    meanwhile();
    asked.answer(wrap(answer));
    await loading;
    if (ends) expect(state.chats.get(7)).toMatchObject(ends);
    else expect(state.chats.has(7)).toBe(false);
  },
);

test('who follows a single chat hears of what changed in it without a connection', async () => {
  upsertChat(record(10, 0));
  const heard: Chat[] = [];
  // Subscribed after the first `upsertChat`, whose own `chat:7` event would otherwise be heard
  // too.
  const stop = bus.on('chat:7', (chat) => heard.push(chat));
  const loading = loadChats();
  (await service.next('GET /api/chats')).answer([record(10, 0, { title: 'Дача у озера' })]);
  await loading;
  stop();
  expect(heard.map(({ title }) => title)).toEqual(['Дача у озера']);
});

// The first event carries no `type`, so `mergeChat` drops it. The answer already includes message
// 11, hence 1 unread and not 2.
test('a change in a chat that is not here makes no chat of it; its next message brings the whole record', async () => {
  bus.emit('ws:chat', { id: 7, pinned_message: null });
  expect(state.chats.has(7)).toBe(false);
  arrive(11);
  (await service.next('GET /api/chats/7')).answer(record(11, 1));
  await expect.poll(() => state.chats.get(7)).toMatchObject({ title: 'Дача', unread: 1 });
});

// The answer covers messages 11 and 12. The other 38, from 13 to 50, are added to its 2 unread,
// which makes 40.
test('a chat whose messages come in a burst before it is asked for once, and counts them all', async () => {
  service.log = [];
  for (let id = 11; id <= 50; id++) arrive(id);
  (await service.next('GET /api/chats/7')).answer(record(12, 2));
  await expect.poll(() => state.chats.get(7)).toMatchObject({ unread: 40, last_message: { id: 50 } });
  expect(service.log).toEqual(['GET /api/chats/7']);
});

// Uses `fetchChat` because `bringChat` would share one request. Replaying calls the bare `apply`,
// which enters no journal again; otherwise the entries could multiply with each answer.
test('many records of a chat on their way cost no more than each of them', async () => {
  const coming = Array.from({ length: 40 }, () => fetchChat(7));
  for (let unread = 0; unread < 40; unread++) (await service.next('GET /api/chats/7')).answer(record(100, unread));
  await Promise.all(coming);
  expect(state.chats.get(7)?.unread).toBe(39);
});

test('nothing that was known of a chat before one left it counts when one is back', async () => {
  upsertChat(record(10, 0));
  const loading = loadMessages(7);
  (await service.next('GET')).answer([message(10)]);
  await loading;
  void loadMembers(7);
  (await service.next('GET /api/chats/7/members')).answer([]);
  await expect.poll(() => service.open.length).toBe(0);
  removeChat(7);
  upsertChat(record(13, 3));
  // The messages loaded before leaving must not serve here: they end at 10, while the new record
  // has 3 unread up to 13.
  readChat(7);
  expect(state.chats.get(7)?.unread).toBe(3);
  // The connection is the same, so a request goes out only because `removeChat` forgot that the
  // members were loaded.
  void loadMembers(7);
  (await service.next('GET /api/chats/7/members')).answer([]);
});

test('the members of a group are asked for again once somebody has come or gone', async () => {
  upsertChat({ ...record(10, 0), members_count: 2 });
  const ask = async (members: { id: number; name: string }[]) => {
    void loadMembers(7);
    (await service.next('GET /api/chats/7/members')).answer(members);
    await expect.poll(() => state.chats.get(7)?.members).toEqual(members);
  };
  await ask([1, 2].map((id) => ({ id, name: `Человек ${id}` })));
  // Must return without a request. Nobody would answer one, and the test would hang here.
  await loadMembers(7);
  // The count falls from 2 to 1, which makes `mergeChat` forget that the members are known.
  upsertChat({ id: 7, members_count: 1 });
  await ask([{ id: 1, name: 'Человек 1' }]);
});

test('of two lists, the one that was asked for later stays', async () => {
  const [first, second] = [loadChats(), loadChats()];
  const [early, late] = [await service.next('GET /api/chats'), await service.next('GET /api/chats')];
  late.answer([record(12, 2)]);
  await second;
  // Request 1 is below `shown`, which is 2 by now, so this answer is dropped whole.
  early.answer([record(10, 0)]);
  await first;
  expect(state.chats.get(7)).toMatchObject({ unread: 2, last_message: { id: 12 } });
});

test.each(['list', 'record'] as const)('a record that was asked for before a %s and comes after it changes nothing', async (road) => {
  upsertChat(record(10, 0));
  const old = fetchChat(7);
  const late = await service.next('GET /api/chats/7');
  const { loading, path, wrap } = roads[road]();
  (await service.next(`GET ${path}`)).answer(wrap(record(12, 2)));
  await loading;
  // This answer is merged at first. Then its journal, into which the newer answer put the chat as
  // known by then, restores 2 unread and message 12.
  late.answer(record(10, 0));
  await old;
  expect(state.chats.get(7)).toMatchObject({ unread: 2, last_message: { id: 12 } });
});

test.each<[string, { open?: boolean; type?: Message['type']; sender?: number; twice?: boolean; unread: number }]>([
  ['a message counts', { unread: 1 }],
  ['once, even when it comes twice', { twice: true, unread: 1 }],
  ['not in the conversation on screen', { open: true, unread: 0 }],
  ['not when it is a service line', { type: 'system', unread: 0 }],
  ['not when it is the own one', { sender: 1, unread: 0 }],
])('unread: %s', (_, { open, type = 'text', sender = 2, twice, unread }) => {
  upsertChat(record(10, 0));
  // Set in every case, so that none inherits the open chat of the one before.
  state.openChat = open ? 7 : null;
  const came = { ...message(11), type, sender: { id: sender, name: '' } };
  bus.emit('ws:message', came);
  if (twice) bus.emit('ws:message', came);
  expect(state.chats.get(7)).toMatchObject({ unread, last_message: { id: 11 } });
});

// All five chats have 5 unread, but only the first, without special fields, may count: 5, not 25.
test('the total leaves out what is muted, archived, hidden or left', () => {
  let total = -1;
  const off = bus.on('nav:badge', ({ tab, count }) => {
    if (tab === 'chats') total = count;
  });
  [{}, { muted: true }, { archived: true }, { hidden: true }, { member: false }].forEach((fields, at) => {
    upsertChat(record(10, 5, { id: 20 + at, ...fields }));
  });
  off();
  expect(total).toBe(5);
});

test('a part read on another device leaves the rest unread, as the service counts it', async () => {
  upsertChat(record(10, 5));
  // Message 10 is the last, so reading up to 8 leaves a rest that the client doesn't compute. The
  // count stays 5 until the record says 2.
  readBy(1, 8);
  expect(state.chats.get(7)?.unread).toBe(5);
  (await service.next('GET /api/chats/7')).answer(record(10, 2));
  await expect.poll(() => state.chats.get(7)?.unread).toBe(2);
});

test('reading never goes backwards, and leaves unread what is not loaded', async () => {
  // The read mark 95 lies beyond the last message, 90. Reading what is loaded would move it back
  // to 90, so nothing may change or be sent.
  upsertChat(record(90, 0, { id: 8, last_read_id: 95 }));
  const loading = loadMessages(8);
  (await service.next('GET')).answer([message(90, 8)]);
  await loading;
  readChat(8);
  expect(state.chats.get(8)?.last_read_id).toBe(95);
  expect(service.count('POST /api/chats/8/read')).toBe(0);
});

// Pin 2 puts chat 3 before chat 2, whose `true` ranks 1. Chats 4 and 5 have no message and tie at
// 0, so the higher id goes first. Chats 6 and 8 have the newest messages, yet are left out as
// archived and hidden.
test('order: pinned first, then the newest message, then the newer chat', () => {
  const chat = (id: number, last: number, fields: Partial<Chat> = {}) =>
    upsertChat(record(last, 0, { id, last_message: last ? message(last, id) : null, ...fields }));
  chat(1, 50);
  chat(2, 10, { pinned: true });
  chat(3, 5, { pinned: 2 });
  chat(4, 0);
  chat(5, 0);
  chat(6, 99, { archived: true });
  chat(8, 99, { hidden: true });
  expect(sortedChats().map(({ id }) => id)).toEqual([3, 2, 1, 5, 4]);
  expect(sortedChats(true).map(({ id }) => id)).toEqual([6]);
});

test('without a network nobody counts as online', () => {
  upsertChat(record(10, 0, { type: 'private', peer: { id: 2, name: 'Лена', online: true } }));
  goOffline();
  expect(state.chats.get(7)?.peer?.online).toBe(false);
});

test('who types', () => {
  const members = [2, 3, 4].map((id) => ({ id, name: ['Лена Лис', 'Пётр', 'Ася'][id - 2] }));
  upsertChat(record(10, 0, { members }));
  const type = (user_id: number, kind?: 'voice') => bus.emit('ws:typing', { chat_id: 7, user_id, kind });
  // User 9 is not among the members, so there is no name to show and the verb stands alone.
  type(9);
  expect(typingText(7)).toBe('печатает');
  type(2);
  type(3);
  type(4);
  expect(typingText(7)).toBe('Лена, Пётр печатает');
  // A message from user 2 ends her typing, which lets the third name move up into the two places.
  bus.emit('ws:message', message(11));
  expect(typingText(7)).toBe('Пётр, Ася печатает');
  // Having a `type`, even this small part makes a record. A private chat shows the verb without a
  // name.
  upsertChat({ id: 9, type: 'private' });
  bus.emit('ws:typing', { chat_id: 9, user_id: 2, kind: 'voice' });
  expect(typingText(9)).toBe('записывает аудио');
});

test('messages that got other ids while there was no connection are forgotten, and those of other chats are kept', async () => {
  const load = async (...chats: Chat[]) => {
    const loading = loadChats();
    (await service.next('GET /api/chats')).answer(chats);
    await loading;
  };
  const other = { ...record(5, 0), id: 8, renumbered: 3 };
  await load(record(10, 0), other);
  const known = [message(10)];
  state.msgs.set(7, known).set(8, known);
  // Chat 7 goes from no `renumbered` to 100, which makes `loadChats` emit `ws:chat_reload` for it.
  // Chat 8 has 3 both times and keeps its very messages.
  await load(record(110, 0, { renumbered: 100 }), other);
  expect([state.msgs.has(7), state.msgs.get(8)]).toEqual([false, known]);
  state.msgs.clear();
});
