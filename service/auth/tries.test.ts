/*
 * Sends sign-ins and password resets from invented IP addresses and watches when the wait begins.
 * `from` plays the proxy and has no session, while `ask` acts for somebody who is signed in. Tries
 * are counted by account, so each test takes a newcomer and can't use up the tries of another. A
 * 403 is a counted try with a wrong password; a 429 is a try refused during a wait.
 */
import { expect, test } from 'vitest';
import type { ChatInvites } from '#common/records/invites';
import type { Me, SignInResult } from '#common/types';
import { ask as askAs, groupOf, mailed, newcomer, PASSWORD, service, useService } from '../testing';

// As behind a proxy that serves HTTPS.
useService({ proxies: 1, address: 'https://chat.example' });

/** A request as a proxy passes it on from `ip`. `told` is what the sender itself wrote into the header. */
async function from(ip: string, path: string, body: object, told = '') {
  const headers = { 'Content-Type': 'application/json', 'X-Forwarded-For': `${told}${ip}` };
  const answer = await fetch(`http://127.0.0.1:${service.port}${path}`, { method: 'POST', headers, body: JSON.stringify(body) });
  return answer.status;
}

test('a new name begins no new guesses at the password, nor does the address of the mail', async () => {
  const { ask, me } = await newcomer();
  const guess = () => ask('POST', '/api/me/password', { old: 'Не тот 1', password: 'Осенний ветер 8' });
  const statuses: number[] = [];
  for (let at = 0; at < 8; at++) {
    statuses.push((await guess()).status);
    expect((await ask('PATCH', '/api/me', { username: `${me.username}_${at}` })).status).toBe(200);
  }
  // Each guess came under another name. If the name were the key, every round would start a new
  // count and no 429 would come.
  expect(statuses).toEqual([403, 403, 403, 403, 403, 429, 429, 429]);

  const names = [`${me.username}_7`, me.email];
  const outside: number[] = [];
  // Three tries by name and three by mail address: neither alone goes past five, so the 429 at the
  // sixth shows that both lead to one count.
  for (let at = 0; at < 6; at++) outside.push(await from('10.0.0.1', '/api/auth/login', { username: names[at % 2], password: 'Не тот 1' }));
  expect(outside).toEqual([403, 403, 403, 403, 403, 429]);
});

test('many addresses guess no more than a few, and keep nobody out whose device was here before', async () => {
  const { get, me } = await newcomer();
  const { device_mark } = await get<{ device_mark: string }>('/api/me');
  const statuses = new Map<number, number>();
  for (let at = 0; at < 60; at++) {
    const status = await from(`10.1.0.${at}`, '/api/auth/reset', { login: me.username });
    statuses.set(status, (statuses.get(status) ?? 0) + 1);
  }
  // No address tries twice, so the 20 refusals come from the limit for all strangers together.
  expect(statuses.get(200)).toBe(40);
  // The mark moves this try to the count `known`, which passes by the strangers' limit that is
  // still in force here.
  expect(await from('10.2.0.1', '/api/auth/reset', { login: me.username, marks: [device_mark] })).toBe(200);

  const login = (ip: string, body: object, told?: string) => from(ip, '/api/auth/login', { username: me.username, ...body }, told);
  for (let at = 0; at < 5; at++) await login('10.3.0.1', { password: 'Не тот 1' });
  expect(await login('10.3.0.1', { password: PASSWORD }, '10.9.9.9, '), 'what somebody claims of their address').toBe(429);
  expect(await login('10.3.0.1', { password: PASSWORD, marks: [device_mark] }), 'the owner, in the same café').toBe(200);
  for (let at = 0; at < 5; at++) await login('10.3.0.1', { password: 'Не тот 1' });
  expect(await login('10.3.0.2', { password: PASSWORD })).toBe(200);
});

test('a mark of a device lets nobody guess from many addresses, and ends with the password or the session', async () => {
  const { ask, me, token } = await newcomer();
  const signIn = async () => (await ask<SignInResult>('POST', '/api/auth/login', { username: me.username, password: PASSWORD })).body.token;
  const markOf = async (of: string) => (await askAs<Me>('GET', '/api/me', undefined, of)).body.device_mark;
  const guess = (ip: string, marks: unknown[], password = 'Не тот 1') =>
    from(ip, '/api/auth/login', { username: me.username, password, marks });

  const [left, ended] = [await signIn(), await signIn()];
  // Read while both sessions live: after signing out, `left` can't ask for its mark any more.
  const marks = [await markOf(left), await markOf(ended)];
  await askAs('POST', '/api/auth/logout', {}, left);
  const tries: number[] = [];
  for (let at = 0; at < 7; at++) tries.push(await guess(`10.4.0.${at}`, [marks[0]]));
  // Seven addresses with one try each still share the count `known`, so the sixth has to wait.
  expect(tries).toEqual([403, 403, 403, 403, 403, 429, 429]);

  // This has to come before the change, because the password is part of what the mark is made
  // from.
  const own = await markOf(token);
  await ask('POST', '/api/me/password', { old: PASSWORD, password: 'Осенний ветер 8' });
  // The devices count as strangers again, each with its own tries.
  for (const mark of [...marks, own]) expect(await guess('10.5.0.1', [mark])).toBe(403);
  // Made with the new password, this mark is known again and so meets the wait that the guesses
  // from 10.4.0.x began.
  expect(await guess('10.5.0.2', [await markOf(token)]), 'the tries with marks still count').toBe(429);
});

test('codes end with the password and the address of the mail', async () => {
  const { ask, me, post } = await newcomer();
  const begin = async () => (await ask<{ ticket: string }>('POST', '/api/auth/reset', { login: me.username })).body.ticket;
  const finish = (ticket: string) =>
    ask('POST', '/api/auth/reset/confirm', { ticket, code: mailed(me.email!), password: 'Весенний гром 5' });
  const first = await begin();
  await ask('POST', '/api/me/password', { old: PASSWORD, password: 'Осенний ветер 8' });
  // The new password has fired the trigger `codes_end`, which deleted the ticket, so the code from
  // the mail has nothing left to confirm.
  expect((await finish(first)).status).toBe(400);
  const second = await begin();
  const email = `new-${me.email}`;
  await post('/api/me/email', { email, password: 'Осенний ветер 8' });
  await post('/api/me/email/confirm', { code: mailed(email) });
  expect((await finish(second)).status).toBe(400);
});

test('links begin with the public address', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  expect((await anna.get<ChatInvites>(`/api/chats/${id}/invites`)).invites[0].link).toMatch(/^https:\/\/chat\.example\/\+/);
});
