/*
 * Plays view-once pictures through over HTTP: sending, opening, fetching and deleting. Whether a
 * picture is really gone is judged by the number of files in the uploads folder, taken before an
 * upload and polled until it comes back, because deletion goes on after the answer.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Message, PictureMedia, UploadResult } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * The name stays secret.png whatever the type, so a test can send another kind of file under a
 * picture's name.
 */
const upload = async (who: Person, type = 'image/png'): Promise<UploadResult> => {
  const headers = { Authorization: `Bearer ${who.token}`, 'Content-Type': type };
  return (await fetch(`${service.url}/api/upload?name=secret.png`, { method: 'PUT', body: sampleOf(type, 'picture'), headers })).json();
};
/** A file is only deleted after a search for its name in all tables. */
const SOON = { timeout: 10_000 };
const onDisk = (): number => readdirSync(join(service.folder, 'uploads')).length;

test('a picture for one view opens once, for the other person, and leaves nothing on the disk', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  const before = onDisk();
  const { url } = await upload(anna);
  const send = (who: Person, media: object) => who.ask<Message>('POST', `/api/chats/${chat}/messages`, { type: 'image', media });
  // Boris has to try before Anna sends, since her message takes the file out of the uploads.
  expect((await send(boris, { url, once: true })).status, 'nobody gives away what belongs to others').toBe(403);
  const { body: sent } = await send(anna, { url, once: true });
  expect((sent.media as PictureMedia).url).toBeUndefined();
  expect((await boris.hear<Message<'image'>>('message')).media).toEqual({ ...sent.media, url: undefined });
  // The sender knows the file's address, which stops working.
  await expect.poll(async () => (await fetch(service.url + url)).status, SOON).toBe(404);

  // Without a key each request counts as a new opening. Repeated with the same key, it gets its
  // answer from the stored row again.
  const open = (who: Person, key?: string) => who.ask<{ url: string; ttl: number }>('POST', `/api/messages/${sent.id}/open-once`, { key });
  expect((await open(anna)).status).toBe(403);
  const { body: window } = await open(boris, 'first');
  expect(await anna.hear<Message>('message_edit')).toMatchObject({ media: { viewed: true, viewed_by: [boris.me.id] } });
  expect((await open(boris)).status).toBe(410);
  expect((await open(boris, 'first')).body, 'whoever missed the answer has seen nothing yet').toEqual(window);

  const look = () => fetch(service.url + window.url);
  const first = await look();
  expect([first.headers.get('Cache-Control'), (await first.text()).slice(-7)]).toEqual(['no-store', 'picture']);
  await expect.poll(onDisk, SOON).toBe(before);
  // Once the picture has been sent, its row is gone, so even the key that worked before gets 410.
  expect([(await look()).status, (await open(boris, 'first')).status]).toEqual([404, 410]);
});

test('a deleted message takes its unseen picture along', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const before = onDisk();
  // Anna deletes for both, Boris only for himself. The second is enough, as he is the one person
  // who could open the picture.
  for (const who of [anna, boris]) {
    const { url } = await upload(anna);
    const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'image', media: { url, once: true } });
    await who.post('/api/messages/delete', { ids: [id], for_all: who === anna });
    await expect.poll(onDisk, SOON).toBe(before);
  }
  // The file name and the message both claim a picture. Only the type given with the upload says
  // otherwise, and that has to be enough for a refusal.
  const { url } = await upload(anna, 'text/html');
  const page = await anna.ask('POST', `/api/chats/${chat}/messages`, { type: 'image', media: { url, once: true } });
  expect(page.status, 'a page would run on the address of the service').toBe(400);
});
