import { expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { removeChat, upsertChat } from '#core/chats/chats';
import { service } from '#core/standin';
import { $, h, html } from '#kit/html';
import { bindSearch } from './search';

test('only what answers the words in the field shows, and a chat that is gone leaves', async () => {
  const tab = h(html`<div><label class="search"><input></label><div class="chats-all"></div><div class="chats-found" hidden></div></div>`);
  document.body.replaceChildren(tab);
  upsertChat({ id: 5, type: 'group', title: 'Лыжи', member: true });
  bindSearch(tab);
  const found = $('.chats-found', tab)!;
  let seen = '';
  // Collects the text after every change, so that a wrong result is caught even if it shows only
  // briefly.
  new MutationObserver(() => (seen += found.textContent)).observe(found, { childList: true, subtree: true });
  const type = (text: string) => {
    $<HTMLInputElement>('input', tab)!.value = text;
    $('input', tab)!.dispatchEvent(new Event('input'));
  };
  // Settles chats and messages with nothing, but returns the request for people unanswered, so
  // that the test decides when it ends.
  const asked = async (query: string) => {
    const q = encodeURIComponent(query);
    const people = await service.next(`GET /api/users/search?q=${q}`);
    (await service.next(`GET /api/chats/search?q=${q}`)).answer([]);
    (await service.next(`GET /api/search/messages?q=${q}`)).answer([]);
    return people;
  };

  type('лы');
  const early = await asked('лы');
  type('лыж');
  // This answers «лы» when the field already says «лыж».
  early.answer([{ id: 7, name: 'Лыков' }]);
  const late = await asked('лыж');
  late.answer([{ id: 8, name: 'Лыжин' }]);
  await vi.waitFor(() => expect(found.textContent).toContain('Лыжин'));
  expect(found.textContent).toContain('Лыжи');
  expect(seen).not.toContain('Лыков');

  const news = { id: 30, chat_id: 6, type: 'text', text: 'Где лыжа?', created_at: 1 } as const;
  bus.emit('msg:new', { ...news, text: 'Где санки?' });
  bus.emit('msg:new', news);
  const again = await service.next(`GET /api/search/messages?q=${encodeURIComponent('лыж')}`);
  again.answer([{ ...news, chat: { id: 6, type: 'group', title: 'Дача' } }]);
  await vi.waitFor(() => expect(found.textContent).toContain('Где лыжа?'));

  // Chat 5 came from the page's own chats, as the service found none.
  removeChat(5);
  expect($('.chat-item', found)).toBeNull();

  type('лыжа');
  // Clearing the field cancels the search that is still waiting.
  type('');
  expect(found.hidden).toBe(true);
});
