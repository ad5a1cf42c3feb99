import { expect, test } from 'vitest';
import type { ChatInvites } from '#common/records/invites';
import { groupOf, newcomer, PASSWORD, service, useService } from '../testing';

// As behind a proxy that speaks https to people.
useService({ proxies: 1, address: 'https://chat.example' });

/** A request from one address of the network or another. What its sender claims stands before what the proxy adds. */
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
  expect(statuses).toEqual([403, 403, 403, 403, 403, 429, 429, 429]);

  const names = [`${me.username}_7`, me.email];
  const outside: number[] = [];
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
  expect(statuses.get(200)).toBe(40);
  expect(await from('10.2.0.1', '/api/auth/reset', { login: me.username, marks: [device_mark] })).toBe(200);

  const login = (ip: string, body: object, told?: string) => from(ip, '/api/auth/login', { username: me.username, ...body }, told);
  for (let at = 0; at < 5; at++) await login('10.3.0.1', { password: 'Не тот 1' });
  expect(await login('10.3.0.1', { password: PASSWORD }, '10.9.9.9, '), 'what somebody claims of their address').toBe(429);
  expect(await login('10.3.0.1', { password: PASSWORD, marks: [device_mark] }), 'the owner, in the same café').toBe(200);
  for (let at = 0; at < 5; at++) await login('10.3.0.1', { password: 'Не тот 1' });
  expect(await login('10.3.0.2', { password: PASSWORD })).toBe(200);
});

test('links begin with the public address', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  expect((await anna.get<ChatInvites>(`/api/chats/${id}/invites`)).invites[0].link).toMatch(/^https:\/\/chat\.example\/\+/);
});
