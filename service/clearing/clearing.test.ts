/*
 * Checks both ways in which messages disappear: one person clears their own view, and a timer
 * deletes messages for both sides. The timers really run, so the second test waits for events
 * instead of moving a clock.
 */
import { expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { newcomer, type Person, service, useService } from '../testing';

useService();

/**
 * System messages are left out, since setting a timer posts one into the chat.
 */
const texts = async (who: Person, id: number) =>
  (await who.get<Message[]>(`/api/chats/${id}/messages`)).filter(({ type }) => type !== 'system').map(({ text }) => text);

test('a history that one side clears is gone for them alone, on all their devices', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  await boris.say(id, 'Первое');
  const phone = await anna.listen();
  await anna.post(`/api/chats/${id}/clear`);
  expect(await phone.hear('chat', ({ unread }: Chat) => unread === 0)).toMatchObject({ id, last_message: null });
  await boris.say(id, 'Второе');
  expect([await texts(anna, id), await texts(boris, id)]).toEqual([['Второе'], ['Первое', 'Второе']]);
});

test('messages vanish after their time: in a secret chat it begins when they are read', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const open = await anna.chatWith(boris);
  const secret = await anna.post<Chat>('/api/secret', { user_id: boris.me.id });
  const envelope = { type: 'enc', text: '{"iv":"a","ct":"b"}' };
  // Sent before the timer is set, so this envelope must outlive the test.
  await anna.post(`/api/chats/${secret.id}/messages`, envelope);
  for (const { id } of [open, secret]) {
    // 7 seconds is not among the times on offer, while 5 is.
    expect((await anna.ask('POST', `/api/chats/${id}/ttl`, { ttl: 7 })).status).toBe(400);
    expect(await boris.post(`/api/chats/${id}/ttl`, { ttl: 5 })).toMatchObject({ ttl: 5 });
    // Shorter than any time that people can choose.
    service.db.run`UPDATE chats SET ttl = 0.05 WHERE id = ${id}`;
  }
  const gone = (message: Message) => anna.hear('message_delete', ({ id }: Message) => id === message.id);
  const sealed = await anna.post<Message>(`/api/chats/${secret.id}/messages`, envelope);
  await gone(await anna.say(open.id, 'Недолго'));
  expect(await texts(boris, open.id)).toEqual([]);
  // The open chat's message has lived out its 50 ms, yet the sealed one, sent earlier, is still
  // there because boris hasn't read it.
  expect(await texts(boris, secret.id)).toHaveLength(2);
  // Reading this far covers both envelopes, but only the second is newer than `ttl_after`.
  await boris.post(`/api/chats/${secret.id}/read`, { message_id: sealed.id });
  await gone(sealed);
  expect(await texts(boris, secret.id), 'what was there before the timer stays').toHaveLength(1);
});
