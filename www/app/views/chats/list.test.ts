import { expect, test } from 'vitest';
import { bus } from '#core/bus';
import { sortedChats } from '#core/chatorder';
import { changeChat, upsertChat } from '#core/chats';
import { onMessage } from '#core/messages';
import { state } from '#core/state';
import type { Chat } from '#core/types';
import { html } from '#kit/html';
import { chatList } from './list';

const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

const idsOf = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('.chat-item')].map((row) => Number(row.dataset.id));

function fill(count: number): HTMLElement {
  const chat = (id: number): Chat => ({ id, type: 'group', title: `Группа ${id}`, member: true });
  state.chats = new Map(Array.from({ length: count }, (_, i) => [i + 1, chat(i + 1)]));
  state.chatsLoaded = true;
  const root = document.createElement('div');
  const style = document.createElement('style');
  style.textContent = '.chat-item { display: block; height: 76px } [hidden] { display: none !important }';
  document.body.replaceChildren(style, root);
  chatList(root, { empty: () => html`<p>Пусто</p>` }).redraw();
  return root;
}

/** Lets the rows come that follow by themselves. */
async function settled(root: HTMLElement): Promise<void> {
  for (let before = -1; before !== idsOf(root).length; await frame()) {
    before = idsOf(root).length;
    await frame();
  }
}

const say = (chat_id: number, id: number) =>
  onMessage({ id, chat_id, type: 'text', text: 'Привет', sender: { id: 7, name: 'Илья' }, created_at: Date.now() });

test('a message among 1,000 chats touches the row of its chat alone', async () => {
  const root = fill(1000);
  await settled(root);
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

test('rows come as the user nears them, and go again', async () => {
  const root = fill(1000);
  await settled(root);
  expect(idsOf(root).length).toBeLessThan(200);
  while (idsOf(root).length < 1000) {
    scrollTo(0, document.documentElement.scrollHeight);
    await frame();
  }
  const order = sortedChats().map((chat) => chat.id);
  expect(idsOf(root)).toEqual(order);
  await settled(root);
  expect(root.querySelectorAll('.chat-item:not([hidden])').length).toBeLessThan(200);
  // Wherever one looks, each chat stands at its place, though most rows are out of the layout.
  for (const top of [70_000, 30_000, 33_000, 0]) {
    scrollTo(0, top);
    await frame();
    await frame();
    const start = root.getBoundingClientRect().top;
    const seen = document.elementFromPoint(50, 400)?.closest<HTMLElement>('.chat-item');
    expect(Number(seen?.dataset.id)).toBe(order[Math.floor((400 - start) / 76)]);
  }
  scrollTo(0, 0);
  await settled(root);
  expect(idsOf(root).length).toBeLessThan(200);
  expect(idsOf(root)).toEqual(order.slice(0, idsOf(root).length));

  // Chats that come up from below push others out.
  for (let id = 1; id <= 300; id++) {
    say(id, id);
    if (id % 10 === 0) await frame();
  }
  await settled(root);
  expect(idsOf(root).length).toBeLessThan(200);
  expect(idsOf(root)[0]).toBe(300);
});

test('whatever changes at once, the rows stand in the order of the chats', async () => {
  const root = fill(400);
  let seed = 1;
  const random = (below: number): number => {
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let round = 0; round < 80; round++) {
    for (let i = random(20); i >= 0; i--) {
      const id = 1 + random(400);
      if (random(2)) say(id, round * 20 + i + 1);
      else {
        changeChat(id, (chat) =>
          Object.assign(
            chat,
            [{ pinned: random(3) }, { archived: !random(3) }, { last_message: null }, { member: !!random(9) }][random(4)],
          ),
        );
        bus.emit('chats', id);
      }
    }
    // A frame takes a part of many changes.
    for (let i = 0; i < 3; i++) await frame();
    const drawn = idsOf(root);
    // The last rows come while the first ones change already.
    expect(drawn).toEqual(
      sortedChats()
        .map((chat) => chat.id)
        .slice(0, drawn.length),
    );
  }
});

test('what stands above the list is there with no chat left in it', async () => {
  fill(2);
  const root = document.createElement('div');
  document.body.append(root);
  const top = () => {
    const archived = sortedChats(true);
    return archived.length ? html`<p>Архив: ${archived.length}</p>` : null;
  };
  chatList(root, { empty: () => html`<p>Пусто</p>`, top }).redraw();
  const archive = async (id: number, archived: boolean) => {
    upsertChat({ id, archived });
    await frame();
    return [...root.children].map((el) => (el as HTMLElement).dataset.id ?? el.textContent);
  };
  expect(await archive(1, true)).toEqual(['Архив: 1', '2']);
  expect(await archive(2, true)).toEqual(['Архив: 2', 'Пусто']);
  expect(await archive(1, false)).toEqual(['Архив: 1', '1']);
  expect(await archive(2, false)).toEqual(['2', '1']);
});
