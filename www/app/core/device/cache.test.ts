import '../standin';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { loadCachedChats } from '../chats/cache';
import { loadChats, removeChat, upsertChat } from '../chats/chats';
import { loadCachedMessages } from '../messages/cache';
import { loadAround, loadMessages, prefetchMessages } from '../messages/history';
import { dropMessages } from '../messages/loaded';
import { resolvePending } from '../messages/messages';
import { addPending } from '../messages/pending';
import { service, until } from '../standin';
import { state } from '../state';
import { cclear, cget } from './cache';

const message = (id: number, chat_id = 7): Message => ({ id, chat_id, type: 'text', created_at: id, sender: { id: 2, name: 'Лена' } });
const page = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => message(from + at));
const ids = (list: Message[] | null | undefined) => [list?.[0]?.id, list?.at(-1)?.id, list?.length];

async function load(from: number, to: number): Promise<void> {
  const loading = loadMessages(7);
  (await service.next('GET /api/chats/7')).answer(page(from, to));
  await loading;
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  state.me = { id: 1, name: 'Я' };
  dropMessages(7);
  await cclear();
  upsertChat({ id: 7, type: 'group', title: 'Дача', member: true, last_message: message(150) });
});
afterEach(() => vi.useRealTimers());

test('the newest 80 messages are kept, in one write for a burst, without what still waits and without a hole', async () => {
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  const writes = () => put.mock.calls.filter(([, key]) => key === 'm_7').length;
  await load(101, 150);
  addPending(7, { type: 'text', text: 'ещё не отправлено' });
  for (let id = 151; id <= 220; id++) {
    bus.emit('ws:message', message(id));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(writes()).toBe(0);
  // Others may have written before it while the connection was down.
  resolvePending(0, { ...message(300), sender: state.me });
  await vi.advanceTimersByTimeAsync(800);
  expect(writes()).toBe(1);
  put.mockRestore();
  expect(ids(await cget('m_7'))).toEqual([141, 220, 80]);

  dropMessages(7);
  expect(await loadCachedMessages(7)).toBe(true);
  expect(ids(state.msgs.get(7))).toEqual([141, null, 81]);
});

test('the copy of the chats has what changed since the list came', async () => {
  const loading = loadChats();
  (await service.next('GET /api/chats')).answer(
    [7, 8, 9].map((id) => ({ id, type: 'group', title: `${id}`, last_message: message(5, id) })),
  );
  await loading;
  bus.emit('ws:message', message(6, 7));
  removeChat(8);
  await vi.advanceTimersByTimeAsync(1500);
  state.chats.clear();
  state.chatsLoaded = false;
  expect(await loadCachedChats()).toBe(true);
  expect([...state.chats.values()].map(({ id, last_message }) => [id, last_message?.id])).toEqual([
    [7, 6],
    [9, 5],
  ]);
});

test('a page that goes away does not wait with the write', async () => {
  await load(101, 150);
  dispatchEvent(new Event('pagehide'));
  expect(ids(await cget('m_7'))).toEqual([101, 150, 50]);
});

test('what is deleted or replaced while the end of the chat is not loaded leaves the cache', async () => {
  await load(101, 150);
  await vi.advanceTimersByTimeAsync(800);
  dropMessages(7);
  for (const id of [148, 149, 150]) bus.emit('ws:message_delete', { chat_id: 7, id });
  await until(async () => expect(ids(await cget('m_7'))).toEqual([101, 147, 47]));

  const around = loadAround(7, 20);
  (await service.next('GET /api/chats/7')).answer(page(1, 50));
  await around;
  bus.emit('ws:message_delete', { chat_id: 7, id: 147 });
  await until(async () => expect(ids(await cget('m_7'))).toEqual([101, 146, 46]));
  bus.emit('ws:chat_reload', { chat_id: 7 });
  expect(await loadCachedMessages(7)).toBe(false);
});

test('chats are loaded ahead, but for forums and those whose last message is here; the first failure ends it', async () => {
  await load(101, 150);
  await vi.advanceTimersByTimeAsync(800);
  dropMessages(7);
  for (const [id, fields] of [
    [8, { forum: true }],
    [9, {}],
    [10, {}],
    [11, {}],
  ] as const)
    upsertChat({ id, type: 'group', title: '', member: true, last_message: message(100 - id, id), ...fields });
  service.log = [];
  const ahead = prefetchMessages();
  (await service.next('GET /api/chats/9/messages')).answer([message(91, 9)]);
  (await service.next('GET /api/chats/10/messages')).fail();
  await ahead;
  expect(service.log).toHaveLength(2);
});

test('after signing out nothing reaches the copy of the next user', async () => {
  const path = './cache.ts?signing out';
  const cache = (await import(/* @vite-ignore */ path)) as typeof import('./cache');
  cache.cend();
  await cache.cset('chats', [1]);
  expect(await cget('chats')).toBeNull();
});

test('a browser without storage has no cache, and nothing fails', async () => {
  const open = vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(() => {
    throw new DOMException('denied', 'SecurityError');
  });
  const path = './cache.ts?denied';
  const cache = (await import(/* @vite-ignore */ path)) as typeof import('./cache');
  await cache.cset('chats', [1]);
  expect(await cache.cget('chats')).toBeNull();
  expect(await cache.centries()).toEqual([]);
  await cache.cclear();
  open.mockRestore();
});
