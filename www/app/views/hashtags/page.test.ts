import { afterEach, expect, test, vi } from 'vitest';
import { service } from '#core/standin';
import { state } from '#core/state';
import type { Chat, FoundMessage } from '#core/types';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { openHashtag } from './page';

const chat = (id: number, more: Partial<Chat> = {}): Chat => ({ id, type: 'group', title: `Чат ${id}`, member: true, ...more });
const found = (chatId: number, text: string): FoundMessage => ({
  ...{ id: chatId * 10, chat_id: chatId, type: 'text', text, created_at: 1 },
  chat: chat(chatId),
});
const rows = () => $$('.found-message').map((row) => row.textContent?.match(/Чат \d/)?.[0]);

afterEach(() => {
  closeAllPages();
  state.chats.clear();
});

test('results of an earlier place never show, and nothing of chats that are hidden or locked', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  openHashtag('#м');
  expect(stack).toEqual([]);
  for (const one of [chat(1), chat(2, { hidden: true }), chat(3, { locked: true }), chat(4)]) state.chats.set(one.id, one);

  openHashtag('#море', 1);
  const early = await service.next('GET /api/hashtags/search');
  expect(new URLSearchParams(early.path.split('?')[1]).toString()).toBe(
    new URLSearchParams({ tag: 'море', scope: 'chat', chat_id: '1' }).toString(),
  );
  $('[data-value="chats"]')!.click();
  const late = await service.next('GET /api/hashtags/search');
  expect(late.path).toContain('scope=chats');
  early.answer({ items: [found(1, '#море')], next: null });
  // A page of which nothing may show isn't the end.
  late.answer({ items: [found(2, '#море'), found(3, '#море')], next: 50 });
  const older = await service.next('GET /api/hashtags/search');
  expect(older.path).toContain('before=50');
  older.answer({ items: [2, 3, 4].map((id) => found(id, 'Едем на #море')), next: 40 });
  await vi.waitFor(() => expect(rows()).toEqual(['Чат 4']));
  expect($('.tags-count')!.textContent).toBe('Больше 1 результат');
});
