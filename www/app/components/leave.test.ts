/*
 * Runs `leaveAsked` against a real dialog and a mocked service. Each case stores a chat, reads the
 * question, confirms it, and then checks the request and that the chat has gone from the state.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Chat } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { leaveAsked } from './leave';

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
});
afterEach(() => state.chats.clear());

test.each<[Partial<Chat>, string]>([
  [{ type: 'group', role: 'owner' }, 'Удалить навсегда? Все сообщения будут удалены для всех участников.'],
  [
    { type: 'channel', role: 'owner' },
    'Удалить навсегда? Все сообщения будут удалены для всех участников.\nЗа неиспользованную подписку с вашего баланса вернётся 250\u00a0₽.',
  ],
  [{ type: 'group', role: 'admin' }, 'Выйти? '],
  [{ type: 'private', role: 'owner' }, 'Вы уверены? История будет удалена у вас.'],
])('before %o is left, one reads "%s"', async (chat, words) => {
  const record = { id: 7, title: 'Поход', member: true, ...chat } as Chat;
  state.chats.set(7, record);
  const left = leaveAsked(record);
  // The owner's question for a channel waits for this amount, so it must be answered before the
  // dialog can appear.
  if (chat.type === 'channel') (await service.next('GET /api/chats/7/owed')).answer({ amount: 250 });
  await until(() => expect($('.modal')).not.toBeNull());
  // Heading and text are joined by a space, which is why the case without text expects "Выйти? "
  // with a space at its end.
  expect([$('.modal h2')?.textContent, $('.modal p')?.textContent ?? ''].join(' ')).toBe(words);
  // If the user becomes the owner while the question is open, they still only leave.
  record.role = 'owner';
  $('.modal .danger')!.click();
  const request = await service.next('DELETE /api/chats/7');
  // Only the two questions that begin with "Удалить" may delete for everybody. The private chat
  // expects false although its role is owner.
  expect(request.body).toEqual({ for_all: words.startsWith('Удалить') });
  request.answer({});
  await left;
  await until(() => expect(state.chats.has(7)).toBe(false));
});
