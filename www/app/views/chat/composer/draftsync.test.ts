import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { privateReply } from '../privatereply';
import { openPages } from '../view';
import { syncDrafts, takeDraft } from './draftsync';

const requests: string[] = [];
const field = () => openPages.get(7)!.ta!;

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  requests.length = 0;
  vi.stubGlobal('fetch', async (address: string, { method }: RequestInit) => {
    requests.push(`${method} ${address}`);
    if (address.endsWith('/api/drafts')) return Response.json([7, 8].map((chat_id) => ({ chat_id, text: 'С телефона' })));
    if (address.endsWith('/private')) return Response.json({ id: 7, type: 'private', title: 'Лена', member: true });
    return Response.json([]);
  });
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true });
});
afterEach(() => {
  closeAllPages();
  bus.emit('ws:chat_removed', { chat_id: 7 });
  localStorage.clear();
  vi.unstubAllGlobals();
});

test('a draft from another device shows in the open conversation, but never over what is being typed', async () => {
  await openChat(7);
  field().blur();
  takeDraft({ chat_id: 7, text: 'С телефона' });
  expect(field().value).toBe('С телефона');
  field().focus();
  takeDraft({ chat_id: 7, text: 'С другого' });
  expect([field().value, ls.get('draft_7')]).toEqual(['С телефона', 'С телефона']);
  field().blur();
  takeDraft({ chat_id: 7, text: '' });
  expect([field().value, ls.get('draft_7')]).toEqual(['', null]);
  expect(requests.filter((line) => line.startsWith('PUT'))).toEqual([]);
});

test('what was sent at once is no news for the other devices: they may have begun something of their own', async () => {
  await openChat(7);
  const type = (text: string) => {
    field().value = text;
    field().dispatchEvent(new Event('input'));
  };
  const told = () => requests.filter((line) => /PUT .*drafts/.test(line)).length;
  vi.useFakeTimers();
  type('Еду');
  type('');
  vi.advanceTimersByTime(5000);
  expect(told()).toBe(0);
  type('Ещё еду');
  vi.advanceTimersByTime(5000);
  expect(told()).toBe(1);
  // Whoever goes over to another account has no more time, and no copy on the device.
  type('Ещё еду, ждите');
  bus.emit('page:end');
  expect(told()).toBe(2);
  vi.useRealTimers();
});

test('at a start the drafts of this device stay', async () => {
  ls.set('draft_8', 'Отсюда');
  await syncDrafts();
  expect([ls.get('draft_7'), ls.get('draft_8')]).toEqual(['С телефона', 'Отсюда']);
});

test('a private answer begins with the first four lines of the message, in the field that is there already too', async () => {
  await openChat(7);
  await privateReply({ user: { id: 2, name: 'Лена' }, text: '1\n2\n3\n4\n5', from: 'Поход' });
  expect(field().value).toBe('> Поход:\n> 1\n> 2\n> 3\n> 4\n\n');
});
