/*
 * Checks that reading a chat or topic survives lost connections, late answers and a closed page.
 * The tests load a chat, mark it as read, let the request fail or succeed, and compare the unread
 * count with what is kept in `localStorage`. A `resync` on the bus stands for the connection
 * coming back, which sends the kept marks again.
 */
import '../standin';
import { beforeEach, expect, test } from 'vitest';
import { bus } from '../bus';
import { loadMessages } from '../messages/history';
import { loadChats, upsertChat } from './chats';
import '../messages/messages';
import type { Chat, Message } from '#common/types';
import { type Asked, service, until } from '../standin';
import { state } from '../state';
import { readChat, readTopic } from './reading';

/** Each test has a chat of its own. */
let chat = 500;

const message = (id: number): Message => ({ id, chat_id: chat, type: 'text', created_at: id, sender: { id: 2, name: 'Лена' } });
/**
 * The unread messages are taken to be the last ones: `record(10, 3)` is read up to 7.
 */
const record = (last: number, unread: number, fields: Partial<Chat> = {}): Chat => ({
  id: chat,
  type: 'group',
  title: 'Дача',
  member: true,
  unread,
  last_read_id: last - unread,
  last_message: message(last),
  ...fields,
});
const read = (): Promise<Asked> => service.next(`POST /api/chats/${chat}/`);

/**
 * The record alone isn't enough: `readChat` does nothing until a loaded list tells how far the
 * messages reach.
 */
async function open(last: number, unread: number): Promise<void> {
  upsertChat(record(last, unread));
  const loading = loadMessages(chat);
  (await service.next('GET')).answer([message(last - 1), message(last)]);
  await loading;
}

async function listAnswers(list: Chat[]): Promise<void> {
  const loading = loadChats();
  (await service.next('GET /api/chats')).answer(list);
  await loading;
}

beforeEach(() => {
  // Marks belong to a user, and one test below switches to another, so the user is set anew.
  state.me = { id: 1, name: 'Я' };
  chat++;
});

test('a mark that its connection lost is sent again, and no list brings the badge back meanwhile', async () => {
  await open(10, 3);
  readChat(chat);
  (await read()).fail();
  // The service still counts 3 unread, as it never got the mark. The kept mark has to win over its
  // list.
  await listAnswers([record(10, 3)]);
  expect(state.chats.get(chat)).toMatchObject({ unread: 0, last_read_id: 10 });

  bus.emit('resync');
  const again = await read();
  expect(again.body).toEqual({ message_id: 10 });
  // What came since is unread, and only the service can tell how much.
  await listAnswers([record(12, 5)]);
  again.answer({});
  // The mark reached 10 while the chat went on to 12, so the count is fetched again: 11 and 12 are
  // left.
  (await service.next(`GET /api/chats/${chat}`)).answer(record(12, 2, { last_read_id: 10 }));
  await until(() => expect(state.chats.get(chat)?.unread).toBe(2));
  bus.emit('resync');
  expect(service.open).toEqual([]);
});

test('who read without a connection and closed the page has read', async () => {
  await open(10, 3);
  readChat(chat);
  (await read()).fail();
  // The query makes this a separate instance of the module, which knows nothing but what was
  // stored, like after a reload.
  const path = './unsentmarks.ts?next visit';
  const next = await until(async () => {
    const marks = (await import(/* @vite-ignore */ path)) as typeof import('./unsentmarks');
    expect(localStorage.getItem(`qx_read_${chat}`)).not.toBeNull();
    return marks;
  });
  expect(next.withMark(record(10, 3)).unread).toBe(0);
  state.me = { id: 2, name: 'Другой' };
  // The mark was made by user 1, so it must not change the count of user 2.
  expect(next.withMark(record(10, 3)).unread).toBe(3);
  state.me = { id: 1, name: 'Я' };
  bus.emit('resync');
  (await read()).answer({});
  await until(() => expect(localStorage.getItem(`qx_read_${chat}`)).toBeNull());
});

test('a refused mark is not sent again, one of a topic is like any other', async () => {
  await open(10, 0);
  expect(readTopic(chat, 4, 0)).toBe(10);
  (await service.next(`POST /api/chats/${chat}/topics/4/read`)).fail();
  await until(() => expect(localStorage.getItem(`qx_read_${chat}_4`)).not.toBeNull());
  bus.emit('resync');
  // A 404 is an answer, unlike the lost connection before, so the mark is dropped instead of kept.
  (await service.next(`POST /api/chats/${chat}/topics/4/read`)).answer({ error: 'Тема удалена' }, 404);
  await until(() => expect(localStorage.getItem(`qx_read_${chat}_4`)).toBeNull());
  bus.emit('resync');
  expect(service.open).toEqual([]);
});

test('what comes while a topic is marked as read stays unread, however late the answer', async () => {
  await open(10, 1);
  readTopic(chat, 4, 0);
  const mark = await service.next(`POST /api/chats/${chat}/topics/4/read`);
  bus.emit('ws:chat', { id: chat, unread: 0 });
  bus.emit('ws:message', message(11));
  // Listening starts before the answer, or the event could be missed. It tells that the answer has
  // been dealt with, and its 0 must not replace the 1 from message 11.
  const told = new Promise((heard) => bus.on('forum:refresh', heard));
  mark.answer({ unread: 0 });
  await told;
  expect(state.chats.get(chat)?.unread).toBe(1);
});
