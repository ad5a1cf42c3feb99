/*
 * Tests packs, emoji and loops through the HTTP interface of a running service, with new people
 * for each test. The database is touched directly only to look up ids of seeded rows and to make
 * somebody a member of a chat. Several tests rely on what the seed creates, such as its pack
 * titles and the chat of the hike.
 */
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import type { CustomEmoji, EmojiPack, Message, PictureMedia, StickerMedia, StickerPack, UploadResult } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * Sends a sample file of this type as the person, and returns the address that stickers and loops
 * refer to.
 */
async function upload(person: Person, name: string, type: string): Promise<string> {
  const headers = { Authorization: `Bearer ${person.token}`, 'Content-Type': type };
  const answer = await fetch(`${service.url}/api/upload?name=${name}`, { method: 'PUT', headers, body: sampleOf(type, name) });
  return ((await answer.json()) as UploadResult).url;
}

const idOf = (title: string): number => service.db.number`SELECT id FROM packs WHERE title = ${title}`;

test('somebody makes a pack, others see it, add it and send from it', async () => {
  const [maker, friend] = [await newcomer(), await newcomer()];
  // A title of one space counts as empty.
  expect((await maker.ask('POST', '/api/stickers/packs', { title: ' ' })).status).toBe(400);
  const { id } = await maker.post<StickerPack>('/api/stickers/packs', { title: 'Мои' });
  const url = await upload(maker, 'pie.png', 'image/png');
  const add = (person: Person, url: string) => person.ask(`POST`, `/api/stickers/packs/${id}/stickers`, { url });
  expect((await add(maker, url)).status).toBe(200);
  // The file itself uploads, but text has no sticker kind, so adding it is refused. The friend's
  // try below fails earlier, on the owner of the pack.
  expect((await add(maker, await upload(maker, 'letter.txt', 'text/plain'))).status).toBe(400);
  expect((await add(friend, url)).status).toBe(403);

  expect(await friend.get(`/api/stickers/packs/${id}`)).toMatchObject({ installed: false, stickers: [{ url, kind: 'png' }] });
  await friend.post(`/api/stickers/packs/${id}/install`);
  expect(await friend.get('/api/stickers')).toMatchObject([{ id, title: 'Мои', installed: true, owner_id: maker.me.id }]);
  const chat = await maker.chatWith(friend);
  // The preview and emoji here are made up. The answer must have neither, because for a known
  // picture both are taken from its sticker row, and this one was added without them.
  const sent = { type: 'sticker', media: { url, pack_id: id, preview: 'https://example.org/spy.png', emoji: '👁' } };
  const { media } = await friend.post<Message<'sticker'>>(`/api/chats/${chat.id}/messages`, sent);
  expect(media).toEqual({
    url,
    pack_id: id,
    kind: 'png',
    name: 'pie.png',
    size: expect.any(Number),
    mime: 'image/png',
  } satisfies StickerMedia);

  // The same request does two things: from the friend it only clears their own list, and the maker
  // still has the pack. From the maker, with nothing sold, it deletes the pack for everybody.
  await friend.ask('DELETE', `/api/stickers/packs/${id}`);
  expect(await friend.get('/api/stickers')).toEqual([]);
  expect(await maker.get('/api/stickers')).toHaveLength(1);
  await maker.ask('DELETE', `/api/stickers/packs/${id}`);
  expect((await friend.ask('GET', `/api/stickers/packs/${id}`)).status).toBe(404);
});

test('the packs of a first start are whole animations with a still picture each', async () => {
  const anna = await newcomer();
  const { stickers, official } = await anna.get<StickerPack>(`/api/stickers/packs/${idOf('Уголёк')}`);
  expect(official).toBe(true);
  for (const { url, preview } of stickers) {
    const packed = Buffer.from(await (await fetch(service.url + url)).arrayBuffer());
    const text = gunzipSync(packed).toString();
    expect(JSON.parse(text).layers.length).toBeGreaterThan(2);
    // JSON has no NaN and writes it as null, so either word would mean that a coordinate went
    // wrong. In the SVG below such a number would show up as the word itself.
    expect(text).not.toMatch(/null|NaN/);
    expect(await (await fetch(`${service.url + url}?json=1`)).text()).toBe(text);
    expect(await (await fetch(service.url + preview)).text()).toMatch(/^<svg(?!.*(?:NaN|undefined))/);
  }
});

test('emoji of a pack are found by their numbers, those of a chat by its members', async () => {
  const anna = await newcomer();
  const chat = service.db.number`SELECT id FROM chats WHERE title = 'Поход на Ладогу'`;
  expect(await anna.get('/api/emoji/servers')).toEqual([]);
  // Membership alone is enough: the pack of the chat appears without being installed, while the
  // other one below has to be.
  service.db.add('members', { chat_id: chat, user_id: anna.me.id, role: 'member', read: 0 });
  const [pack] = await anna.get<EmojiPack[]>('/api/emoji/servers');
  expect(pack).toMatchObject({ title: 'Поход на Ладогу', server_id: chat });

  await anna.post(`/api/stickers/packs/${idOf('Угольки')}/install`);
  const [mine] = await anna.get<EmojiPack[]>('/api/emoji/mine');
  const wanted = [pack.items[0], mine.items[1]];
  // The array turns into a list with commas. No sticker has the number 999999 and `x` isn't a
  // number, so both are passed over and two emoji remain.
  const found = await anna.get<CustomEmoji[]>(`/api/emoji?ids=${wanted.map(({ id }) => id)},999999,x`);
  expect(found).toEqual(expect.arrayContaining(wanted));
  expect(found).toHaveLength(2);
});

test('loops are found by their words, and those that somebody keeps come first', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const gifs = (person: Person, q = '') => person.get<PictureMedia[]>(`/api/gifs?q=${encodeURIComponent(q)}`);
  // The words differ in case, and both belong to the one loop found, which is recognised by its
  // width of 320.
  expect((await gifs(anna, 'ОЗЕРО закат')).map(({ w }) => w)).toEqual([320]);
  expect(await gifs(anna, 'самолёт')).toEqual([]);
  const url = await upload(anna, 'dance.gif', 'image/gif');
  // Saving twice must not list the loop twice, which the check of the second result confirms.
  for (let i = 0; i < 2; i++) await anna.post('/api/gifs/save', { url, w: 200, h: 100 });
  const [first, second] = await gifs(anna);
  expect(first).toEqual({ url, name: 'dance.gif', w: 200, h: 100 });
  expect(second.url).not.toBe(url);
  // Boris keeps nothing, so his list starts with the loop that comes second for Anna, after her
  // own.
  expect((await gifs(boris))[0]).toEqual(second);
});
