/*
 * Checks that edits made from stale pages are merged instead of overwriting each other. Requests
 * carry the new value and, for most settings, a "seen" copy of what the page showed when it was
 * opened; the difference between the two is what the person meant to change. The tests play both
 * sides by sending the same old "seen" twice, then read the result back. They cover server
 * settings, the layout of channels, and one person's privacy exceptions and folders.
 */
import { expect, test } from 'vitest';
import type { RoleCatalogue } from '#common/records/roles';
import type { Automod, ServerChannel, ServerData, ServerPerms, ServerRules } from '#common/records/server';
import type { Chat, Me, Role } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('two who have the same page of a server open: neither undoes what the other has saved', async () => {
  const [owner, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await owner.post<Chat>('/api/chats', { type: 'group', title: 'Гавань', is_public: false });
  await owner.post(`/api/chats/${id}/server`, { enabled: true });
  // Path and body are compared along with the status, so that a failure shows which request was
  // refused.
  const send = async (method: 'POST' | 'PATCH', path: string, body: object) =>
    expect([path, body, (await owner.ask(method, path, body)).status]).toEqual([path, body, 200]);
  const server = `/api/servers/${id}`;

  // One administrator closes a channel while another lets somebody write there.
  const nothing = { everyone: { allow: [], deny: [] }, roles: {}, users: {} };
  // Both administrators opened the page before either saved, so both send this same state.
  const seen = { overwrites: nothing };
  const closed = { ...nothing, everyone: { allow: [], deny: ['view_channel'] } };
  const writes = { ...nothing, users: { [vera.me.id]: { allow: ['send_messages'], deny: [] } } };
  // The second request doesn't mention view_channel. Compared with "seen" it only adds an entry
  // for Vera, so the channel has to stay closed.
  await send('PATCH', `${server}/channels/0`, { overwrites: closed, seen });
  await send('PATCH', `${server}/channels/0`, { overwrites: writes, seen });
  const { channels } = await owner.get<ServerData>(server);
  expect(channels.find((channel) => channel.id === 0)?.overwrites).toEqual({ ...closed, users: writes.users });
  // Removing all exceptions is refused to somebody who hasn't seen that the channel was closed.
  const follow = (known: object) => owner.ask('PATCH', `${server}/channels/0`, { overwrites: null, seen: { overwrites: known } });
  // Null would also lift the deny on view_channel, which a page that knows only the empty state
  // never showed. Hence a conflict, not a silent opening.
  expect((await follow(nothing)).status).toBe(409);
  // If both change the same right, the last one wins.
  await send('PATCH', `${server}/channels/0`, { overwrites: { ...nothing, everyone: { allow: ['view_channel'], deny: [] } }, seen });
  // The right moves from deny to allow; it must not end up in both lists.
  expect((await owner.get<ServerData>(server)).channels[0].overwrites?.everyone).toEqual({ allow: ['view_channel'], deny: [] });

  // No "seen" here: a request names just the rights it changes, and send_messages keeps its 1.
  for (const perms of [{ send_links: 0 }, { add_reactions: 0 }]) await send('POST', `${server}/everyone`, { perms });
  expect((await owner.get<ServerPerms>(`${server}/perms`)).everyone).toMatchObject({ send_links: 0, add_reactions: 0, send_messages: 1 });

  // Both pages started from an empty list, so each request counts as adding one word. The second,
  // 'гад', joins 'тьфу' instead of replacing it.
  for (const words of ['тьфу', 'гад']) await send('POST', `${server}/automod`, { words, seen: { words: '' } });
  await send('POST', `${server}/automod`, { enabled: 1, seen: { enabled: 0 } });
  expect(await owner.get<Automod>(`${server}/automod`)).toMatchObject({ words: ['тьфу', 'гад'], enabled: 1 });

  // Each request leaves out the other's field, and a field that is left out must not be cleared.
  for (const part of [{ text: 'Не мусорить' }, { welcome: 'Привет' }]) await send('POST', `${server}/rules`, part);
  expect(await owner.get<ServerRules>(`${server}/rules`)).toMatchObject({ text: 'Не мусорить', welcome: 'Привет' });

  const roles = `/api/chats/${id}/roles`;
  const role = await owner.post<Role>(roles, { name: 'Вахта', color: '#ff8a1f', perms: { speak: 1 } });
  // Rights are merged one by one: speak comes from the creation, video from the second change, and
  // the new name leaves the colour alone.
  for (const part of [{ name: 'Мостик' }, { perms: { video: 1 } }]) await send('PATCH', `${roles}/${role.id}`, part);
  const [changed] = (await owner.get<RoleCatalogue>(roles)).roles;
  expect(changed).toMatchObject({ name: 'Мостик', color: '#ff8a1f', perms: { speak: 1, video: 1 } });

  await owner.post(`/api/chats/${id}/members`, { user_ids: [boris.me.id] });
  // The others who manage the server are told of a change, and can load it again.
  await owner.listen();
  // The channel has to be listening before this change, or the frame would be missed. It carries
  // just the chat's id, so a page must fetch the settings anew.
  await send('POST', `${server}/automod`, { caps: 1, seen: { caps: 0 } });
  expect(await owner.hear('server:kept')).toEqual({ chat_id: id });
  const admin = `/api/chats/${id}/admins/${boris.me.id}`;
  await send('POST', admin, { admin: true, rights: { pin_messages: 1 }, title: 'Боцман' });
  // Neither the title nor pin_messages is repeated here, and both must survive.
  await send('POST', admin, { admin: true, rights: { change_info: 1 } });
  // Takes the members either as a bare array or wrapped in an object.
  const { members } = await owner
    .get<{ members: object[] }>(`/api/chats/${id}/members`)
    .then((all) => (Array.isArray(all) ? { members: all } : all));
  expect(members).toContainEqual(
    expect.objectContaining({
      id: boris.me.id,
      admin_title: 'Боцман',
      rights: expect.objectContaining({ pin_messages: 1, change_info: 1 }),
    }),
  );
});

test('two who order the channels of a server: what one has closed doesn’t open with the other’s stale page', async () => {
  const [owner, member] = [await newcomer(), await newcomer()];
  const { chat } = await owner.post<{ chat: Chat }>('/api/servers', { title: 'Гавань', template: 'empty', is_public: false });
  const server = `/api/servers/${chat.id}`;
  await owner.post(`/api/chats/${chat.id}/members`, { user_ids: [member.me.id] });
  // Saves a layout and returns the server as it is afterwards, so that the result can be checked
  // directly.
  const save = (body: object) => owner.post<ServerData>(`${server}/layout`, body);
  await save({ categories: ['А', 'Б'] });
  const make = async (title: string) => (await owner.post<ServerChannel>(`${server}/channels`, { title, category: 'А' })).id;
  const [plan, talk] = [await make('план'), await make('разговоры')];
  const { categories, channels } = await owner.get<ServerData>(server);
  // What the second page remembers: categories А and Б, with both new channels in А.
  const seen = { categories, channels: channels.map(({ id, category }) => ({ id, category })) };

  // One renames a category, adds a hidden one, and moves a channel there.
  await save({ categories: ['А', 'В'], seen });
  await save({ categories: ['А', 'Тайна', 'В'], seen: { ...seen, categories: ['А', 'В'] } });
  const overwrites = { everyone: { allow: [], deny: ['view_channel'] }, roles: {}, users: {} };
  await owner.post(`${server}/categories/overwrites`, { category: 'Тайна', overwrites });
  // The channel becomes hidden by moving into Тайна, whose exceptions deny view_channel to
  // everyone.
  await owner.ask('PATCH', `${server}/channels/${plan}`, { category: 'Тайна' });

  // The other, with the old page, adds a category and swaps two channels.
  await save({ categories: [...categories, 'Новая'], seen });
  // The swap as the old page sends it: talk at position 1, plan at 2, both still in А, because
  // that page doesn't know of the move.
  const turned = [talk, plan].map((id, at) => ({ id, category: 'А', position: at + 1 }));
  // For plan, А equals the category in "seen", so it is no change and must not pull the channel
  // out of Тайна. Just the new order counts.
  const now = await save({ categories, channels: turned, seen });
  // Б was renamed to В, and the old page still lists Б. As Б is in its "seen" too, it isn't taken
  // for a new category; Новая is the one addition.
  expect(now.categories).toEqual(['А', 'Тайна', 'В', 'Новая']);
  expect(now.channels.filter(({ id }) => id === plan || id === talk).map(({ id, category }) => [id, category])).toEqual([
    [talk, 'А'],
    [plan, 'Тайна'],
  ]);
  // The point of the test: a plain member still doesn't get the hidden channel.
  expect((await member.get<ServerData>(server)).channels.map(({ id }) => id)).not.toContain(plan);
  // Now "seen" holds the current four categories, so leaving them out really means removing them.
  expect((await save({ categories: ['Б'], seen: { ...seen, categories: now.categories } })).categories).toEqual(['Б']);
});

test('two devices of one person: exceptions and folders of both stay', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const none = { allow: [], deny: [] };
  // Both devices claim to have seen empty lists, so whatever they send counts as added.
  const except = (lists: object) => anna.ask<Me>('PATCH', '/api/me', { privacy: { exc: { calls: { ...lists, seen: none } } } });
  await except({ allow: [], deny: [boris.me.id] });
  // The second request has an empty deny list, yet Boris stays denied, since that device never saw
  // him there and so didn't remove him.
  expect((await except({ allow: [vera.me.id], deny: [] })).body.privacy?.exc?.calls).toEqual({ allow: [vera.me.id], deny: [boris.me.id] });

  const work = { id: 'w', name: 'Работа', emoji: '💼', chats: [1], types: [] };
  await anna.ask('PUT', '/api/me/folders', { folders: [work] });
  const seen = { folders: [work] };
  // The first device adds chat 2 to the folder.
  await anna.ask('PUT', '/api/me/folders', { folders: [{ ...work, chats: [1, 2] }], seen });
  // Against the seen [1], this device removes chat 1, adds 3 and renames the folder. Applied to
  // the stored [1, 2], that gives [2, 3].
  await anna.ask('PUT', '/api/me/folders', { folders: [{ ...work, name: 'Дела', chats: [3] }], seen });
  expect((await anna.get<Me>('/api/me')).folders).toEqual([{ ...work, name: 'Дела', chats: [2, 3] }]);
});
