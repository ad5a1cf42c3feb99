import { afterEach, expect, test } from 'vitest';
import { ceToken } from '#common/messages/emojitoken';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { $$, h, html } from '#kit/html';
import { richText } from '#kit/richtext';
import { myEmoji, serverEmoji } from './customemoji';

const picture = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
const record = (id: number) => ({ id, emoji: '🦊', url: picture, kind: 'svg' });
const show = (...ids: number[]) => document.body.append(h(html`<p>${ids.map((id) => richText(ceToken(id, '🦊')))}</p>`));
const places = () => $$('.cemoji');
const idsOf = (path: string) => new URL(path, location.href).searchParams.get('ids')!.split(',').map(Number);

afterEach(() => document.body.replaceChildren());

test('450 emoji that nobody knows yet are asked for in three requests, each once', async () => {
  show(...Array.from({ length: 300 }, (_, i) => i + 1));
  const first = await service.next('GET /api/emoji');
  // Emoji of the first request again, and new ones, before its answer.
  show(...Array.from({ length: 300 }, (_, i) => i + 151));
  const others = [await service.next('GET /api/emoji'), await service.next('GET /api/emoji')];
  const asked = [first, ...others].map(({ path }) => idsOf(path));
  // The two ranges, 1 to 300 and 151 to 450, share 150 ids, which leaves 450: two requests of 200
  // and one of 50. Sorting makes their order irrelevant.
  expect(asked.map(({ length }) => length).sort()).toEqual([200, 200, 50].sort());
  expect(new Set(asked.flat()).size).toBe(450);
  for (const [i, { answer }] of [first, ...others].entries()) answer(asked[i].filter((id) => id !== 7).map(record));
  // All 600 places count, also that of emoji 7, so `ok` marks a look-up that was answered, whether
  // or not it found a picture.
  await until(() => expect(places().filter(({ dataset }) => dataset.ok)).toHaveLength(600));
  // The service has no emoji 7: the plain emoji stays.
  expect(places()[6].textContent).toBe('🦊');
  expect(places()[7].ariaLabel).toBe('🦊');
  // Neither the missing 7 nor the known 8 is asked for again.
  show(7, 8);
  expect(service.count('GET /api/emoji')).toBe(3);
});

test('a look-up that failed is tried again once there is a connection', async () => {
  show(900);
  (await service.next('GET /api/emoji')).fail();
  await until(() => expect(places()[0].textContent).toBe('🦊'));
  // The event is sent at each try, since the failure may not have been dealt with at the first.
  await until(() => {
    bus.emit('ws:open');
    expect(service.open).toHaveLength(1);
  });
  service.open.pop()!.answer([record(900)]);
  await until(() => expect(places()[0].dataset.ok).toBe('1'));
});

test('packs are asked for once a minute, or when they have changed, and fill in what they hold', async () => {
  const packs = [{ title: 'Лисы', items: [record(1000)] }];
  const mine = myEmoji();
  (await service.next('GET /api/emoji/mine')).answer(packs);
  expect(await mine).toEqual(packs);
  // No request is answered here: the packs of the first call still hold.
  expect(await myEmoji()).toEqual(packs);
  bus.emit('stickers:changed');
  const again = myEmoji();
  (await service.next('GET /api/emoji/mine')).fail();
  // If the request fails, the old packs stay.
  expect(await again).toEqual(packs);

  const there = serverEmoji();
  (await service.next('GET /api/emoji/servers')).answer([]);
  await there;
  bus.emit('ws:server:emoji', {});
  void serverEmoji();
  (await service.next('GET /api/emoji/servers')).answer([]);
  // Emoji 1000 came with the pack, so its place is filled without a look-up.
  show(1000);
  await until(() => expect(places()[0].dataset.ok).toBe('1'));
  expect(service.open).toEqual([]);

  // The next visit has the packs before the service answers, and without it.
  const visit: typeof import('./customemoji') = await import(/* @vite-ignore */ `./customemoji.ts?${Date.now()}`);
  // The query in the import gives a new instance of the module with empty memory, so these packs
  // come from what the first one stored.
  await until(() => expect(visit.knownEmoji()).toEqual([[], packs]));
  const offline = visit.myEmoji();
  (await service.next('GET /api/emoji/mine')).fail();
  expect(await offline).toEqual(packs);
});
