/*
 * Checks drafts through the HTTP API. The first test follows one draft on a second session of the
 * same person while its reply changes and disappears. The second plays two devices that hold
 * different ideas of the current draft, told apart by the `seen` that they send.
 */
import { expect, test } from 'vitest';
import type { ServerFrames, SignInResult } from '#common/types';
import { ask, newcomer, PASSWORD, Person, useService } from '../testing';

useService();

test('a draft goes to the other devices with what it answers, and outlives the message that it answered', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { body } = await ask<SignInResult>('POST', '/api/auth/login', { username: anna.me.username, password: PASSWORD });
  const phone = await new Person(anna.me, body.token).listen();
  const { id: chat_id } = await anna.chatWith(boris);
  const [asked, other] = [await boris.say(chat_id, 'Когда едем и куда?'), await boris.say(chat_id, 'Ау')];
  const note = await anna.say((await anna.chatWith(anna)).id, 'Своё');

  const text = 'В пятницу';
  // Anna's first session writes and her phone, signed in separately, has to hear of it. A write
  // that changes nothing would send no frame to wait for.
  const write = async (draft: object) => {
    expect((await anna.ask('PUT', `/api/drafts/${chat_id}`, draft)).status).toBe(200);
    return phone.hear<ServerFrames['draft']>('draft');
  };
  const kept = () => anna.get<ServerFrames['draft'][]>('/api/drafts');

  expect(await write({ text, reply_to: asked.id, quote: 'Когда едем' })).toMatchObject({ text, reply_to: asked.id, quote: 'Когда едем' });
  expect(await write({ text, reply_to: other.id }), 'the words are the same').toMatchObject({ text, reply_to: other.id, quote: null });
  // The note lies in Anna's chat with herself, so the reply is dropped together with its quote
  // while the text stays.
  expect(await write({ text, reply_to: note.id, quote: 'Своё' }), 'of another chat').toMatchObject({ text, reply_to: null, quote: null });
  await write({ text: '', reply_to: asked.id });
  // A reply alone is enough to keep a draft without text.
  expect(await kept()).toEqual([{ chat_id, text: '', reply_to: asked.id }]);
  await write({ text, reply_to: asked.id });
  await boris.post('/api/messages/delete', { ids: [asked.id], for_all: true });
  expect(await kept()).toEqual([{ chat_id, text }]);
  // With neither text nor reply, the row is deleted.
  await write({ text: '', reply_to: null });
  expect(await kept()).toEqual([]);
});

test('a short message from one device leaves the long draft of another alone', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat_id } = await anna.chatWith(boris);
  const write = (text: string, seen?: string) => anna.ask('PUT', `/api/drafts/${chat_id}`, { text, reply_to: null, seen });
  const kept = async () => (await anna.get<ServerFrames['draft'][]>('/api/drafts')).map(({ text }) => text);
  const long = 'Длинное письмо, которое пишется с телефона';
  await write(long, '');
  // The other device hasn't got the long draft, so it must not replace it.
  expect((await write('Да', '')).body).toMatchObject({ chat_id, text: long });
  // The stored text is still the long one, not `Да`, so this clearing is turned down. It succeeds
  // below, once `seen` equals what is stored.
  await write('', 'Да');
  expect(await kept()).toEqual([long]);
  await write(`${long}.`, long);
  expect(await kept()).toEqual([`${long}.`]);
  await write('', `${long}.`);
  expect(await kept()).toEqual([]);
});
