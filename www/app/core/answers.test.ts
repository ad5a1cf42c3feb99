/*
 * Feeds damaged answers to the checks of both answer modules. The table sends lists through
 * `api.get`, as screens do, and expects one sound record to survive among broken ones. The last
 * test calls checks directly, to see which fallbacks and mended values come out.
 */
import { expect, test } from 'vitest';
import * as answers from './answers';
import * as more from './answers-more';
import { api } from './api';
import type { Check } from './records';
import { service } from './standin';

const user = { id: 7, name: 'Марина' };
const odd = [null, 5, 'нет', {}, [], { id: {} }];

// The casts let checks of different record types share one table.
test.each<[string, Check<object[]>, object]>([
  ['people', answers.people as unknown as Check<object[]>, user],
  ['contacts', more.contacts as unknown as Check<object[]>, { user, name: 'Мама' }],
  ['tracks', more.tracks as unknown as Check<object[]>, { id: 1, url: '/a.mp3', title: 'Дождь' }],
  ['playlists', more.playlists as unknown as Check<object[]>, { id: 1, title: 'В дорогу' }],
  ['giftCatalog', more.giftCatalog as unknown as Check<object[]>, { key: 'rose', price: 10 }],
  ['posts', answers.posts as unknown as Check<object[]>, { id: 1, author: user, text: 'Утро' }],
  ['foundMessages', more.foundMessages as unknown as Check<object[]>, { id: 1, chat_id: 2, chat: { id: 2, type: 'group' } }],
  ['stickerPacks', more.stickerPacks as unknown as Check<object[]>, { id: 1, stickers: [{ url: '/a.webp' }, null] }],
  ['emojiPacks', more.emojiPacks as unknown as Check<object[]>, { items: [{ id: 1, url: '/a.webp' }] }],
])('of the answer "%s" an odd record leaves only itself out', async (name, as, sound) => {
  const asked = api.get('/api/some', { as });
  // Six odd values, the sound record and a copy of it with broken fields go out. The copy fails by
  // whichever field its check requires: `user` for contacts, `key` for gifts, `items` for emoji
  // packs.
  (await service.next('GET /api/some')).answer([
    ...odd,
    sound,
    { ...sound, user: 1, author: null, chat: 'x', url: null, id: null, key: null, items: 0 },
  ]);
  const list = await asked;
  expect(list.length).toBe(1);
  // The sound sticker pack holds a null sticker, which the check removes, so it can't be compared
  // with what was sent.
  expect(list[0]).toMatchObject(name === 'stickerPacks' ? { id: 1, stickers: [{ url: '/a.webp' }] } : sound);
});

test('what a screen reads before its rows is there, whatever the service left out', () => {
  expect(answers.friendLists({ friends: [user, null], incoming: 'нет' })).toEqual({ friends: [user], incoming: [], outgoing: [] });
  // A number is turned into text, 5 into '5', but an object isn't: `artist` falls back to ''.
  expect(more.tracks([{ id: 1, url: '/a.mp3', title: 5, artist: {} }])).toEqual([
    { id: 1, url: '/a.mp3', title: '5', artist: '', duration: 0 },
  ]);
  // The first post has no chat and is dropped along with the null; the second keeps its place with
  // empty `text` and `title` filled in.
  expect(
    answers.feedPage({
      items: [
        { kind: 'channel', id: 1 },
        { kind: 'channel', id: 2, chat: { id: 3, member: true }, media: [null, {}], reactions: [null] },
        null,
      ],
      cursor: 9,
    }),
  ).toMatchObject({
    items: [{ id: 2, text: '', chat: { id: 3, title: '', member: true }, media: [], reactions: [] }],
    cursor: 9,
  });
  // Rows that aren't lists disappear, and so do buttons without a text.
  const [message] = answers.messages([{ id: 1, chat_id: 2, reply_markup: { inline_keyboard: [null, 'a', [{ text: 'Да' }, null, {}]] } }])!;
  expect(message.reply_markup).toEqual({ inline_keyboard: [[{ text: 'Да' }]] });
});
