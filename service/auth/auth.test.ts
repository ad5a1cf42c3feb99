/*
 * Tests the ways into an account and out of it: signing up, signing in with and without a second
 * factor, resetting a password and signing out. Codes are taken from the mail with `mailed` and
 * sent back together with the ticket that began the step. Several tests go wrong on purpose, to
 * pin down which status each mistake gets and when waiting begins.
 */
import { expect, test } from 'vitest';
import type { EmailCode, Me, SignInResult, TwoFactor } from '#common/types';
import { ask, mailed, newcomer, PASSWORD, Person, service, useService } from '../testing';

useService();

/**
 * A sign-in answers with either a session or a request for a code. The joined type lets tests read
 * the fields of both.
 */
const signIn = (username: string, password = PASSWORD) => ask<SignInResult & TwoFactor>('POST', '/api/auth/login', { username, password });

test('a sign-up ends with the code that was mailed', async () => {
  // The @ and the capital letters are deliberate: the @ is dropped from the stored username, the
  // letter case is kept.
  const account = { username: '@Zhenya_1', password: PASSWORD, email: 'Zhenya@example.org' };
  const { body } = await ask<EmailCode>('POST', '/api/auth/register', account);
  expect(body).toMatchObject({ need_email_code: true, email: account.email });
  // Until the code is confirmed there is no account to sign in to.
  expect(await signIn('zhenya_1')).toMatchObject({ status: 403 });
  expect(await ask('POST', '/api/auth/register/confirm', { ticket: body.ticket, code: '0' })).toMatchObject({
    status: 403,
    body: { error: 'Неверный код' },
  });
  await ask('POST', '/api/auth/register/resend', { ticket: body.ticket });
  // Reads the code at the time of the call, after it has been sent again.
  const confirm = () => ask<SignInResult>('POST', '/api/auth/register/confirm', { ticket: body.ticket, code: mailed(account.email) });
  const first = await confirm();
  // The same ticket and code are sent twice, as by a client that lost the answer. That must lead
  // to the same user, not to a second one or a refusal.
  const done = await confirm();
  expect(done.body.user.id, 'a lost answer comes once more').toBe(first.body.user.id);
  const zhenya = new Person(done.body.user, done.body.token);
  expect(await zhenya.get('/api/me')).toMatchObject({ username: 'Zhenya_1', email: account.email });
  const profile = { name: 'Женя <i>Д.</i>', gender: 'f', birth_date: '2000-02-29' };
  expect((await zhenya.ask<Me>('PATCH', '/api/me', profile)).body).toMatchObject(profile);
  // 2000 was a leap year and 2001 wasn't, so the same day is fine above and refused here.
  expect((await zhenya.ask('PATCH', '/api/me', { birth_date: '2001-02-29' })).status).toBe(400);
  // The username is taken in any letter case. The email address works for signing in, too.
  expect((await ask('POST', '/api/auth/register', { ...account, username: 'ZHENYA_1', email: 'b@example.org' })).status).toBe(409);
  expect((await signIn('zhenya@example.org')).status).toBe(200);
});

test('nobody gets letters without end', async () => {
  const account = { username: 'mailer', password: PASSWORD, email: 'somebody@example.org' };
  const { ticket } = (await ask<EmailCode>('POST', '/api/auth/register', account)).body;
  const again = () => ask('POST', '/api/auth/register/resend', { ticket });
  // With the letter of the sign-up itself, these four make five. The next one is refused.
  for (let at = 0; at < 4; at++) expect((await again()).status).toBe(200);
  expect((await again()).status).toBe(429);
});

test.each([
  [{ username: 'abc' }, /от 4 до 32/],
  [{ username: '1abcd' }, /первой — буква/],
  [{ username: 'anya' }, /занято/],
  [{ password: 'qwerty123' }, /популярный/],
  [{ password: 'newperson1' }, /логин/],
  [{ email: 'a@b' }, /почту/],
  [{ email: 'ilya@example.org' }, /привязана/],
])('a sign-up with %o is refused', async (wrong, text) => {
  const { status, body } = await ask('POST', '/api/auth/register', {
    username: 'newperson',
    password: PASSWORD,
    email: 'new@example.org',
    ...wrong,
  });
  // The status depends on the mistake, so only the range is checked. The text tells the cases
  // apart.
  expect(status).toBeGreaterThanOrEqual(400);
  expect(body.error).toMatch(text);
});

test('guessing a password costs time, and never ends a session that is there', async () => {
  const { me, get } = await newcomer();
  // Four wrong passwords cost nothing. The fifth brings `retry_at`, and until then even the right
  // password gets 429.
  for (let at = 0; at < 4; at++)
    expect(await signIn(me.username!, 'Не тот 1')).toMatchObject({ status: 403, body: { error: 'Неверный логин или пароль' } });
  const { body } = await signIn(me.username!, 'Не тот 1');
  expect(body.retry_at).toBeGreaterThan(Date.now());
  expect(await signIn(me.username!)).toMatchObject({ status: 429, body: { retry_at: body.retry_at } });
  expect(await get('/api/me')).toMatchObject({ id: me.id });
});

test('an account with a second factor gets a code by mail and on its other devices', async () => {
  const person = await (await newcomer()).listen();
  const { db } = service;
  // Switches the second factor on straight in the database, without the steps a user would take.
  db.change('users', db.get('users', person.me.id)!, { twofa: true });
  const { body } = await signIn(person.me.username!);
  expect(body).toMatchObject({ need_2fa: true, online: true, email: 'p***@example.org' });
  // The password alone must not give a session.
  expect(body.token).toBeUndefined();
  const code = mailed(person.me.email!);
  expect(await person.hear('message')).toMatchObject({ text: expect.stringContaining(code), sender: { name: 'Vantiro · Безопасность' } });
  expect((await ask<SignInResult>('POST', '/api/auth/2fa', { ticket: body.ticket, code })).body.token).toBeTruthy();
  // A code works once.
  expect((await ask('POST', '/api/auth/2fa', { ticket: body.ticket, code })).status).toBe(400);
});

test('a new password ends every other session, signing out ends its own', async () => {
  const person = await (await newcomer()).listen();
  const { body } = await ask<EmailCode>('POST', '/api/auth/reset', { login: person.me.email });
  const reset = { ticket: body.ticket, code: mailed(person.me.email!), password: 'Новая песня 8' };
  const done = await ask<SignInResult>('POST', '/api/auth/reset/confirm', reset);
  expect(await person.hear('error')).toBe('unauthorized');
  expect((await person.ask('GET', '/api/me')).status).toBe(401);
  // The old password no longer works, though the sessions are already gone.
  expect((await signIn(person.me.username!)).status).toBe(403);

  const again = await new Person(done.body.user, done.body.token).listen();
  await again.post('/api/auth/logout');
  expect(await again.hear('error')).toBe('unauthorized');
  expect((await again.ask('GET', '/api/me')).status).toBe(401);
  // A token that never existed is turned away like one whose session has ended.
  expect(await (await new Person(again.me, 'wrong').listen()).hear('error')).toBe('unauthorized');
});

test('wrong codes of a stranger leave the owner the way in', async () => {
  const { me } = await newcomer();
  const begin = async () => (await ask<EmailCode>('POST', '/api/auth/reset', { login: me.username })).body.ticket;
  const confirm = (ticket: string, code: string) =>
    ask<SignInResult>('POST', '/api/auth/reset/confirm', { ticket, code, password: 'Новая песня 8' });
  const stranger = await begin();
  // Five wrong codes use up the tries of this ticket, so even the right code then gets 429.
  for (let at = 0; at < 5; at++) await confirm(stranger, 'нет');
  expect((await confirm(stranger, mailed(me.email!))).status).toBe(429);
  // A new ticket starts with tries of its own. If they were counted by account, the owner would
  // have to wait for the stranger's mistakes.
  const owner = await begin();
  expect((await confirm(owner, mailed(me.email!))).body.user).toMatchObject({ id: me.id });
});
