/*
 * Drives the contact and phone routes as several signed-up people and checks what each of them
 * sees in lists, chats, messages and searches. Labels are checked from both sides, because only
 * their owner may see them. Discovery gets the same SHA-256 hex hashes that the service keeps in
 * its traces, and the outcome shows whose number or email answers to a hash at that moment. The
 * steps within a test build on each other, so their order matters.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import type { Chat, DiscoverAnswer, Message, OwnPhone } from '#common/types';
import { newcomer, type Person, printed, useService } from '../testing';

useService();

const hash = (text: string) => createHash('sha256').update(text).digest('hex');
const discover = async (who: Person, ...keys: string[]) =>
  (await who.post<DiscoverAnswer>('/api/contacts/discover', { hashes: keys.map(hash) })).found.map(({ user }) => user.id);

/**
 * Binds a number through both requests. `sent_to` has the same written form as the printed line,
 * so the last line that contains it ends with the newest six-digit code for that number.
 */
const bind = async (who: Person, phone: string) => {
  const { sent_to } = await who.post<{ sent_to: string }>('/api/me/phone', { phone });
  const code = printed.findLast((line) => line.includes(sent_to))?.slice(-6);
  return who.post<OwnPhone>('/api/me/phone/confirm', { code });
};

test('a contact has the name that its owner gave it, for them alone', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  await anna.post('/api/contacts', { user_id: boris.me.id, name: ' Боря <сосед> ', note: 'Ключи & кот' });
  const user = { id: boris.me.id, name: 'Боря <сосед>', real_name: boris.me.name, contact: true, contact_note: 'Ключи & кот' };
  expect(await anna.get('/api/contacts')).toMatchObject([{ user: { ...user, friend: null }, name: 'Боря <сосед>', note: 'Ключи & кот' }]);
  const { id } = await anna.chatWith(boris);
  expect([(await anna.get<Chat>(`/api/chats/${id}`)).title, (await boris.chat(id)).title]).toEqual(['Боря <сосед>', anna.me.name]);

  // Anna hears the label as the sender's name, also inside the quoted reply, while the answer to
  // Boris himself has his real name.
  await boris.say(id, 'Привет');
  const heard = await anna.hear<Message>('message');
  const answer = await boris.say(id, 'Это я', { reply_to: heard.id });
  const name = 'Боря <сосед>';
  expect(await anna.hear('message')).toMatchObject({ sender: { name }, reply_to: { sender_name: name } });
  expect(answer).toMatchObject({ sender: { name: boris.me.name }, reply_to: { sender_name: boris.me.name } });

  for (const path of ['users', 'people']) expect(await anna.get(`/api/${path}/search?q=сосе`)).toMatchObject([{ id: boris.me.id }]);
  expect(await boris.get('/api/users/search?q=сосе')).toEqual([]);

  // Boris has a label already and is skipped, so one contact is added. The second round has the
  // same key and must repeat that answer: running the import again would give 0.
  const items = [
    { user_id: boris.me.id, name: 'Борис' },
    { user_id: (await newcomer()).me.id, name: 'М'.repeat(200) },
  ];
  // Sent twice, as after a lost answer.
  for (let tries = 0; tries < 2; tries++) expect(await anna.post('/api/contacts/bulk', { items, key: 'book' })).toEqual({ added: 1 });
  await anna.ask('DELETE', `/api/contacts/${boris.me.id}`);
  expect(await anna.hear('chat', ({ title }: Chat) => title === boris.me.name)).toMatchObject({ id, peer: { name: boris.me.name } });
  expect((await anna.chat(id)).title).toBe(boris.me.name);
});

test('a number is bound by its code, found by its hash, and goes over to who proves it next', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const email = `${boris.me.username}@example.org`;
  expect(await discover(anna, '79001234567', email, `${anna.me.username}@example.org`)).toEqual([boris.me.id]);

  // Typed into a field that begins with "+7".
  expect(await bind(boris, '+7 8 900 123-45-67')).toEqual({ phone: '+7 900 123-45-67' });
  expect(await discover(anna, '79001234567')).toEqual([boris.me.id]);
  // Asking for another number changes nothing until its code is confirmed, so Boris still owns the
  // first one after the wrong code.
  await boris.post('/api/me/phone', { phone: '+7 900 000-00-00' });
  expect((await boris.ask('POST', '/api/me/phone/confirm', { code: 'нет' })).body.error).toBe('Неверный код');
  expect((await boris.ask('POST', '/api/me/phone', { phone: '112' })).status).toBe(400);

  // A leading 8 leads to the same stored digits as +7, so Vera's proof takes the row from Boris.
  await bind(vera, '89001234567');
  expect(await discover(anna, '79001234567')).toEqual([vera.me.id]);
  expect(await boris.get('/api/me/phone')).toEqual({ phone: null, sms: true });
  await vera.ask('PATCH', '/api/me', { privacy: { discover: 'nobody' } });
  expect(await discover(anna, '79001234567')).toEqual([]);
  await vera.ask('DELETE', '/api/me/phone');
  // With discovery open again, the empty answer below can only come from the deleted number.
  await vera.ask('PATCH', '/api/me', { privacy: { discover: 'all' } });
  expect(await discover(anna, '79001234567')).toEqual([]);
});
