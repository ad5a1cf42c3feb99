/*
 * Tests what happens when a password or a bot's token changes while a request that relies on the
 * old one is still running. Each test starts the slow request, makes the change in the middle, and
 * checks that the old secret gains nothing. The short rests set the order, so their lengths
 * matter.
 */
import { setTimeout as rest } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { SignInResult } from '#common/types';
import { type Answer, ask, newcomer, PASSWORD, service, useService } from '../testing';

useService();

const NEW = 'Осенний дождь 8';

test('whatever was begun with the old password ends with it: no session stays, and nothing of the account changes', async () => {
  const anna = await newcomer();
  const begun: Promise<Answer<SignInResult>>[] = [];
  const changed = anna.ask('POST', '/api/me/password', { old: PASSWORD, password: NEW });
  // Checking a password is slow: some of these requests are in the middle of it when the new one is set.
  let over = false;
  void changed.then(() => (over = true));
  // A sign-in starts about every 5 ms until the change is answered, so some begin before it and
  // some overlap it.
  while (!over) {
    begun.push(ask('POST', '/api/auth/login', { username: anna.me.username, password: PASSWORD, device: 'Чужой' }));
    await rest(5);
  }
  expect((await changed).status).toBe(200);
  // Refused sign-ins have no token and drop out. Those that got one must now answer 401.
  const tokens = (await Promise.all(begun)).flatMap(({ body }) => body.token ?? []);
  const alive = await Promise.all(tokens.map((token) => ask('GET', '/api/me', undefined, token)));
  expect(alive.filter(({ status }) => status !== 401)).toEqual([]);
});

test('a password that was right at the beginning closes no account whose owner has set another one meanwhile', async () => {
  const boris = await newcomer();
  const { body } = await ask<SignInResult>('POST', '/api/auth/login', { username: boris.me.username, password: PASSWORD });
  const [stranger] = await Promise.all([
    ask('DELETE', '/api/me', { password: PASSWORD }, body.token),
    // The owner changes the password while it is being checked.
    rest(5).then(() => service.db.run`UPDATE users SET password = 'other' WHERE id = ${boris.me.id}`),
  ]);
  expect([stranger.status, service.db.get('users', boris.me.id)?.gone]).toEqual([403, undefined]);
});

test('whoever waits for news of a bot hears nothing more once its token is replaced', async () => {
  const vera = await newcomer();
  const { id } = await vera.post<Bot>('/api/mybots', { name: 'Почтальон', username: 'postman_bot' });
  const { token } = await vera.get<Bot>(`/api/mybots/${id}`);
  const old = ask<{ ok: boolean }>('GET', `/bot${token}/getUpdates?timeout=20`);
  // Gives the old token's request time to start waiting, so that the replacement meets it midway.
  await rest(50);
  await vera.post(`/api/mybots/${id}/token`);
  // This message would be news for the waiting request, which must end with 401 instead.
  await vera.say((await vera.chatWith({ me: { id } } as never)).id, 'Только для новых ушей');
  expect((await old).status).toBe(401);
});
