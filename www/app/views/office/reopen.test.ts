/*
 * Checks in a browser that an edited text document comes back with its edits when the server
 * answers 404 for its chat. The order matters: the test waits until the closed document can be
 * read from storage, because going back finds only what is stored there. The request is answered
 * while `goBackToDocument` is still waiting for it.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, h, html } from '#kit/html';
import { stack } from '#kit/pages';
import { keptKeys, readKept } from './kept';
import { goBackToDocument } from './reopen';
import { openOffice } from './screens';

test('a document comes back without its chat when the user was removed from it meanwhile', async () => {
  state.me = { id: 1 } as typeof state.me;
  document.body.append(h(html`<div id="app"></div>`));
  await openOffice({ name: 'Заметки.txt', blob: new Blob(['раз']), place: { chat: 9 }, onSend: async () => {} });
  await userEvent.fill($('.office textarea')!, 'раз, два');
  stack[0].close(true);
  await expect.poll(() => readKept(keptKeys()[0] ?? '')).toBeTruthy();
  const back = goBackToDocument();
  (await service.next('GET /api/chats/9')).answer({ error: 'Чат не найден' }, 404);
  await back;
  expect($<HTMLTextAreaElement>('.office textarea')!.value).toBe('раз, два');
  expect($('[data-act="send"]')).toBeNull();
});
