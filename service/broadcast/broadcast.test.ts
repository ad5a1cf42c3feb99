/*
 * Follows a broadcast from sending through editing to deletion, as an administrator, a connected
 * reader and somebody who leaves see it. The steps build on each other: the repeated key, the
 * order of the list and the number of recipients depend on what was sent before.
 */
import { expect, test } from 'vitest';
import type { Broadcast } from '#common/records/admin';
import type { Chat, Message } from '#common/types';
import { roleFields } from '../duty/roles';
import { newcomer, service, useService } from '../testing';

useService();

test('what goes to everybody goes once, also to who comes later, and not to who has left', async () => {
  const [ilya, anna, boris] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const send = (text: string, key: string) =>
    ilya.post<{ recipients: number }>('/api/admin/broadcast', { text, image: null, community: true, key });
  expect((await ilya.ask('POST', '/api/admin/broadcast', { text: ' ', image: null, community: false })).status).toBe(400);

  // Nobody else can take these usernames: whoever had them would reach everybody.
  for (const username of ['Vantiro', 'vantiro_chat'])
    expect((await boris.ask('POST', '/api/chats', { type: 'channel', title: 'Мой', is_public: true, username })).status).toBe(409);

  const { recipients } = await send('Новая версия', 'a');
  // The same key again must give the same answer without a second post. The messages counted below
  // prove it.
  expect(await send('Новая версия', 'a')).toEqual({ recipients });
  await anna.hear('notify', ({ kind }: { kind: string }) => kind === 'broadcast');
  // Gives undefined for somebody who isn't in the channel, which is how the end of the test tells
  // who has left.
  const channelOf = async (who: typeof anna) => (await who.get<Chat[]>('/api/chats')).find(({ username }) => username === 'vantiro');
  const channel = (await channelOf(anna))!;
  const messages = await anna.get<Message[]>(`/api/chats/${channel.id}/messages`);
  expect(messages.filter(({ text }) => text === 'Новая версия')).toHaveLength(1);

  const headers = { Authorization: `Bearer ${ilya.token}`, 'Content-Type': 'image/png' };
  // The beginning of a PNG, 40 × 30 pixels.
  const picture = Buffer.from('89504e470d0a1a0a0000000d49484452000000280000001e', 'hex');
  const { url } = await (await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: picture })).json();
  await ilya.post('/api/admin/broadcast', { text: '', image: url, community: false });
  // The request named just the address of the picture, so the service has measured it itself.
  expect((await anna.get<Message[]>(`/api/chats/${channel.id}/messages`)).at(-1)).toMatchObject({
    type: 'image',
    media: { url, w: 40, h: 30 },
  });

  // Editing and deleting a broadcast also changes its copy in the common chat.
  const [, first] = await ilya.get<Broadcast[]>('/api/admin/broadcasts');
  expect(first).toMatchObject({ text: 'Новая версия' });
  const path = `/api/admin/broadcasts/${first.id}`;
  expect((await ilya.ask('PATCH', path, { text: ' ' })).status).toBe(400);
  await ilya.ask('PATCH', path, { text: 'Новая версия 4' });
  expect(await anna.hear('message_edit')).toMatchObject({ text: 'Новая версия 4', sender: { name: 'Vantiro · Поддержка' } });
  await ilya.ask('DELETE', path);
  expect(await anna.hear('message_delete')).toMatchObject({ chat_id: channel.id });
  // Counts over all chats, so 0 means that the copy is gone as well. The pattern also fits the
  // edited text.
  expect(service.db.number`SELECT count(*) FROM messages WHERE text LIKE 'Новая версия%'`).toBe(0);

  await boris.ask('DELETE', `/api/chats/${channel.id}`);
  const later = await newcomer();
  // Boris has left and a newcomer has been added on signing up, so the number is the same as at
  // first. A new broadcast doesn't bring Boris back.
  expect((await send('И ещё одна', 'b')).recipients).toBe(recipients);
  expect(await channelOf(boris)).toBeUndefined();
  expect(await channelOf(later)).toMatchObject({ id: channel.id });
});
