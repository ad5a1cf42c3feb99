/*
 * Checks the chat list in a real page: `fill` replaces `state.chats`, draws a `ChatList` over it
 * and returns its element. The tests then change chats through messages, pending messages or
 * direct edits, and compare the drawn rows with the order or the texts expected. State, drafts and
 * pending messages are shared by the tests, so a test that leaves something behind can disturb the
 * next. Drawing may take some frames, hence the waiting before rows are compared.
 */
import { expect, test, vi } from 'vitest';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { changeChat, upsertChat } from '#core/chats/chats';
import { sortedChats } from '#core/chats/order';
import { ls } from '#core/ls';
import { onMessage, resolvePending } from '#core/messages/messages';
import { addPending, failPending } from '#core/messages/pending';
import { state } from '#core/state';
import { $, html } from '#kit/html';
import { archiveRow } from './archiverow';
import { ChatList } from './list';

/**
 * The timer starts inside the frame callback, so the promise resolves after the other callbacks of
 * that frame and after the mutation records that they cause.
 */
const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

const idsOf = (root: HTMLElement) => [...root.querySelectorAll<HTMLElement>('.chat-item')].map((row) => Number(row.dataset.id));

/**
 * The style gives rows the 76 pixels that the list counts with. The `[hidden]` rule needs
 * `!important`, or `display: block` would win over it on a row.
 */
function fill(count: number): HTMLElement {
  const chat = (id: number): Chat => ({ id, type: 'group', title: `Группа ${id}`, member: true });
  state.chats = new Map(Array.from({ length: count }, (_, i) => [i + 1, chat(i + 1)]));
  state.chatsLoaded = true;
  const root = document.createElement('div');
  const style = document.createElement('style');
  style.textContent = '.chat-item { display: block; height: 76px } [hidden] { display: none !important }';
  document.body.replaceChildren(style, root);
  new ChatList(root, { empty: (chats) => (chats.length ? null : html`<p>Пусто</p>`) }).redraw();
  return root;
}

/** Waits until no more rows are added. */
async function settled(root: HTMLElement): Promise<void> {
  // Each turn compares the counts two frames apart. If 20 rows become 40, another turn follows; if
  // 40 stay 40, the loop ends. Starting at -1 forces a first turn even for an empty list.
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
  // `closest` begins at the element itself, so a row that was taken out still gives its id. An
  // element taken out of a row has lost that ancestor and is noted as undefined, which fails the
  // comparison too.
  new MutationObserver((records) => {
    for (const { addedNodes, removedNodes } of records)
      for (const row of [...addedNodes, ...removedNodes])
        if (row instanceof Element) touched.add(row.closest<HTMLElement>('.chat-item')?.dataset.id);
  }).observe(root, { childList: true, subtree: true });
  say(500, 1);
  await frame();
  expect([...touched]).toEqual(['500']);
  expect(idsOf(root)[0]).toBe(500);
});

test('wherever one looks among 1,000 chats, each stands at its place, and few rows exist', async () => {
  const root = fill(1000);
  await settled(root);
  const order = sortedChats().map((chat) => chat.id);
  // The whole list is 76,000 pixels high. The stops include long jumps, a short one from 30,000 to
  // 33,000, and the way back to the top.
  for (const top of [3000, 9000, 70_000, 30_000, 33_000, 0]) {
    scrollTo(0, top);
    await vi.waitFor(() => {
      const start = root.getBoundingClientRect().top;
      const seen = document.elementFromPoint(50, 400)?.closest<HTMLElement>('.chat-item');
      // The point lies 400 pixels down the window. With the top of the list at -3000, (400 + 3000)
      // / 76 is 44.7, so the row of `order[44]` must be there.
      expect(Number(seen?.dataset.id)).toBe(order[Math.floor((400 - start) / 76)]);
    });
    await settled(root);
    expect(idsOf(root).length).toBeLessThan(200);
  }

  // Each new message moves a chat to the top, and another one out of the drawn part.
  for (let id = 1; id <= 300; id++) {
    say(id, id);
    // A frame after every tenth message gives the list the chance to draw in between, not just
    // once after all 300.
    if (id % 10 === 0) await frame();
  }
  await settled(root);
  expect(idsOf(root).length).toBeLessThan(200);
  expect(idsOf(root)[0]).toBe(300);
});

test('a chat that comes up while one reads far below moves nothing there', async () => {
  const root = fill(1000);
  await settled(root);
  scrollTo(0, 20_000);
  // Right after the jump the place may still be without rows, so this waits for one before
  // measuring.
  await vi.waitFor(() => expect(document.elementFromPoint(50, 400)?.closest('.chat-item')).not.toBeNull());
  await settled(root);
  const seen = document.elementFromPoint(50, 400)!.closest<HTMLElement>('.chat-item')!;
  const { top } = seen.getBoundingClientRect();
  say(3, 1);
  await settled(root);
  // The same element is measured again, so it must also have stayed in the document: a detached
  // one reports 0.
  expect(seen.getBoundingClientRect().top).toBe(top);
  scrollTo(0, 0);
  await vi.waitFor(() => expect(idsOf(root)[0]).toBe(3));
});

test('what waits for the service stands in the row of its chat, with a clock, where a message of that moment would', async () => {
  state.me = { id: 1, name: 'Я' };
  const root = fill(3);
  // The messages come in the order 1, 2, 3, so the latest, chat 3, stands first.
  for (const id of [1, 2, 3]) say(id, id);
  const shows = (ids: number[], line: string, clock: boolean) =>
    vi.waitFor(() => {
      const row = $('[data-id="1"]', root)!;
      expect([idsOf(root), $('.preview', row)!.textContent, !!$('[data-i="clock"]', row)]).toEqual([ids, line, clock]);
    });
  // `temp` is the id by which a waiting message is later resolved or failed.
  const send = (text: string, chat = 1) => addPending(chat, { type: 'text', text }).temp!;
  const answer = (temp: number, id: number, text: string) =>
    resolvePending(temp, { id, chat_id: 1, type: 'text', text, sender: state.me, created_at: Date.now() });

  await shows([3, 2, 1], 'Илья: Привет', false);
  const canceled = send('Не то');
  await shows([1, 3, 2], 'Вы: Не то', true);
  // Once the waiting message is gone, chat 1 falls back to its last real message and to its old
  // place.
  failPending(1, canceled);
  await shows([3, 2, 1], 'Илья: Привет', false);

  const [first, second] = [send('Раз'), send('Два')];
  const elsewhere = send('Потом', 2);
  await shows([2, 1, 3], 'Вы: Два', true);
  // Chat 2 loses its waiting message and drops below chat 1. There the first message is answered
  // while the second still waits, so the line and the clock belong to the second.
  failPending(2, elsewhere);
  answer(first, 4, 'Раз');
  await shows([1, 3, 2], 'Вы: Два', true);
  answer(second, 5, 'Два');
  await shows([1, 3, 2], 'Вы: Два', false);

  const late = send('Три');
  // A later message in chat 3 passes chat 1, whose line stays with the waiting message. A later
  // message in chat 1 itself then takes over the line, and the clock goes.
  say(3, 6);
  await shows([3, 1, 2], 'Вы: Три', true);
  say(1, 7);
  await shows([1, 3, 2], 'Илья: Привет', false);
  // Takes the waiting message away, so that the next tests don't find it.
  failPending(1, late);
});

test('an odd record leaves the other chats alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A draft in the format of an older version.
  ls.set('draft_1', { text: 'Привет' });
  const root = fill(3);
  // Here `peer` and `sender` are numbers and `text` is an object. What becomes of this chat is
  // left open: the check at the end asks for chats 1 and 3.
  upsertChat({ id: 2, peer: 7, type: 'private', last_message: { type: 'text', sender: 3, text: {} } } as unknown as Chat);
  upsertChat({ id: 3, title: 7 } as unknown as Chat);
  await vi.waitFor(() => expect(root.textContent).toContain('7'));
  expect(idsOf(root)).toEqual(expect.arrayContaining([1, 3]));
});

test('whatever changes at once, the rows stand in the order of the chats', async () => {
  const root = fill(400);
  let seed = 1;
  const random = (below: number): number => {
    // A fixed seed gives the same changes in each run. The first `random(20)` is 48271 % 20 = 11,
    // which makes 12 changes. The product stays below 2^53, so it is exact.
    seed = (seed * 48271) % 2147483647;
    return seed % below;
  };
  for (let round = 0; round < 30; round++) {
    for (let i = random(20); i >= 0; i--) {
      const id = 1 + random(400);
      // `i` is at most 19, so no message id comes twice: round 0 takes its ids from 1 to 20, round
      // 1 from 21 to 40.
      if (random(2)) say(id, round * 20 + i + 1);
      else {
        // All entries of the array are evaluated before one is picked, so each edit uses up four
        // random numbers. Pins run from 0 to 2, so many chats share a rank.
        changeChat(id, (chat) =>
          Object.assign(
            chat,
            [{ pinned: random(3) }, { archived: !random(3) }, { last_message: null }, { member: !!random(9) }][random(4)],
          ),
        );
        bus.emit('chats', id);
      }
    }
    await vi.waitFor(() => {
      const drawn = idsOf(root);
      const order = sortedChats().map((chat) => chat.id);
      // The list draws just a part of its rows, so these are compared with the beginning of the
      // order.
      expect(drawn).toEqual(order.slice(0, drawn.length));
    });
  }
});

test('the archive stands above the list, with no chat left in it too', async () => {
  const root = fill(2);
  const above = document.createElement('div');
  root.before(above);
  archiveRow(above, () => false);
  const archive = async (id: number, archived: boolean) => {
    upsertChat({ id, archived });
    await frame();
  };
  await archive(1, true);
  expect([above.textContent, idsOf(root)]).toEqual([expect.stringContaining('Группа 1'), [2]]);
  await archive(2, true);
  // The whole text is compared, so the placeholder must stand there without any row left.
  expect([above.textContent, root.textContent]).toEqual([expect.stringContaining('Группа 2, Группа 1'), 'Пусто']);
  await archive(1, false);
  await archive(2, false);
  expect([above.textContent, idsOf(root)]).toEqual(['', [2, 1]]);
});
