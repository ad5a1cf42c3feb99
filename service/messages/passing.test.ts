import { expect, test } from 'vitest';
import type { Message } from '#common/types';
import { groupOf, newcomer, useService } from '../testing';

useService();

test('what is forwarded together arrives once and in its order, or nothing of it does; what was deleted holds up nothing', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: notes } = await anna.chatWith(anna);
  const { id: talk } = await anna.chatWith(boris);
  const ids: (number | null)[] = [];
  for (const text of ['раз', 'два', 'три', 'четыре']) ids.push((await anna.say(notes, text)).id);
  await anna.post('/api/messages/delete', { ids: [ids[1]], for_all: true });
  const forward = () => anna.post('/api/messages/forward', { ids, chat_ids: [talk], key: 'once' });
  const texts = async (chat: number) => (await boris.get<Message[]>(`/api/chats/${chat}/messages`)).map(({ text }) => text);
  for (const _ of [1, 2]) expect(await forward()).toEqual({ gone: 1 });
  expect(await texts(talk)).toEqual(['раз', 'три', 'четыре']);
  expect((await anna.ask('POST', '/api/messages/forward', { ids: [ids[1]], chat_ids: [talk] })).status).toBe(404);

  const { id: slow } = await groupOf(boris, anna);
  await boris.post(`/api/chats/${slow}/slowmode`, { seconds: 60 });
  const before = await texts(slow);
  expect((await anna.ask('POST', '/api/messages/forward', { ids, chat_ids: [slow] })).status).toBeGreaterThan(399);
  expect(await texts(slow)).toEqual(before);
});

test('a reaction that is to be there is, however often the request comes', async () => {
  const anna = await newcomer();
  const { id } = await anna.say((await anna.chatWith(anna)).id, 'Ура');
  const react = (on: string[], off: string[]) => anna.post(`/api/messages/${id}/react`, { on, off });
  const given = { reactions: [{ emoji: '🎉', users: [anna.me.id] }] };
  for (const _ of [1, 2]) expect(await react(['🎉'], ['👍'])).toEqual(given);
  for (const _ of [1, 2]) expect(await react([], ['🎉'])).toEqual({ reactions: [] });
  expect((await anna.ask('POST', `/api/messages/${id}/react`, { on: ['да'] })).status).toBe(400);
});
