/*
 * Runs the sign-in by QR code through the HTTP routes, with one side playing the computer that
 * asks for a code and waits, and the other a signed-in phone that scans, confirms or cancels. The
 * tests cover the full path to a working token, the limit of open codes per address, and a
 * refusal. The order of calls matters, because a decision is accepted only from the user whose
 * phone has scanned the code.
 */
import { expect, test } from 'vitest';
import type { QrLoginTicket, QrLoginWait } from '#common/records/qrlogin';
import type { Me } from '#common/types';
import { ask, newcomer, Person, useService } from '../testing';

useService();

const device = 'Веб · Chrome, Linux';
const fresh = async () => (await ask<QrLoginTicket>('POST', '/api/auth/qr/new', { device })).body;
const wait = async ({ code, secret }: QrLoginTicket) =>
  (await ask<QrLoginWait>('GET', `/api/auth/qr/wait?code=${code}&secret=${secret}`)).body;

test('a phone signs a computer in, which learns of every step at once', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const ticket = await fresh();
  const { code } = ticket;
  expect(code).toMatch(/^[A-Z2-9]{10}$/);
  // A wrong secret gets the same answer as an expired code and leaves the code usable, as the rest
  // of the test shows.
  expect(await wait({ ...ticket, secret: 'guessed' })).toEqual({ status: 'expired' });
  expect((await anna.ask('POST', '/api/qr-login/confirm', { code })).status, 'not read yet').toBe(404);

  // Not awaited, so that the question can hang while the phone acts. Should the scan come first,
  // the news is kept and answers it all the same.
  const first = wait(ticket);
  expect(await anna.post('/api/qr-login/scan', { code })).toMatchObject({ device, ip: '127.0.0.1', created_at: expect.any(Number) });
  expect(await first).toEqual({ status: 'scanned', by: { name: anna.me.name } });
  expect((await boris.ask('POST', '/api/qr-login/scan', { code })).status, 'one phone, one code').toBe(403);
  expect((await boris.ask('POST', '/api/qr-login/confirm', { code })).status).toBe(404);

  const second = wait(ticket);
  expect(await anna.post('/api/qr-login/confirm', { code })).toEqual({ device });
  const answer = await second;
  if (answer.status !== 'ok') throw new Error(answer.status);
  expect(answer.user).toMatchObject({ id: anna.me.id });
  expect(await new Person(answer.user as Me, answer.token).get('/api/me')).toMatchObject({ id: anna.me.id });
  expect(await wait(ticket), 'a code opens the door once').toEqual({ status: 'expired' });
  expect((await anna.ask('POST', '/api/qr-login/scan', { code })).status).toBe(403);
});

test('whoever asks for codes without end ends no code of others', async () => {
  const anna = await newcomer();
  // The header puts this code under another address than the flood below.
  const { body: ticket } = await ask<QrLoginTicket>('POST', '/api/auth/qr/new', { device }, undefined, undefined, {
    'X-Forwarded-For': '10.9.0.1',
  });
  // Eleven rounds of 100 make 1100 codes from one address, far beyond its limit of 100, so its own
  // oldest ones are dropped.
  for (let at = 0; at < 1100; at += 100) await Promise.all(Array.from({ length: 100 }, fresh));
  expect((await anna.ask('POST', '/api/qr-login/scan', { code: ticket.code })).status).toBe(200);
});

test('a refusal on the phone ends the code', async () => {
  const anna = await newcomer();
  const ticket = await fresh();
  await anna.post('/api/qr-login/scan', { code: ticket.code });
  await anna.post('/api/qr-login/cancel', { code: ticket.code });
  // The cancellation is kept as news, so a computer that asks only afterwards still learns of it.
  expect(await wait(ticket)).toEqual({ status: 'expired' });
  expect((await anna.ask('POST', '/api/qr-login/confirm', { code: ticket.code })).status).toBe(404);
});
