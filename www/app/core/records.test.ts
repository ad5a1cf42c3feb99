import './standin';
import { beforeEach, expect, test, vi } from 'vitest';
import { loadCachedChats } from './chats/cache';
import { loadChats, upsertChat } from './chats/chats';
import { compareChats, sortedChats } from './chats/order';
import { cset } from './device/cache';
import './messages/messages';
import type { Chat, Message } from '#common/types';
import { typingText } from './chats/typingtext';
import { previewText } from './messages/preview';
import { socket } from './net/socket';
import { peerOf } from './people/presence';
import { checkMessage } from './records';
import { Line, service } from './standin';
import { state } from './state';

/** Values that a faulty service or a stranger's client may send in any field. */
const ODD: unknown[] = [12345, 'constructor', '__proto__', true, {}, { toString: null, valueOf: null }, [], [null], [[]], 1e300, ''];

/**
 * One number serves as id, chat and time, so chat(7) holds message 7 of chat 7 unless the fields,
 * spread last, override it.
 */
const message = (id: number, fields: object = {}) => ({
  id,
  chat_id: id,
  type: 'text',
  created_at: id,
  sender: { id: 2, name: 'Лена' },
  ...fields,
});
const chat = (id: number, fields: object = {}) => ({
  id,
  type: 'group',
  title: 'Дача',
  member: true,
  last_message: message(id),
  ...fields,
});

const FIELDS = [
  'type',
  'title',
  'avatar_video',
  'emoji_status',
  'peer',
  'members',
  'last_message',
  'unread',
  'pinned',
  'last_read_id',
  'muted_topics',
];
const MEDIA = ['name', 'title', 'url', 'emoji', 'status', 'items', 'options', 'value', 'amount', 'price', 'game'];
const TYPES = ['file', 'album', 'call', 'poll', 'dice', 'game', 'import_req', 'chat_sale', 'transfer'];

/** A sound chat among others that have one odd field each. */
function oddChats(): object[] {
  const fields = ODD.flatMap((odd) => [
    ...FIELDS.map((name) => ({ [name]: odd })),
    ...['type', 'text', 'media', 'sender', 'created_at', 'reply_to', 'price'].map((name) => ({
      last_message: message(5, { [name]: odd }),
    })),
    ...MEDIA.flatMap((name) => TYPES.map((type) => ({ last_message: message(5, { type, media: { [name]: odd } }) }))),
  ]);
  // Each of the 11 odd values fills 117 fields in turn, which gives 1287 chats with the ids 2 to
  // 1288, clear of 9999. Bare odd values then stand in for whole records. The sound chat at the
  // end shows that nothing before it stopped the reading.
  return [chat(1), ...fields.map((odd, at) => chat(at + 2, odd)), ...(ODD as object[]), chat(9999)];
}

/** Reads what lists and headers read. */
function readAll(): void {
  expect([state.chats.get(1)?.title, state.chats.get(9999)?.title]).toEqual(['Дача', 'Дача']);
  // A floor of 220 leaves room for odd chats to be dropped, but not for losing most of the list.
  expect(sortedChats().length).toBeGreaterThan(ODD.length * 20);
  for (const one of state.chats.values()) {
    expect(typeof one.title).toBe('string');
    for (const text of [one.emoji_status, one.avatar_video]) expect(typeof (text ?? '')).toBe('string');
    expect(typeof previewText(one.last_message)).toBe('string');
    // NaN from a comparison would leave the order of the sorted list undefined.
    expect(compareChats(one, state.chats.get(1)!)).not.toBeNaN();
    // The array is always defined; this fails by throwing, for example on a peer kept without a
    // name.
    expect([typingText(one.id), peerOf(one)?.name.length]).toBeDefined();
  }
}

beforeEach(() => {
  state.me = { id: 1, name: 'Я' };
  state.chats.clear();
});

test('odd records in the list take nothing away from the others', async () => {
  const loading = loadChats();
  (await service.next('GET /api/chats')).answer(oddChats());
  await loading;
  readAll();
});

test('a start depends on nothing that the copy on the device holds', async () => {
  // The copy with the sound chats comes last, so that readAll finds chats 1 and 9999.
  for (const copy of [...ODD, oddChats()]) {
    state.chatsLoaded = false;
    await cset('chats', copy);
    await loadCachedChats();
  }
  readAll();
});

test('nor on what lies in local storage', async () => {
  const keys = [
    'settings',
    'mirrors',
    'mirrors_srv',
    'server_pin',
    'server_ok',
    'server_info',
    'rt_mode',
    'read_5',
    'outbox_1_5_x',
    'outbox_x',
  ];
  for (const [at, odd] of ODD.entries()) {
    for (const key of keys) localStorage.setItem(`qx_${key}`, JSON.stringify(odd));
    // The query gives each round a new instance of these modules. Without it, the second round
    // would get the loaded ones back, and what they read from storage while loading would not be
    // read again.
    const modules = ['settings', 'net/servers', 'people/regions', 'chats/unsentmarks', 'messages/outbox'].map(
      (name) => import(/* @vite-ignore */ `./${name}.ts?${at}`),
    );
    const [{ settings }, { SERVER }, , { unsentMarks }, { restoreOutbox }] = await Promise.all(modules);
    expect([settings.fontSize, SERVER, unsentMarks()]).toEqual([16, location.origin, []]);
    restoreOutbox();
    expect(state.msgs.size).toBe(0);
  }
  for (const key of keys) localStorage.removeItem(`qx_${key}`);
});

test('odd frames are mended or ignored', () => {
  // An error that is only logged must fail the test too, so the console is watched from before the
  // first frame.
  const failed = vi.spyOn(console, 'error');
  state.me = null;
  socket.open();
  Line.last.accept();
  state.me = { id: 1, name: 'Я' };
  upsertChat(chat(7, { members: [{ id: 2, name: 'Лена' }] }) as Chat);
  const types = ['message', 'message_edit', 'message_delete', 'reactions', 'read', 'typing', 'presence', 'chat'];
  for (const odd of ODD) {
    for (const type of types) Line.last.push(type, odd);
    Line.last.push('typing', { chat_id: 7, user_id: 2, kind: odd });
    Line.last.push('typing', { chat_id: 7, user_id: 4, name: odd });
    // User 2 is a member with a name, so an odd kind must still leave "Лена" typing. User 4 is no
    // member and brings only an odd name, for which the pattern leaves room.
    expect(typingText(7)).toMatch(/^Лена.* печатает$/);
    Line.last.push('read', { chat_id: 7, user_id: 3, message_id: odd });
    Line.last.push('chat', { id: 7, title: odd, last_message: odd });
    Line.last.push('message', message(7, { type: odd, sender: odd, media: odd }));
    Line.last.push('message_edit', message(7, { reply_to: odd, reactions: odd }));
  }
  socket.close();
  expect(failed).not.toHaveBeenCalled();
  // The frames tried to replace both the title and the last message; a text and message 7 must
  // remain.
  expect(state.chats.get(7)).toMatchObject({ title: expect.any(String), last_message: { id: 7 } });
});

test('a sound record passes as it is, with the fields that only newer parts know', () => {
  const sound = {
    ...message(5, { media: { url: '/a', stars: [1], items: [{ url: '/b', blur: 'x' }] }, reply_to: { id: 3, text: 'да' }, reactions: [] }),
    newer: { deep: [1] },
    edited_at: null,
  };
  // The check gets a clone: if it changed the record in place, the original would still show the
  // difference.
  expect(checkMessage(structuredClone(sound))).toEqual(sound);
});

test('nothing is left to read of a deleted message that is quoted', () => {
  const answer = message(5, { reply_to: { id: 3, sender_name: 'Лена', text: 'тайна', quote: 'тайна', deleted: true } });
  // Here toEqual treats an undefined field like a missing one, so the text and the quote may go
  // either way, but neither may keep its words.
  expect((checkMessage(answer) as Message).reply_to).toEqual({ id: 3, sender_name: 'Лена', deleted: true });
});
