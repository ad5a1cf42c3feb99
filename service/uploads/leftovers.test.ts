/*
 * Tests when uploaded files disappear, with real requests to a running service. The first test
 * waits for the background watch, which soon deletes files whose rows were deleted. The other two
 * call `clearLeftovers` themselves with a chosen time, so that a day passes at once. Each test
 * gives its files names by their role and compares the names of those still there, so a failure
 * shows which file went or stayed wrongly.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { Chat, Message, Post, UploadResult } from '#common/types';
import { newcomer, PASSWORD, type Person, sampleOf, service, useService } from '../testing';
import { clearLeftovers } from './leftovers';

useService();

const DAY = 86_400_000;

async function upload({ token }: Person): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'image/png' };
  const answer = await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: sampleOf('image/png') });
  return ((await answer.json()) as UploadResult).url;
}

const picture = (url: string) => ({ type: 'image', media: { url } });
/**
 * Asks for the address and looks on the disk, as either could be gone without the other. The
 * address is also the path below the service's folder.
 */
const isThere = async (url: string) => (await fetch(service.url + url)).ok && existsSync(join(service.folder, url));

test('what somebody deletes on purpose is gone with its address, and what others have of it stays', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  // A second chat, where a forwarded copy outlives the original message.
  const other = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Мы', is_public: false, members: [boris.me.id] });
  const secret = await anna.post<Chat>('/api/secret', { user_id: boris.me.id });
  const names = ['deleted', 'album', 'vanished', 'secret', 'forwarded', 'gif', 'face', 'unsent', 'formerFace'] as const;
  const urls = await Promise.all(names.map(() => upload(anna)));
  // Browsers must ask again before they show a cached file.
  expect((await fetch(service.url + urls[0])).headers.get('cache-control')).toBe('private, no-cache');
  // The gap skips `unsent`, which no request below names.
  const [deleted, album, vanished, sealed, forwarded, gif, face, , formerFace] = urls;
  const there = async () => {
    const all = await Promise.all(urls.map(isThere));
    return names.filter((_, at) => all[at]);
  };

  const send = (chat: number, body: object) => anna.post<Message>(`/api/chats/${chat}/messages`, body);
  const envelope = JSON.stringify({ v: 1, s: {}, r: {}, iv: 'aXY=', ct: 'eA==' });
  // `deleted` stands in two messages, a picture and an album, and can go only when neither is
  // left. The order matters, since `sent[3]` is forwarded below.
  const sent = [
    await send(id, picture(deleted)),
    await send(id, { type: 'album', media: { items: [deleted, album].map((url) => ({ type: 'image', url })) } }),
    await send(secret.id, { type: 'enc', text: envelope, media: { url: sealed } }),
    await send(id, picture(forwarded)),
    await send(id, picture(gif)),
  ];
  await boris.post(`/api/messages/${sent[3].id}/forward`, { chat_ids: [other.id] });
  await boris.post('/api/gifs/save', { url: gif });
  // The second avatar replaces the first, and this change of the row alone is what gives
  // `formerFace` up.
  for (const avatar of [formerFace, face]) await anna.ask('PATCH', '/api/me', { avatar });
  await anna.post('/api/messages/delete', { ids: sent.map((message) => message.id), for_all: true });
  // The watch pauses for at least half a second between its rounds, so the result has to be waited
  // for. `vanished` and `unsent` stay because no deleted row has named them yet.
  await vi.waitFor(async () => expect(await there()).toEqual(['vanished', 'forwarded', 'gif', 'face', 'unsent']), 10_000);

  await anna.post(`/api/chats/${id}/ttl`, { ttl: 5 });
  await send(id, picture(vanished));
  // Nobody deletes this message: it goes by the time limit of the chat, and its file follows.
  await vi.waitFor(async () => expect(await there()).toEqual(['forwarded', 'gif', 'face', 'unsent']), 15_000);

  expect((await anna.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);
  // Leaving gives up all of Anna's uploads, even `unsent`, which was in no row. The two that stay
  // are named by Boris's forwarded message and his saved GIF.
  await vi.waitFor(async () => expect(await there()).toEqual(['forwarded', 'gif']), 10_000);
});

test('what nothing names any more, or never has, goes within two days', async () => {
  const anna = await newcomer();
  const names = ['fresh', 'face', 'post', 'again'];
  const files = await Promise.all(names.map(() => upload(anna)));
  const [fresh, face, post, again] = files;
  const there = () => names.filter((_, at) => existsSync(join(service.folder, files[at])));
  // Files of user 0 are never deleted by the search, even if nothing names them.
  const seeded = service.db.values<string>`SELECT id FROM uploads WHERE user_id = 0`;
  expect((await anna.ask('PATCH', '/api/me', { avatar: face })).status).toBe(200);
  await anna.post<Post>('/api/posts', { text: '', media: [{ type: 'image', url: post, w: 1, h: 1 }] });
  const now = Date.now();
  // This search only notes the time for `fresh` and `again`, which nothing names yet. Nothing may
  // be deleted on the first sight.
  await clearLeftovers(service, now);
  expect(there()).toEqual(names);
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Мы', is_public: false });
  await anna.post(`/api/chats/${id}/messages`, picture(again));
  // `fresh` has now been unnamed for a whole day, more than the 0.9 days allowed, and goes.
  // `again` was noted as well, but the message sent since then saves it.
  await clearLeftovers(service, now + DAY);
  expect(there()).toEqual(['face', 'post', 'again']);
  expect(service.db.values<string>`SELECT id FROM uploads WHERE user_id = 0`).toEqual(seeded);
  expect((await anna.ask('POST', `/api/chats/${id}/messages`, picture(fresh))).status).toBe(400);
});

test('what a secret message may name stays until there is none that might', async () => {
  // Clara has no part in the secret chat, so a file that only she had can't be in its messages.
  const [anna, boris, clara] = [await newcomer(), await newcomer(), await newcomer()];
  const secret = await anna.post<Chat>('/api/secret', { user_id: boris.me.id });
  const whisper = (media?: object) =>
    anna.post<Message>(`/api/chats/${secret.id}/messages`, { type: 'enc', text: '{"iv":"a","ct":"b"}', media });
  const names = ['hers', 'foreign', 'gif'];
  const files = [await upload(anna), await upload(clara), await upload(clara)];
  const there = () => names.filter((_, at) => existsSync(join(service.folder, files[at])));
  // As files were stored before secret messages named them.
  for (const url of files.slice(0, 2))
    service.db.change('uploads', service.db.get('uploads', url.slice(9))!, { kept: true, name: 'secret.bin' });
  const { id } = await anna.chatWith(clara);
  const loop = await clara.post<Message>(`/api/chats/${id}/messages`, picture(files[2]));
  await anna.post('/api/gifs/save', { url: files[2] });
  // Once this row and Clara's message are gone, no readable row names the GIF, though Anna had it
  // and may have sent it secretly.
  service.db.run`DELETE FROM gifs WHERE user_id = ${anna.me.id}`;
  await clara.post('/api/messages/delete', { ids: [loop.id], for_all: true });
  // The first message names no file, so it might hold any that Anna could send. The second names
  // its own and keeps no others.
  const [plain] = [await whisper(), await whisper({ url: await upload(anna) })];
  const search = async () => {
    // The first round notes unnamed files, and the second, a day later, deletes them.
    for (const days of [0, 1]) await clearLeftovers(service, Date.now() + days * DAY);
    return there();
  };
  expect(await search()).toEqual(['hers', 'gif']);
  await anna.post('/api/messages/delete', { ids: [plain.id], for_all: true });
  // The message that names its file is still there, which shows that only `plain` held the other
  // two.
  expect(await search()).toEqual([]);
});
