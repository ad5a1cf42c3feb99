import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Chat, Post, UploadResult } from '../../www/app/core/types';
import { newcomer, type Person, service, useService } from '../testing';
import { clearLeftovers } from './leftovers';

useService();

const DAY = 86_400_000;

async function upload({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/png' };
  const answer = await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: 'a' });
  return ((await answer.json()) as UploadResult).url;
}

test('a file goes a month after the last thing that named it, and no other ever does', async () => {
  const anna = await newcomer();
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Мы', is_public: false });
  const other = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Вы', is_public: false });
  const send = async (url: string) => anna.post<{ id: number }>(`/api/chats/${id}/messages`, { type: 'image', media: { url } });

  const names = ['fresh', 'deleted', 'forwarded', 'face', 'newFace', 'post', 'gif', 'again'];
  const files = await Promise.all(names.map(() => upload(anna)));
  const [, deleted, forwarded, face, newFace, post, gif, again] = files;
  const there = () => names.filter((_, at) => existsSync(join(service.folder, files[at])));
  const seeded = service.db.values<string>`SELECT id FROM uploads WHERE user_id = 0`;
  const sent = [await send(deleted), await send(forwarded), await send(gif), await send(again)];
  await anna.post(`/api/messages/${sent[1].id}/forward`, { chat_ids: [other.id] });
  await anna.post('/api/gifs/save', { url: gif });
  for (const avatar of [face, newFace]) expect((await anna.ask('PATCH', '/api/me', { avatar })).status).toBe(200);
  const written = await anna.post<Post>('/api/posts', { text: '', media: [{ type: 'image', url: post, w: 1, h: 1 }] });
  const now = Date.now();
  // Before anything has gone.
  await clearLeftovers(service, now);
  await anna.post('/api/messages/delete', { ids: sent.map((message) => message.id), for_all: true });
  await anna.ask('DELETE', `/api/posts/${written.id}`);
  service.db.run`DELETE FROM gifs WHERE user_id = ${anna.me.id}`;

  await clearLeftovers(service, now);
  await clearLeftovers(service, now + 29 * DAY);
  expect(there()).toEqual(names);
  await send(again);
  await clearLeftovers(service, now + 31 * DAY);
  expect(there()).toEqual(['fresh', 'forwarded', 'newFace', 'gif', 'again']);
  expect(service.db.values<string>`SELECT id FROM uploads WHERE user_id = 0`).toEqual(seeded);
  expect((await anna.ask('POST', `/api/chats/${id}/messages`, { type: 'image', media: { url: deleted } })).status).toBe(400);
});
