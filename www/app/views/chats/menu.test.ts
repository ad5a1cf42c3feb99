/*
 * Presses the buttons of the chat menu and answers the requests by hand, so that a test decides
 * what happens between a request and its answer. The menu tests put chat 5 into `state.chats`
 * first, because `chatMenu` looks the chat up there and does nothing without it. Pages and chats
 * are shared state and are cleared after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { onMessage } from '#core/messages/messages';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, page, stack } from '#kit/pages';
import { openChat } from '#screens';
import { chatMenu } from './menu';
import { openPrivate } from './private';

const message = (id: number): Message => ({
  id,
  chat_id: 5,
  type: 'text',
  text: 'Ау',
  created_at: 1,
  sender: { id: 2, name: 'Лена' },
});
const chat = (fields: Partial<Chat>): Chat => ({ id: 5, type: 'private', title: 'Лена', member: true, ...fields });

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
});
afterEach(() => {
  closeAllPages();
  state.chats.clear();
});

const labels = () => $$('.action').map((action) => action.textContent!.trim());
/**
 * The last match is pressed, so a sheet or dialog further down the document wins over an earlier
 * one with the same label.
 */
const press = (label: string) =>
  $$('.action, .modal .btn')
    .findLast((button) => button.textContent!.includes(label))!
    .click();

test.each<[string, Partial<Chat>]>([
  ['Удалить чат', { type: 'secret' }],
  ['Удалить чат', { saved: true }],
  ['Удалить группу', { type: 'group', role: 'owner' }],
  ['Покинуть группу', { type: 'group', role: 'admin' }],
  ['Удалить канал', { type: 'channel', role: 'owner' }],
  ['Отписаться', { type: 'channel', role: 'member' }],
])('"%s" ends %o', (label, fields) => {
  state.chats.set(5, chat(fields));
  // The menu isn't awaited: its promise ends after a choice, and none is made here. The sheet is
  // already drawn when the call returns.
  void chatMenu(chat(fields));
  expect(labels().at(-1)).toBe(label);
  expect(labels()).not.toContain('Отметить прочитанным');
});

test('what comes while a chat is marked as read stays unread', async () => {
  state.chats.set(5, chat({ unread: 3, last_message: message(10) }));
  void chatMenu(chat({}));
  press('Отметить прочитанным');
  const request = await service.next('POST /api/chats/5/read');
  // The request names message 10, the newest one when the button was pressed. Message 11 arrives
  // before the answer and must stay beyond `last_read_id`.
  expect(request.body).toEqual({ message_id: 10 });
  onMessage(message(11));
  request.answer({ ok: true });
  await vi.waitFor(() => expect(state.chats.get(5)?.last_read_id).toBe(10));
  expect(state.chats.get(5)?.unread).toBe(4);
});

test('a person whose chat comes late does not cover what was opened meanwhile', async () => {
  const answer = async (user: number) => {
    const request = await service.next('POST /api/chats/private');
    expect(request.body).toEqual({ user_id: user });
    request.answer(chat({ id: user, title: `Чат ${user}` }));
  };
  // Another page opens while the request is on its way, so the chat with 8 must not open over it
  // and the stack holds that page alone.
  const slow = openPrivate(8);
  page({ title: 'Другое' });
  await answer(8);
  await slow;
  expect(stack.length).toBe(1);

  // Of two people chosen in a row, the later one counts. The chat with 8 is answered first and
  // still doesn't open, so the stack grows by one page, from 1 to 2.
  const [first, last] = [openPrivate(8), openPrivate(9)];
  await answer(8);
  await answer(9);
  await Promise.all([first, last]);
  expect(stack.length).toBe(2);
  expect($('.chat-page .peer .title')!.textContent).toContain('Чат 9');
});

test('the conversation of a deleted chat closes without a word, but stays when the service refuses', async () => {
  state.chats.set(5, chat({ last_message: message(10) }));
  // Other requests get an empty list at once. DELETE gets undefined here, which leaves it to
  // `service.next` in `remove`.
  service.always = ({ method }) => (method === 'DELETE' ? undefined : []);
  await openChat(5);
  const remove = async () => {
    void chatMenu(chat({}));
    press('Удалить чат');
    // The click throws as long as the dialog has no such button, and `waitFor` then tries again.
    // Dialogs that are already inert are passed over.
    await vi.waitFor(() => $('.modal:not([inert]) .danger')!.click());
    return service.next('DELETE /api/chats/5');
  };
  const toasts = () => $$('.toast').map((toast) => toast.textContent);

  (await remove()).answer({ error: 'Не сейчас' }, 403);
  await vi.waitFor(() => expect(toasts()).toEqual(['Не сейчас']));
  expect([stack.length, state.chats.has(5)]).toEqual([1, true]);

  (await remove()).answer({ ok: true });
  await vi.waitFor(() => expect([stack.length, state.chats.has(5)]).toEqual([0, false]));
  // The toast of the refusal is still the only one, so the successful deletion added none.
  expect(toasts()).toEqual(['Не сейчас']);
});
