/*
 * Tests what people do with their whole account, through the same requests that a client sends:
 * looking after devices, changing the password, closing the account, bringing friends and
 * reporting faults. Each test makes its own newcomers, and `signIn` gives one of them a second
 * device. Whether a session still lives is read from `status`: 200 while it does, 401 once it has
 * ended.
 */
import { expect, test } from 'vitest';
import type { DeviceSession, ReferralStats } from '#common/records/settings';
import type { Chat, EmailCode, Message, SignInResult, User, WalletInfo } from '#common/types';
import { ask, expectSoundBooks, mailed, newcomer, PASSWORD, Person, service, useService } from '../testing';

useService();

/**
 * Opens one more session for the same account. The result is a `Person` of its own, with another
 * token, so it stands for another device.
 */
const signIn = async ({ me }: Person, password = PASSWORD): Promise<Person> => {
  const { body } = await ask<SignInResult>('POST', '/api/auth/login', { username: me.username, password, device: 'Веб · Chrome, Windows' });
  return new Person(body.user, body.token);
};
const status = async (who: Person): Promise<number> => (await who.ask('GET', '/api/me')).status;

test('people see their devices and send the others away', async () => {
  const phone = await newcomer();
  const [laptop, stranger] = [await (await signIn(phone)).listen(), await newcomer()];
  await laptop.get('/api/me');
  // The device that asks is expected first in the list, marked as `current`.
  const [first, second] = await laptop.get<DeviceSession[]>('/api/sessions');
  expect(first).toMatchObject({ device: 'Веб · Chrome, Windows', ip: '127.0.0.1', current: true });
  expect(second.current).toBe(false);

  // A session of somebody else is answered like one that doesn't exist.
  expect((await stranger.ask('DELETE', `/api/sessions/${first.id}`)).status).toBe(404);
  expect((await phone.ask('DELETE', `/api/sessions/${first.id}`)).status).toBe(200);
  // Ending a session also reaches the open connection of that device, not just its later requests.
  expect(await laptop.hear('error')).toBe('unauthorized');
  expect([await status(laptop), await status(phone)]).toEqual([401, 200]);

  await Promise.all([signIn(phone), signIn(phone)]);
  // The laptop is gone already, so just the two new sessions are counted. The one that asks stays.
  expect(await phone.post('/api/sessions/terminate-others')).toEqual({ terminated: 2 });
  expect(await phone.get<DeviceSession[]>('/api/sessions')).toHaveLength(1);
});

test('a new password needs the old one and signs out whoever knew it', async () => {
  const person = await newcomer();
  const other = await signIn(person);
  const password = 'Осенний ветер 8';
  const change = (old: string, password: string) => person.ask('POST', '/api/me/password', { old, password });
  // The old password is proved before the new one is judged: a wrong old one gives 403, a weak new
  // one 400.
  expect(await change('Не тот 1', password)).toMatchObject({ status: 403, body: { error: 'Неверный текущий пароль' } });
  expect((await change(PASSWORD, 'short')).status).toBe(400);
  expect((await change(PASSWORD, password)).status).toBe(200);
  // Sends the very same request again. The old password is no longer right, but the new one is
  // already the current one, and that is accepted as proof.
  expect((await change(PASSWORD, password)).status, 'whoever didn’t hear the answer').toBe(200);
  // The session that asked for the change is spared, the other one is ended.
  expect([await status(other), await status(person)]).toEqual([401, 200]);
  expect(await status(await signIn(person, password))).toBe(200);
});

// Anna leaves three kinds of chat behind, and each ends differently: the talk stays with a deleted
// account as its peer, the group gets a new owner, and the channel disappears.
test('a closed account takes along what is its own, and leaves others what is theirs', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const talk = await anna.chatWith(boris);
  await anna.say(talk.id, 'Секрет Анны');
  await boris.say(talk.id, 'Слова Бориса');
  const members = [boris.me.id, vera.me.id];
  const group = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Лодка', is_public: false, members });
  await anna.say(group.id, 'Я на вёслах');
  // Set straight in the database, so that closing the account has a badge to take away.
  service.db.run`UPDATE chats SET verified = TRUE WHERE id = ${group.id}`;
  const channel = await anna.post<Chat>('/api/chats', { type: 'channel', title: 'Течения', is_public: true, username: 'currents' });
  await boris.post(`/api/chats/${channel.id}/join`);
  await boris.ask('POST', `/api/friends/${anna.me.id}`);

  expect((await anna.ask('DELETE', '/api/me', { password: 'Не тот 1' })).status).toBe(403);
  expect((await anna.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);

  expect(await status(anna)).toBe(401);
  // The name is free by now, so the login finds nobody and is refused like a wrong password.
  expect((await ask('POST', '/api/auth/login', { username: anna.me.username, password: PASSWORD })).status).toBe(403);
  const texts = async (id: number) => (await boris.get<Message[]>(`/api/chats/${id}/messages`)).map(({ text }) => text);
  expect(await texts(talk.id)).toEqual(['Слова Бориса']);
  // The group may also hold messages that nobody wrote by hand, so only the absence of Anna's is
  // checked.
  expect(await texts(group.id)).not.toContain('Я на вёслах');
  expect((await boris.chat(group.id)).verified, 'the badge vouched for her').toBeFalsy();
  expect(await boris.chat(talk.id)).toMatchObject({ peer: { name: 'Удалённый аккаунт', username: null }, write_restricted: true });
  // The row of a closed account stays, so its id is still found. Both requests must say that it is
  // deleted.
  for (const [method, path] of [
    ['GET', 'users'],
    ['POST', 'friends'],
  ])
    expect((await boris.ask(method, `/api/${path}/${anna.me.id}`)).body.error).toBe('Этот аккаунт удалён');
  expect((await boris.ask('POST', `/api/chats/${talk.id}/messages`, { type: 'text', text: 'Ау' })).status).toBe(403);
  // Boris and Vera have the same rank, so the smaller user id decides. Boris signed up first and
  // inherits the group.
  expect(await boris.chat(group.id)).toMatchObject({ role: 'owner', members_count: 2 });
  // Boris is a plain member here. A channel passes only to another administrator, so without one
  // it ends.
  expect((await boris.ask('GET', `/api/chats/${channel.id}`)).status).toBe(404);
  expect(await vera.get<User[]>(`/api/people/search?q=${anna.me.username}`)).toEqual([]);
  // The username and email of a closed account are free again.
  const again = { username: anna.me.username, email: anna.me.email, password: PASSWORD };
  expect((await ask('POST', '/api/auth/register', again)).status).toBe(200);
  expectSoundBooks(service.db);
});

test('whoever brings a friend is paid once the friend talks to others', async () => {
  const host = await newcomer();
  const account = { username: 'friend_of_host', email: 'friend@example.org', password: PASSWORD, ref: host.me.username };
  const { body } = await ask<EmailCode>('POST', '/api/auth/register', account);
  const done = await ask<SignInResult>('POST', '/api/auth/register/confirm', { ticket: body.ticket, code: mailed(account.email) });
  const friend = new Person(done.body.user, done.body.token);
  const stats = () => host.get<ReferralStats>('/api/referrals');
  // Read from the service, so the test holds when the number of messages or the reward changes.
  const { need, reward } = await stats();
  expect(await stats()).toMatchObject({ invited: 1, active: 0, earned: 0 });

  const before = await host.get<WalletInfo>('/api/wallet');
  const { id } = await friend.chatWith(host);
  // Sends one message more than `need`. The balance must still grow by exactly one reward.
  for (let at = 0; at < need + 1; at++) await friend.say(id, `Привет ${at}`);
  expect(await stats()).toMatchObject({ invited: 1, active: 1, earned: reward });
  const { balance, history } = await host.get<WalletInfo>('/api/wallet');
  expect(balance).toBe(before.balance + reward);
  // The newest entry comes first in the history.
  expect(history[0]).toMatchObject({ kind: 'referral', incoming: true, amount: reward, other: { id: friend.me.id } });
  expectSoundBooks(service.db);
});

test('a report of a fault is answered in the chat with the support', async () => {
  const person = await (await newcomer()).listen();
  const report = (text: string, images: string[] = []) =>
    person.ask<{ id: number }>('POST', '/api/bugs', { text, images, app_version: '1', device: 'Веб' });
  // Seven letters are too few for a report.
  expect((await report('Коротко')).status).toBe(400);
  // Pictures can't be links to another site.
  expect((await report('Кнопка не нажимается', ['https://elsewhere.example/a.png'])).status).toBe(400);
  const { body } = await report('Кнопка не нажимается');
  const { id } = await person.get<{ id: number }>('/api/support/bot');
  // Other messages may arrive, so it waits for one from the support bot. The answer has to name
  // the number of the report.
  const answer = await person.hear<Message>('message', ({ sender }) => sender?.id === id);
  expect(answer.text).toContain(`№${body.id}`);
});
