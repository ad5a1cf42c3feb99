/*
 * Checks that a theme set by one side of a private chat reaches the other as an event and on a
 * later read, that the other side can reset it, and that an ordinary group member can't change it.
 */
import { expect, test } from 'vitest';
import type { Chat } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('a theme is there for everybody in the chat; in groups only administrators change it', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  await anna.say(id, 'Смотри');
  expect((await anna.post<Chat>(`/api/chats/${id}/theme`, { theme: 'ocean' })).theme).toBe('ocean');
  // The filter skips `chat` events that carry no theme.
  expect((await boris.hear<Partial<Chat>>('chat', ({ theme }) => !!theme)).theme).toBe('ocean');
  expect((await boris.chat(id)).theme).toBe('ocean');
  expect((await boris.post<Chat>(`/api/chats/${id}/theme`, { theme: null })).theme).toBeNull();

  const group = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Двое', is_public: false, members: [boris.me.id] });
  expect((await boris.ask('POST', `/api/chats/${group.id}/theme`, { theme: 'ocean' })).status).toBe(403);
  expect((await boris.chat(group.id)).theme).toBeNull();
});
