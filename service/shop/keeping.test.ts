/*
 * Follows official sticker packs through their life: an administrator imports an archive, edits,
 * hides and deletes packs, while a customer watches the shop, adds packs and sends a sticker. Both
 * work over HTTP against one service, and the order of steps matters, since later checks rely on
 * what was bought or hidden before. The last part checks which files outlive a deleted pack.
 */
import { expect, test } from 'vitest';
import type { OfficialPack } from '#common/records/admin';
import type { OpenStorePack, StorePack } from '#common/records/shop';
import type { StickerPack } from '#common/types';
import { writeZip } from '#common/zip/write';
import { roleFields } from '../duty/roles';
import { newcomer, service, useService } from '../testing';

useService();

test('an archive becomes packs of the shop, which can be hidden and deleted with their files', async () => {
  const [ilya, anna] = [await newcomer(), await newcomer()];
  // The role is set directly in the database; the import and the pack settings are administrators'
  // requests.
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  // Zips the given name and content pairs, uploads the archive and returns its address for the
  // import.
  const upload = async (entries: [string, string][]) => {
    const body = await writeZip(entries, 'application/zip');
    const headers = { Authorization: `Bearer ${ilya.token}`, 'Content-Type': 'application/zip' };
    return ((await (await fetch(`${service.url}/api/upload?name=packs.zip`, { method: 'PUT', headers, body })).json()) as { url: string })
      .url;
  };
  // Each call uploads a new archive. Fields in "more" are added to the price and premium defaults
  // or replace them.
  const take = async (entries: [string, string][], more = {}) =>
    ilya.ask<{ made: { id: number }[] }>('POST', '/api/admin/stickers/import', {
      url: await upload(entries),
      price: 59.5,
      premium: true,
      ...more,
    });
  // Titles in the order in which a customer sees them, which the check of sorting below depends
  // on.
  const shop = async () => (await anna.get<StorePack[]>('/api/stickers/store')).map(({ title }) => title);

  // An archive without a single sticker is refused, not turned into an empty pack.
  expect((await take([['readme.txt', 'Привет']])).status).toBe(400);
  // The innermost folder names the pack, so this gives Коты and Псы but none called Все. The
  // __MACOSX entry must be ignored although it ends in .png.
  const { body } = await take([
    ['Все/Коты/2 😺.png', 'two'],
    ['Все/Коты/10.webp', 'ten'],
    ['Все/Псы/1.tgs', 'dog'],
    ['__MACOSX/Коты/._2.png', 'x'],
  ]);
  expect(body.made).toHaveLength(2);
  // Sent twice, as after a lost answer.
  const again = () => take([['Лоси/1.png', 'elk']], { key: 'elks' });
  // The archive is uploaded anew both times, but the key is the same, so the second answer repeats
  // the first and no second pack appears.
  expect((await again()).body).toEqual((await again()).body);
  expect((await shop()).filter((title) => title === 'Лоси')).toHaveLength(1);
  const list = await ilya.get<OfficialPack[]>('/api/admin/stickers');
  const cats = list.find(({ title }) => title === 'Коты')!;
  // The cover is the first sticker, and its emoji was read from the file name.
  expect(cats).toMatchObject({ count: 2, price: 59.5, premium: true, users: 0, active: true, cover: { kind: 'png', emoji: '😺' } });
  const open = await anna.get<OpenStorePack>(`/api/stickers/store/${cats.id}`);
  // File names are ordered by number: 2 comes before 10, whereas sorted as text 10.webp would be
  // first.
  expect(open.stickers.map(({ kind }) => kind)).toEqual(['png', 'webp']);

  // A sort of -1 brings the pack to the front of the shop.
  const terms = { title: 'Кошки', price: 0, sort: -1, premium: false, active: true };
  await ilya.post(`/api/admin/stickers/${cats.id}`, terms);
  expect((await shop())[0]).toBe('Кошки');
  // Anna listens from here on, and adding the pack makes her one of those who are told when it
  // changes.
  await (await anna.listen()).post(`/api/stickers/store/${cats.id}/add`, { price: 0 });
  await ilya.post(`/api/admin/stickers/${cats.id}`, { ...terms, active: false });
  expect(await shop()).not.toContain('Кошки');
  await anna.hear('stickers_changed');
  // The old page changes only the title, and doesn't put the pack back into the shop.
  await ilya.post(`/api/admin/stickers/${cats.id}`, { ...terms, title: 'Котики', seen: terms });
  expect((await ilya.get<OfficialPack[]>('/api/admin/stickers')).find(({ id }) => id === cats.id)).toMatchObject({
    title: 'Котики',
    active: false,
  });
  // Hiding sent the first notice; this is a second one, for the new title, which reaches her
  // although the pack is no longer sold.
  await anna.hear('stickers_changed');
  // An empty price is refused, since reading it as 0 would give the pack away.
  expect((await ilya.ask('POST', `/api/admin/stickers/${cats.id}`, { ...terms, price: null })).status).toBe(400);

  const dogs = list.find(({ title }) => title === 'Псы')!;
  // Bought at the price from the import, which wasn't changed for this pack.
  await anna.post(`/api/stickers/store/${dogs.id}/add`, { price: 59.5 });
  // A bought pack counts as sold even while its buyer has removed it.
  await anna.ask('DELETE', `/api/stickers/packs/${dogs.id}`);
  expect((await ilya.get<OfficialPack[]>('/api/admin/stickers')).find(({ id }) => id === dogs.id)).toMatchObject({ users: 1, sold: true });
  // Because it was sold, deleting it just takes it out of the shop: the buyer can still add it
  // again, now for 0.
  await ilya.ask('DELETE', `/api/admin/stickers/${dogs.id}`);
  expect(await shop()).not.toContain('Псы');
  await anna.post(`/api/stickers/store/${dogs.id}/add`, { price: 0 });
  expect((await anna.get<StickerPack[]>('/api/stickers')).map(({ id }) => id)).toContain(dogs.id);

  const { id: chat } = await anna.chatWith(ilya);
  // Just the first of the two stickers is sent, so one file stays in use after the deletion and
  // the other doesn't.
  await anna.post(`/api/chats/${chat}/messages`, { type: 'sticker', media: open.stickers[0] });
  await ilya.ask('DELETE', `/api/admin/stickers/${cats.id}`);
  await anna.hear('stickers_changed');
  // A sticker of a deleted pack that was sent in a chat still shows there.
  const there = () => Promise.all(open.stickers.map(async ({ url }) => (await fetch(service.url + url)).status));
  // The files aren't necessarily gone when the request is answered, so the check is repeated for
  // up to ten seconds. The sent png must still load, and the unused webp must be gone.
  await expect.poll(there, { timeout: 10_000 }).toEqual([200, 404]);
});
