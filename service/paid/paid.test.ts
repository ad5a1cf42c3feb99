import { expect, test } from 'vitest';
import type { Chat, Message, UploadResult, WalletInfo } from '../../www/app/core/types';
import { expectSoundBooks, newcomer, PASSWORD, type Person, service, useService } from '../testing';

useService();

async function pictureOf({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/png' };
  const file = await fetch(`${service.url}/api/upload?name=roof.png`, { method: 'PUT', body: `roof ${Math.random()}`, headers });
  return ((await file.json()) as UploadResult).url;
}

test('a bought post stays with its buyer when it is deleted, its author leaves or its channel goes', async () => {
  const [anna, gleb, boris, vera] = [await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  let names = 0;
  const sold = async (author: Person): Promise<{ chat: number; id: number; url: string }> => {
    const chat = await author.post<Chat>('/api/chats', { type: 'channel', title: 'Крыши', is_public: true, username: `roofs_${++names}` });
    for (const reader of [boris, vera]) await reader.post(`/api/chats/${chat.id}/join`);
    const url = await pictureOf(author);
    const { id } = await author.post<Message>(`/api/chats/${chat.id}/messages`, { type: 'image', media: { url }, price: 10 });
    await boris.post(`/api/messages/${id}/unlock`);
    return { chat: chat.id, id: id as number, url };
  };
  const posts = [await sold(anna), await sold(anna), await sold(gleb)];
  await anna.post('/api/messages/delete', { ids: [posts[0].id], for_all: true });
  await anna.ask('DELETE', `/api/chats/${posts[1].chat}`);
  expect((await gleb.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);

  const savedOf = async (who: Person) => who.get<Message<'image'>[]>(`/api/chats/${(await who.chatWith(who)).id}/messages`);
  expect((await savedOf(boris)).map(({ media }) => media?.url)).toEqual(posts.map(({ url }) => url));
  for (const { url } of posts) expect((await fetch(service.url + url)).status).toBe(200);
  expect(await savedOf(vera), 'nobody else gets anything').toEqual([]);
  const [copy] = await savedOf(boris);
  expect((await boris.ask('POST', `/api/messages/${copy.id}/forward`, { chat_ids: [copy.chat_id] })).status, 'nor passes it on').toBe(400);
});

test('the fee that an author was told holds when it rises', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, {
    type: 'image',
    media: { url: await pictureOf(anna) },
    price: 100,
  });
  service.db.put('settings', { name: 'content_fee', value: '50' });
  await boris.post(`/api/messages/${id}/unlock`);
  expect((await anna.get<WalletInfo>('/api/wallet')).balance).toBe(1090);
  expectSoundBooks(service.db);
});
