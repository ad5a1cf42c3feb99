/*
 * Walks through the second step of a sign-in as a client sees it: by app, backup code, message or
 * mail, and then through changes of the email address. `begin` gives the password and gets either
 * a token or a ticket, and `finish` trades that ticket and a code for a token. The helpers below
 * play the authenticator app, deriving its codes from the secret that the setup returned. The
 * order of the calls matters, since codes are used up along the way.
 */
import { expect, test } from 'vitest';
import type { TwoFactorSetup } from '#common/records/protection';
import type { Message, SignInResult, TwoFactor } from '#common/types';
import { ask, mailed, newcomer, PASSWORD, type Person, printed, service, useService } from '../testing';
import { codeAt } from './totp';

useService();

const fromBase32 = (text: string): Buffer => {
  // Undoes `base32`: each letter gives five bits. The 32 letters of a secret make 160 bits,
  // exactly 20 bytes, so no bits are left over.
  const bits = [...text].map((letter) => 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0')).join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)));
};

/** The app's code now, or some steps later. */
const shown = (secret: string, steps = 0): string => codeAt(fromBase32(secret.replace(/\s/g, '')), Math.floor(Date.now() / 30_000) + steps);

const begin = async ({ me }: Person) =>
  (await ask<TwoFactor & SignInResult>('POST', '/api/auth/login', { username: me.username, password: PASSWORD })).body;
const finish = (ticket: string, code: string) => ask<SignInResult>('POST', '/api/auth/2fa', { ticket, code });

test('an authenticator app and codes on paper open the second step once each, until its owner ends it with the password', async () => {
  const vera = await newcomer();
  expect(await vera.get('/api/me/2fa')).toEqual({ enabled: false, backup_left: 0 });
  const { uri, secret } = await vera.post<TwoFactorSetup>('/api/me/2fa/setup');
  expect(new URL(uri).searchParams.get('secret')).toBe(secret.replaceAll(' ', ''));
  // Nothing changes before a first code has shown that the app works.
  expect((await begin(vera)).token).toBeTruthy();
  const enable = (code: string, password: string) => vera.ask<{ backup_codes: string[] }>('POST', '/api/me/2fa/enable', { code, password });
  expect((await enable(shown(secret), 'Не тот 1')).body.error).toBe('Неверный пароль');
  expect((await enable('000000', PASSWORD)).body.error).toBe('Неверный код из приложения');
  // Both are taken at once, so that `next` is surely one step after `now`. The service accepts it
  // early because it allows a clock that is one step off.
  const [now, next] = [shown(secret), shown(secret, 1)];
  const { backup_codes } = (await enable(now, PASSWORD)).body;
  expect(backup_codes.length).toBe(8);
  // If the answer is lost, so are the backup codes: asking again gives new ones.
  const again = (await enable(now, PASSWORD)).body.backup_codes;
  expect(again.length).toBe(8);
  // Being enabled already is no way around the code: without a right one, nobody gets new backup
  // codes here.
  expect((await enable('000000', PASSWORD)).status).toBe(403);

  const first = await begin(vera);
  expect(first).toMatchObject({ need_2fa: true, totp: true });
  // Enabling has stored the step of `now` as used. The step of `next` is later, so that code still
  // works, and the same ticket survives the wrong try.
  expect((await finish(first.ticket, now)).status).toBe(403);
  expect((await finish(first.ticket, next)).body.token).toBeTruthy();
  const second = await begin(vera);
  // As somebody may have written it down.
  expect((await finish(second.ticket, again[0].toLowerCase().replace('-', ' '))).body.token).toBeTruthy();
  const third = await begin(vera);
  // The code was deleted when it was used, and writing it with its hyphen again makes the same
  // mark.
  expect((await finish(third.ticket, again[0])).status).toBe(403);
  expect((await finish(third.ticket, mailed(vera.me.email!))).body.token).toBeTruthy();
  // Of the eight codes only `again[0]` is gone: the app and the mail use up none.
  expect(await vera.get('/api/me/2fa')).toEqual({ enabled: true, backup_left: 7 });

  const { backup_codes: fresh } = await vera.post<{ backup_codes: string[] }>('/api/me/2fa/backup', { password: PASSWORD });
  const fourth = await begin(vera);
  // This one was never used, but the new set has replaced it.
  expect((await finish(fourth.ticket, again[1])).status).toBe(403);
  expect((await finish(fourth.ticket, fresh[1])).status).toBe(200);
  await vera.post('/api/me/2fa/disable', { password: PASSWORD });
  expect((await begin(vera)).token).toBeTruthy();
});

test('the mailbox alone sets no password where a second step is, and the second code goes elsewhere', async () => {
  const vera = await (await newcomer()).listen();
  const { secret } = await vera.post<TwoFactorSetup>('/api/me/2fa/setup');
  await vera.post('/api/me/2fa/enable', { code: shown(secret), password: PASSWORD });
  // Left waiting on purpose: this ticket belongs to the old password and is tried again at the
  // end.
  const begun = await begin(vera);
  const { ticket } = (await ask<TwoFactor>('POST', '/api/auth/reset', { login: vera.me.username })).body;
  const reset = { ticket, code: mailed(vera.me.email!), password: 'Новая песня 8' };
  const { body } = await ask<TwoFactor & SignInResult>('POST', '/api/auth/reset/confirm', reset);
  // The code from the mail was right, yet there is no token. `online` says that the second code
  // went to a device that is signed in.
  expect(body).toEqual({ need_2fa: true, totp: true, online: true, ticket: body.ticket });
  await ask('POST', '/api/auth/2fa/resend', { ticket: body.ticket });
  expect(mailed(vera.me.email!), 'no second letter').toBe(reset.code);
  // The code that opened the first step doesn't count for the second, or the mailbox alone would
  // be enough.
  expect((await finish(body.ticket, reset.code)).status).toBe(403);
  const login = (password: string) => ask<TwoFactor>('POST', '/api/auth/login', { username: vera.me.username, password });
  // The new password waits in the ticket until the second step is done. Until then the old one
  // stays, and so do the sessions.
  expect((await login(reset.password)).status, 'the owner isn’t locked out').toBe(403);
  expect((await vera.ask('GET', '/api/me')).status).toBe(200);

  const codes = async () => (await vera.hear<Message>('message', ({ text }) => text!.includes('Код для входа'))).text!.match(/\d{6}/)![0];
  // Three messages with codes have come in turn: for `begun`, for the confirmed reset and for the
  // resend. The first two are skipped, and the third one finishes the reset.
  await codes();
  await codes();
  expect((await finish(body.ticket, await codes())).body.user).toMatchObject({ id: vera.me.id });
  expect((await vera.ask('GET', '/api/me')).status, 'whoever knew the old password is out').toBe(401);
  // The code would be right, being one step after the last one used, but the ticket went with the
  // old password.
  expect((await finish(begun.ticket, shown(secret, 1))).status).toBe(400);
  expect((await login(reset.password)).body).toMatchObject({ need_2fa: true });
});

test('only who has neither another device nor an app gets the second code by mail', async () => {
  const vera = await newcomer();
  // Set directly in the database, so that the second step is on without an app. After the sign-out
  // no device is left to get a message, and mail is the only way.
  service.db.change('users', service.db.get('users', vera.me.id)!, { twofa: true });
  await vera.post('/api/auth/logout');
  const { ticket } = (await ask<TwoFactor>('POST', '/api/auth/reset', { login: vera.me.username })).body;
  const reset = { ticket, code: mailed(vera.me.email!), password: 'Новая песня 8' };
  const { body } = await ask<TwoFactor>('POST', '/api/auth/reset/confirm', reset);
  // Before the second step is done, the answer shows only the first letter of the address.
  expect(body).toMatchObject({ need_2fa: true, totp: false, online: false, email: 'p***@example.org' });
  // `mailed` reads the mailbox again here: the second step has a letter and a code of its own.
  expect((await finish(body.ticket, mailed(vera.me.email!))).body.token).toBeTruthy();
});

test('an address belongs to an account once its code came back, and to one account only', async () => {
  const [vera, oleg] = [await newcomer(), await newcomer()];
  // An account without an address, which has to give one.
  service.db.change('users', service.db.get('users', vera.me.id)!, { email: null });
  expect(await vera.get('/api/me')).toMatchObject({ mail_required: true, email_verified: false });
  expect((await vera.ask('POST', '/api/me/email', { email: oleg.me.email })).status).toBe(409);
  expect((await vera.ask('POST', '/api/me/email', { email: 'vera@почта' })).status).toBe(400);
  // No password is asked for the first address, unlike for `move` below.
  await vera.post('/api/me/email', { email: 'vera@new.example' });
  expect((await vera.ask('POST', '/api/me/email/confirm', { code: 'нет' })).status).toBe(403);
  // Asking for a code and failing with it leave the account as it was.
  expect(await vera.get('/api/me')).toMatchObject({ mail_required: true });
  const { user } = await vera.post<SignInResult>('/api/me/email/confirm', { code: mailed('vera@new.example') });
  expect(user).toMatchObject({ email: 'vera@new.example', email_verified: true, mail_required: false });

  // Another email address needs the password, since the phone may have been left open.
  const move = (password?: string) => vera.ask('POST', '/api/me/email', { email: 'thief@new.example', password });
  expect((await move()).status).toBe(400);
  expect((await move('Не тот 1')).status).toBe(403);
  // Neither refused request has begun anything, so there is nothing to confirm.
  expect((await vera.ask('POST', '/api/me/email/confirm', { code: mailed('thief@new.example') })).status).toBe(400);
  expect((await move(PASSWORD)).status).toBe(200);
  await vera.post('/api/me/email/confirm', { code: mailed('thief@new.example') });
  // The old address is told of the change. Its earlier letter carried the first code, hence the
  // search from the end.
  expect(printed.findLast((line) => line.includes('vera@new.example'))).toContain('другая почта');
});
