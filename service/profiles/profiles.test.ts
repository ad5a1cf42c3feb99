/*
 * Runs profile reading and editing over the real routes with freshly made people. The first test
 * keeps one profile and changes its owner's privacy step by step, so its later expectations rest
 * on the earlier settings. The other two cover the rules for one's own fields and for the owner of
 * a bot.
 */
import { expect, test } from 'vitest';
import type { Me, User, UserProfile } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

const upload = async (who: Person, mime: string): Promise<string> => {
  const headers = { Authorization: `Bearer ${who.token}`, 'Content-Type': mime };
  const answer = await fetch(`${service.url}/api/upload?name=a`, { method: 'PUT', headers, body: sampleOf(mime, 'a') });
  return ((await answer.json()) as { url: string }).url;
};
/**
 * Writes an accepted friendship straight into the table, without a request and an answer to it.
 */
const befriend = (one: Person, other: Person) => service.db.add('friends', { asked_by: one.me.id, user_id: other.me.id, accepted: true });

test('a profile shows each reader what its owner lets them see', async () => {
  const [anna, boris, stranger] = [await newcomer(), await newcomer(), await newcomer()];
  const seen = (reader: Person) => reader.get<UserProfile>(`/api/users/${anna.me.id}`);
  // Boris becomes a friend of both, while Anna and the stranger stay unconnected. This makes him
  // their one common friend.
  for (const other of [anna, stranger]) befriend(boris, other);
  await anna.ask('PATCH', '/api/me', { bio: 'Рисую', city: 'Псков', cover: await upload(anna, 'image/png') });

  expect(await seen(stranger)).toMatchObject({
    bio: 'Рисую',
    city: 'Псков',
    friend: null,
    cover: expect.any(String),
    stats: { friends: 1, music: 0, gifts: 0 },
    hidden: { posts: false, music: false, gifts: false },
    mutual: [{ id: boris.me.id }],
  });
  // Hiding the friend list must also empty the common friends, which would otherwise reveal a part
  // of it.
  await anna.ask('PATCH', '/api/me', { privacy: { music: 'friends', friends: 'nobody' } });
  expect(await seen(stranger)).toMatchObject({ hidden: { music: true, gifts: false }, stats: { friends: null, music: null }, mutual: [] });
  expect(await seen(boris)).toMatchObject({ hidden: { music: false }, friend: 'friends' });

  await anna.ask('PATCH', '/api/me', { privacy: { closed: true } });
  const closed = await seen(stranger);
  expect(closed).toMatchObject({ closed: true, cover: null, name: anna.me.name });
  // The fields must be missing altogether; a null would fail here too.
  for (const field of ['stats', 'city', 'bio', 'birthday']) expect(closed).not.toHaveProperty(field);
  expect(await seen(boris)).toMatchObject({ city: 'Псков', stats: { music: 0 } });

  // Boris is still a friend in the table, so this shows that a block outweighs friendship.
  await anna.post(`/api/blocks/${boris.me.id}`);
  const refused = await seen(boris);
  expect(refused).toMatchObject({ blocked_me: true, name: anna.me.name });
  for (const field of ['bio', 'stats', 'online', 'cover']) expect(refused).not.toHaveProperty(field);
  // The mark belongs to the pair of Anna and Boris and must not appear on other profiles that he
  // opens.
  expect(await boris.get<UserProfile>(`/api/users/${stranger.me.id}`)).not.toHaveProperty('blocked_me');
});

test('people change their name, login and picture; a verified one gives up the mark with the name', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const change = (body: object) => anna.ask<Me>('PATCH', '/api/me', body);
  service.db.run`UPDATE users SET verified = TRUE WHERE id = ${anna.me.id}`;

  const avatar = await upload(anna, 'image/gif');
  // Sends the present name again along with the login in capitals. Neither counts as a new name,
  // so the mark stays.
  expect((await change({ avatar, username: anna.me.username?.toUpperCase(), name: anna.me.name })).body).toMatchObject({
    avatar,
    username: anna.me.username?.toUpperCase(),
    verified: true,
  });
  expect((await change({ username: boris.me.username })).status).toBe(409);
  expect((await change({ username: 'имя' })).status).toBe(400);
  // These characters are all invisible, so the name would look empty although its length isn't
  // zero.
  expect((await change({ name: '\u200B \u200D\u2800' })).status).toBe(400);
  expect((await change({ avatar: await upload(anna, 'text/html') })).status).toBe(400);
  // This emoji holds the same zero-width joiner as the refused name, but here it joins visible
  // signs.
  expect((await change({ name: '👩‍🚀' })).status).toBe(200);
  expect((await change({ name: 'Другая', avatar: null })).body).toMatchObject({ name: 'Другая', avatar: null, verified: false });
});

test('only its owner changes a bot', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = service.db.one<User>`SELECT id FROM users WHERE username = 'kruzhka_bot'` as User;
  const path = `/api/bots/${id}`;
  service.db.run`UPDATE users SET owner_id = ${anna.me.id} WHERE id = ${id}`;
  // A stranger gets 404, as if there were no such bot to edit.
  expect((await boris.ask('PATCH', path, { name: 'Мой' })).status).toBe(404);
  await anna.ask('PATCH', path, { name: 'Кружка', description: 'Найдётся', avatar: null });
  expect(await anna.get<UserProfile>(`/api/users/${id}`)).toMatchObject({ name: 'Кружка', bot_description: 'Найдётся', my_bot: true });
  expect(await boris.get<UserProfile>(`/api/users/${id}`)).toMatchObject({ my_bot: false });
});
