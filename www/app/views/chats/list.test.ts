import { expect, test } from 'vitest';
import { bus } from '#core/bus';
import { changeChat, sortedChats } from '#core/chats';
import { onMessage } from '#core/messages';
import { state } from '#core/state';
import type { Chat } from '#core/types';
import { html } from '#kit/html';
import { chatList } from './list';

const frame = () => new Promise((done) => requestAnimationFrame(done));

const idsOf = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('.chat-item')].map((row) => Number(row.dataset.id));

function fill(count: number): HTMLElement {
  const chat = (id: number): Chat => ({ id, type: 'group', title: `Группа ${id}`, member: true });
  state.chats = new Map(Array.from({ length: count }, (_, i) => [i + 1, chat(i + 1)]));
  state.chatsLoaded = true;
  const root = document.createElement('div');
  document.body.replaceChildren(root);
  chatList(root, { empty: () => html`<p>Пусто</p>` }).redraw();
  return root;
}

const say = (chat_id: number, id: number) =>
  onMessage({ id, chat_id, type: 'text', text: 'Привет', sender: { id: 7, name: 'Илья' }, created_at: Date.now() });

test('a message among 1,000 chats touches the row of its chat alone', async () => {
  const root = fill(1000);
  while (idsOf(root).length < 1000) await frame();
  const touched = new Set<string | undefined>();
  new MutationObserver((records) => {
    for (const { addedNodes, removedNodes } of records)
      for (const row of [...addedNodes, ...removedNodes]) touched.add((row as HTMLElement).dataset.id);
  }).observe(root, { childList: true });
  say(500, 1);
  await frame();
  expect([...touched]).toEqual(['500']);
  expect(idsOf(root)[0]).toBe(500);
});

test('whatever changes at once, the rows stand in the order of the chats', async () => {
  const root = fill(120);
  let seed = 1;
  const random = (below: number): number => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let round = 0; round < 80; round++) {
    for (let i = random(6); i >= 0; i--) {
      const id = 1 + random(120);
      if (random(2)) say(id, round * 10 + i + 1);
      else {
        changeChat(id, (chat) => Object.assign(chat, [{ pinned: random(3) }, { archived: !random(3) }, { last_message: null }][random(3)]));
        bus.emit('chats', id);
      }
    }
    await frame();
    const drawn = idsOf(root);
    const order = sortedChats().map((chat) => chat.id);
    // The last rows come while the first ones change already.
    expect(drawn).toEqual(round < 3 ? order.filter((id) => drawn.includes(id)) : order);
  }
});
