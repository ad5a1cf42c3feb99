/*
 * Checks what disappears from the device when chats are cleared, topics are restricted, messages
 * are deleted or a chat is left, and what has to survive that. The tests answer the app's requests
 * by hand, send it bus events, and then look at the keys or words in the cache. Since the cache is
 * shared, they all clear it first.
 */
import '../standin';
import { expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { bus } from '../bus';
import { centries, cget, cgetAll, cset } from '../device/cache';
import { keepFirst, vault } from '../device/vault';
import { ls } from '../ls';
import { loadMessages } from '../messages/history';
import { forgetText, keepText, keysIn } from '../messages/waitingtexts';
import { service } from '../standin';
import { state } from '../state';
import { loadChats } from './chats';
import { clearChatCopy, clearCopies } from './clearing';

const message = (id: number, chat_id: number): Message => ({
  id,
  chat_id,
  type: 'text',
  text: 'Привет',
  created_at: id,
  sender: { id: 2, name: 'Лена' },
});
/**
 * Sorted, so that the comparisons below don't depend on the order in which the cache lists its
 * entries.
 */
const keys = async () => (await centries()).map(({ key }) => key).sort();

async function load(chatId: number): Promise<void> {
  const loading = loadMessages(chatId);
  // The request has to be answered before `loading` is awaited, as the loading waits for this very
  // answer.
  (await service.next(`GET /api/chats/${chatId}/messages`)).answer([message(1, chatId)]);
  await loading;
}

test('what was cleared stays away, whatever was about to be written; what can’t come again from the service is kept', async () => {
  // Tests of other files leave copies behind.
  await clearCopies();
  // With these two faked, the test can jump over delayed writes. Other clocks, such as `Date`,
  // stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  state.me = { id: 1, name: 'Аня' };
  const loading = loadChats();
  const chats = [7, 8].map((id) => ({ id, type: 'group', title: `${id}`, member: true, last_message: message(1, id) }));
  (await service.next('GET /api/chats')).answer(chats);
  await loading;
  const text = { key: 'a', userId: 1, chatId: 7, body: { type: 'text', text: 'Ещё в пути' }, copy: { type: 'text' } } as const;
  keepText(text);
  ls.set('draft_7', 'Начатое');
  await vault.set('token', 'T');
  await keepFirst('secret', async () => 'key');

  for (const id of [7, 8]) await load(id);
  await vi.advanceTimersByTimeAsync(5000);
  // The copy of a topic is put there directly, to see below that clearing chat 7 takes `m_7_t3`
  // along with `m_7`.
  await cset('m_7_t3', [message(2, 7)]);
  expect(await keys()).toEqual(['chat_7', 'chat_8', 'chats', 'm_7', 'm_7_t3', 'm_8']);

  // This changes the list of chat 7 just before the clearing. If a save still followed, `m_7`
  // would be back after the wait.
  bus.emit('ws:message', message(3, 7));
  await clearChatCopy(7);
  await vi.advanceTimersByTimeAsync(1000);
  expect((await keys()).filter((key) => key.startsWith('m_'))).toEqual(['m_8']);

  // A message comes while a page of the history is on its way.
  bus.emit('ws:message', message(3, 8));
  const late = loadMessages(7);
  const page = await service.next('GET /api/chats/7/messages');
  await clearCopies();
  // The page was asked for before the clearing and comes after it, so it must not be written.
  page.answer([message(1, 7)]);
  await late;
  await vi.advanceTimersByTimeAsync(5000);
  dispatchEvent(new Event('pagehide'));
  expect(await keys()).toEqual([]);
  expect([ls.get('draft_7'), keysIn(7).includes('a'), await vault.get('token')]).toEqual(['Начатое', true, 'T']);
  // `keepFirst` returns the value kept earlier. Had the vault been emptied, this would give
  // 'another'.
  expect(await keepFirst('secret', async () => 'another')).toBe('key');
  vi.useRealTimers();
  // Otherwise the next test file would send this text.
  forgetText(text);
});

test('once topics may be hidden, nothing of them stays on the device', async () => {
  await clearCopies();
  for (const key of ['m_7_t3', 'm_7_t4', 'm_8_t3']) await cset(key, [message(2, 7)]);
  // Without `access: true` the copies of the chat's topics go, with it they stay: here chat 7
  // against chat 8.
  bus.emit('ws:topics:changed', { chat_id: 7 });
  bus.emit('ws:topics:changed', { chat_id: 8, access: true });
  await vi.waitFor(async () => expect((await keys()).filter((key) => key.startsWith('m_'))).toEqual(['m_7_t3', 'm_7_t4']));
});

test('the words of a deleted message leave the device with it, and those of a chat that was left', async () => {
  await clearCopies();
  const loading = loadChats();
  (await service.next('GET /api/chats')).answer([7, 8].map((id) => ({ id, type: 'group', title: `${id}`, last_message: message(id, id) })));
  await loading;
  // Counts how often the word is in the cached chats: two occurrences cut the JSON into three
  // pieces, and 3 - 1 = 2.
  const kept = async () => JSON.stringify([await cget('chats'), ...(await cgetAll('chat_')).values()]).split('Привет').length - 1;
  await vi.waitFor(async () => expect(await kept()).toBe(2));
  bus.emit('ws:message_delete', { chat_id: 7, id: 7 });
  bus.emit('ws:chat_removed', { chat_id: 8 });
  dispatchEvent(new Event('pagehide'));
  await vi.waitFor(async () => expect(await kept()).toBe(0));
});
