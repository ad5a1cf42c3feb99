/*
 * Follows comments under a channel post with its owner and two readers: subscribing, writing,
 * sending again, deleting and counting. At the end it checks that a message in a group has no
 * comments to ask for. Only anna listens, since the events under test go to the owner.
 */
import { expect, test } from 'vitest';
import type { Comment } from '#common/records/comments';
import type { Chat, Message } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('readers comment on posts; authors of comments and administrators delete them', async () => {
  const [anna, boris, vera] = [await (await newcomer()).listen(), await newcomer(), await newcomer()];
  const { id: chat } = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Город', is_public: true, username: 'city_words' });
  const { id } = await anna.say(chat, 'Вечер');
  const path = `/api/messages/${id}/comments`;
  expect((await boris.ask('POST', path, { text: 'Ого' })).status, 'one subscribes first').toBe(403);
  for (const reader of [boris, vera]) await reader.post(`/api/chats/${chat}/join`);
  const { id: first } = await boris.post<Comment>(path, { text: 'Ого' });
  expect(await anna.hear('comments')).toEqual({ chat_id: chat, id, count: 1 });
  expect(await anna.hear('notify')).toMatchObject({ kind: 'comment', text: 'Ого', chat_id: chat });
  // Sent twice, as after a lost answer.
  const hers = await vera.post<Comment>(path, { text: 'Красиво', key: 'a' });
  // The same `key` gives back the first comment instead of adding another; the count at the end
  // relies on it.
  expect(await vera.post(path, { text: 'Красиво', key: 'a' })).toEqual(hers);
  for (const text of ['  ', 'я'.repeat(2001)]) expect((await vera.ask('POST', path, { text })).status).toBe(400);

  // vera neither wrote this comment nor runs the channel. anna didn't write it either, but she
  // created the channel.
  expect((await vera.ask('DELETE', `/api/message-comments/${first}`)).status).toBe(403);
  expect((await anna.ask('DELETE', `/api/message-comments/${first}`)).status).toBe(200);
  expect(await vera.get<Comment[]>(path)).toMatchObject([{ text: 'Красиво', user: { id: vera.me.id } }]);
  const posts = await vera.get<Message[]>(`/api/chats/${chat}/messages`);
  // Two comments were stored and one was deleted, which leaves 1. The repeated and the refused
  // ones don't count.
  expect(posts.find((post) => post.id === id)?.comments).toBe(1);

  const { id: group } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Мы', is_public: false });
  const said = await anna.say(group, 'Привет');
  // anna owns the group and wrote the message, so the 400 comes from the type of chat and not from
  // her rights.
  expect((await anna.ask('GET', `/api/messages/${said.id}/comments`)).status).toBe(400);
});
