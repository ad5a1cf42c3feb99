/*
 * Checks that shared media are sorted into their lists, newest first, and can be paged. Anna sends
 * one message of each sort to Boris, then asks for the lists; a stranger asks for the same chat.
 */
import { expect, test } from 'vitest';
import type { Message, UploadResult } from '#common/types';
import { newcomer, sampleOf, service, useService } from '../testing';

useService();

test('what was shared in a chat, by kind, but for what may be seen only once', async () => {
  const [anna, boris, stranger] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': 'image/png' };
  // One uploaded picture serves for every message, since the list depends on the message's type
  // and not on the file.
  const upload = await fetch(`${service.url}/api/upload?name=a.png`, { method: 'PUT', headers, body: sampleOf('image/png') });
  const { url } = (await upload.json()) as UploadResult;
  const send = (type: string, more: object = {}) => anna.post<Message>(`/api/chats/${id}/messages`, { type, media: { url, ...more } });
  const picture = await send('image');
  const file = await send('file');
  const voice = await send('voice');
  const album = await anna.post<Message>(`/api/chats/${id}/messages`, { type: 'album', media: { items: [{ url }, { url }] } });
  // Sent last, so it would head the media list if it weren't left out.
  await send('image', { once: true });
  const found = async (kind: string) => (await anna.get<Message[]>(`/api/chats/${id}/media?kind=${kind}`)).map((one) => one.id);
  expect([await found('media'), await found('files'), await found('voice')]).toEqual([[album.id, picture.id], [file.id], [voice.id]]);
  // The argument also carries a second query parameter. "before" is exclusive: the album itself
  // isn't returned.
  expect(await found(`media&before=${album.id}`)).toEqual([picture.id]);
  // An outsider gets the answer for a chat that doesn't exist, not a refusal of rights.
  expect((await stranger.ask('GET', `/api/chats/${id}/media?kind=media`)).status).toBe(404);
});
