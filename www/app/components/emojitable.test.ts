import '/www/styles/index.css';
import { afterEach, beforeAll, expect, test } from 'vitest';
import { ceToken } from '#common/messages/emojitoken';
import { bus } from '#core/bus';
import { cclear } from '#core/device/cache';
import { service, until } from '#core/standin';
import { $, $$, h, html } from '#kit/html';

const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
/**
 * Ids count up from `first`, so packs need starts at least `count` apart: 1 gives 1 to 40, 100
 * gives 100 to 139.
 */
const pack = (title: string, first: number, count = 40) => ({
  title,
  items: Array.from({ length: count }, (_, at) => ({ id: first + at, emoji: '🦊', url: picture, kind: 'svg' })),
});

let emojiTable: typeof import('./emojitable').emojiTable;
beforeAll(async () => {
  // `emojitable` reads recent emoji from the device as it loads.
  await cclear();
  ({ emojiTable } = await import('./emojitable'));
});

let life = new AbortController();
const picked: string[] = [];
function open(): HTMLElement {
  life = new AbortController();
  // The fixed height makes the table scroll inside the box, which the checks of `scrollTop` need.
  const box = h(html`<div style="display:flex;flex-direction:column;height:300px"></div>`);
  document.body.append(box);
  emojiTable(box, { pick: (text) => picked.push(text), custom: { chat: 5 }, signal: life.signal });
  return box;
}
afterEach(() => {
  life.abort();
  document.body.replaceChildren();
});

const topOf = (element: Element) => Math.round(element.getBoundingClientRect().top);
const titles = () => $$('.emoji-own h4').map(({ textContent }) => textContent);
const under = (x: number, y: number) => document.elementFromPoint(x, y)!.closest<HTMLElement>('[data-act]')!;
/**
 * The table draws only when both lists are there, so both requests must be answered.
 */
async function answer(mine: object[], servers: object[] = []): Promise<void> {
  (await service.next('GET /api/emoji/servers')).answer(servers);
  (await service.next('GET /api/emoji/mine')).answer(mine);
}

test('emoji of one’s own move nothing that one is about to tap, and are there at once the next time', async () => {
  const box = open();
  const heart = $('[data-act="pick"]', box)!;
  const { left, top } = heart.getBoundingClientRect();
  await answer(
    [pack('Лисы', 1)],
    [
      { ...pack('Двор', 100), server_id: 9 },
      { ...pack('Клуб', 200), server_id: 5 },
    ],
  );
  // Packs of chat 5 come first and unmarked, those of other servers get the 🎮, and the user's own
  // end the list.
  await until(() => expect(titles()).toEqual(['Клуб', '🎮 Двор', 'Лисы']));
  expect(under(left + 9, top + 9)).toBe(heart);

  // When the panel is closed and opened again, it begins with the user's own packs.
  box.style.display = 'none';
  await until(() => expect($('.emoji-body', box)!.clientWidth).toBe(0));
  // The width is 0 before the table's ResizeObserver has run. If the box were shown again too
  // early, the observer would miss the hiding and the scroll position would not be reset.
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  box.style.display = 'flex';
  await until(() => expect($('.emoji-body', box)!.scrollTop).toBe(0));

  life.abort();
  box.remove();
  const next = open();
  // No request has been answered for this second table, so the titles must come from packs already
  // known.
  expect(titles()).toEqual(['Клуб', '🎮 Двор', 'Лисы']);
  expect($('.emoji-body', next)!.scrollTop).toBe(0);

  // A new pack from another device is inserted above the visible emoji.
  const fox = $('[data-id="1"]', next)!;
  fox.scrollIntoView();
  const place = topOf(fox);
  bus.emit('stickers:changed');
  (await service.next('GET /api/emoji/mine')).answer([pack('Совы', 300), pack('Лисы', 1)]);
  await until(() => expect(titles()).toContain('Совы'));
  // The redraw may replace the button, so it is looked up again by its id.
  expect(topOf($('[data-id="1"]', next)!)).toBe(place);
  $('[data-id="1"]', next)!.click();
  expect(picked).toEqual([ceToken(1, '🦊')]);
});
