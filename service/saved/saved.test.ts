/*
 * Checks folders and tags of saved messages through the API, as two users. Anna fills a folder in
 * both possible ways, by sending straight into it and by moving a note there, then reads it back
 * by folder, by tag and in the counts. Boris tries to reach the same folder, and at the end the
 * folder is deleted.
 */
import { expect, test } from 'vitest';
import type { Message, SavedMeta } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('notes lie in folders and under tags that belong to their owner alone; without its folder a note stays', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const { id } = await anna.chatWith(anna);
  const [folder] = (await anna.post<SavedMeta>('/api/saved/folders', { name: 'Рецепты', emoji: '🍳' })).folders;
  const notes = async (query: string) => (await anna.get<Message[]>(`/api/saved/messages?${query}`)).map(({ text }) => text);

  await anna.say(id, 'Борщ', { saved_folder: folder.id });
  const loose = await anna.say(id, 'Щи #Суп');
  await anna.post(`/api/messages/${loose.id}/saved-folder`, { folder_id: folder.id });
  expect(await anna.hear('message_edit')).toMatchObject({ id: loose.id, saved_folder: folder.id });
  expect(await notes(`folder=${folder.id}`)).toEqual(['Щи #Суп', 'Борщ']);
  // The note says '#Суп', but tags are kept and asked for in lower case.
  expect(await notes(`tag=${encodeURIComponent('суп')}`)).toEqual(['Щи #Суп']);
  expect(await anna.get('/api/saved/meta')).toEqual({ folders: [{ ...folder, count: 2 }], tags: [{ tag: 'суп', count: 1 }] });

  expect((await boris.ask('GET', `/api/saved/messages?folder=${folder.id}`)).status).toBe(404);
  expect((await boris.ask('PATCH', `/api/saved/folders/${folder.id}`, { name: 'Моё' })).status).toBe(404);
  // Sending with another user's folder isn't refused: the 'sending' event drops the folder and the
  // message arrives without it.
  const his = await boris.say((await boris.chatWith(boris)).id, 'Чужое', { saved_folder: folder.id });
  expect(his.saved_folder).toBeUndefined();

  await anna.ask('DELETE', `/api/saved/folders/${folder.id}`);
  expect((await anna.get<Message[]>(`/api/chats/${id}/messages`)).map((note) => [note.text, note.saved_folder])).toEqual([
    ['Борщ', undefined],
    ['Щи #Суп', undefined],
  ]);
});
