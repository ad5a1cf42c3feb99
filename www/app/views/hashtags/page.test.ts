/*
 * Drives the tag page against a simulated service: a test opens the page, takes the requests it
 * sends and answers them by hand, so the test decides which answer comes late. Chats are put into
 * the shared state and later changes are sent over the bus, while the results are read from the
 * DOM. Pages and chats outlive a test, so both are cleared after each one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Chat, FoundMessage } from '#common/types';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { openHashtag } from './page';

const chat = (id: number, more: Partial<Chat> = {}): Chat => ({ id, type: 'group', title: `Чат ${id}`, member: true, ...more });
const found = (chatId: number, text: string): FoundMessage => ({
  id: chatId * 10,
  chat_id: chatId,
  type: 'text',
  text,
  created_at: 1,
  chat: chat(chatId),
});
/**
 * Takes only the chat's title out of a row. The pattern reads one digit, so chat ids here have to
 * stay below 10.
 */
const rows = () => $$('.found-message').map((row) => row.textContent?.match(/Чат \d/)?.[0]);

afterEach(() => {
  closeAllPages();
  state.chats.clear();
});

// The tag "#м" has one character after the sign, so no page may open for it.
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
  // The tab changes while the first request is still unanswered. That answer then arrives first
  // and must be dropped.
  $('[data-value="chats"]')!.click();
  const late = await service.next('GET /api/hashtags/search');
  expect(late.path).toContain('scope=chats');
  early.answer({ items: [found(1, '#море')], next: null });
  // Chat 2 is hidden and chat 3 is locked, so one of three messages remains. The cursor 40 means
  // that more may follow, hence "Больше 1".
  late.answer({ items: [2, 3, 4].map((id) => found(id, 'Едем на #море')), next: 40 });
  await vi.waitFor(() => expect(rows()).toEqual(['Чат 4']));
  expect($('.tags-count')!.textContent).toBe('Больше 1 результат');

  bus.emit('msg:edit', { ...found(4, 'Едем на #море завтра') });
  expect($('.found-message')!.textContent).toContain('завтра');
  bus.emit('msg:delete', { chat_id: 4, id: 40 });
  expect(rows()).toEqual([]);
});

test('the first place that has something opens by itself; where the user looks, they stay', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  // Waits for a request with exactly this scope, so the order of the calls below also checks the
  // order in which tabs are tried.
  const answer = async (scope: string, more: object = {}) =>
    (await service.next(`GET /api/hashtags/search?tag=${encodeURIComponent('мол')}&scope=${scope}`)).answer({
      items: [],
      next: null,
      ...more,
    });
  const chosen = () => $('[role="tab"][aria-selected="true"]')!.textContent;
  openHashtag('#мол');
  await answer('chats');
  await answer('channels');
  await answer('feed', { posts: [{ id: 1, author: { id: 5, name: 'Вера' }, created_at: 1, text: 'Тихий #мол', media: [] }] });
  await vi.waitFor(() => expect(document.body.textContent).toContain('Тихий #мол'));
  expect(chosen()).toBe('Лента');
  // The same tab was skipped as empty before. Now the user has chosen it, so an empty answer must
  // leave it open.
  $('[data-value="channels"]')!.click();
  await answer('channels');
  await vi.waitFor(() => expect($('.tags-count')!.textContent).toBe('Ничего не найдено'));
  expect(chosen()).toBe('Каналы');
});
