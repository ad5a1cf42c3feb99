import { randomInt } from 'node:crypto';
import { pwProblem } from '#common/account/password';
import { LENGTHS } from '#common/limits';
import type { EmailCode } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, Call } from '../base/routes';
import type { Service } from '../base/service';
import { privateChat } from '../chats/members';
import { MAIL, needMail } from '../mail/letter';
import { freeName, userByEmail } from '../people/names';
import type { UserRow } from '../people/tables';
import type { Codes } from './codes';
import { hashPassword } from './passwords';
import { signIn } from './signin';

declare module '../base/service' {
  interface Happenings {
    /** `ref` is the username of the person who invited them. */
    'signed up': { user: UserRow; body: Body; ref?: string };
    /** Somebody is about to sign up from this IP address. Areas may refuse. */
    'signing up': { address: string; body: Body };
  }
}

/** If the answer to a sign-up is lost, the same code works again for so many ms. */
const SECOND_TRY = 2 * 60_000;

/** Requests to sign up: the details first, then the mailed code. */
export function signingUp(service: Service, codes: Codes): void {
  const { db, events, routes } = service;

  const checkAccount = (username: unknown, email: string): string => {
    if (!MAIL.test(email)) refuse(400, 'Введите корректную почту — на неё придёт код', { field: 'email' });
    if (userByEmail(db, email)) refuse(409, 'Эта почта уже привязана к другому аккаунту', { field: 'email' });
    return freeName(db, username, 'Логин');
  };

  /** Lets areas refuse a sign-up. Returns the IP address. */
  const mayJoin = ({ ip, body }: Call): string => {
    events.tell('signing up', { address: ip, body });
    return ip;
  };

  routes.openAsync(
    'POST /api/auth/register',
    async (call) => {
      mayJoin(call);
      const email = check.text(call.body.email, 'Почта', LENGTHS.email);
      const username = checkAccount(call.body.username, email);
      const password = check.password(call.body.password);
      const problem = pwProblem(password, username);
      if (problem) refuse(400, problem, { field: 'password' });
      const ref = check.text(call.body.ref, 'Приглашение', 64);
      await needMail(service);
      return { email, account: { username, password: await hashPassword(password), ref } };
    },
    (call, { email, account }): EmailCode => ({
      need_email_code: true,
      ticket: codes.send({ kind: 'register', email, account }, call),
      email,
    }),
  );

  routes.open('POST /api/auth/register/confirm', (call) => {
    const { email, account, user_id } = codes.ticketOf(call.body, 'register');
    // The client got no answer and sends the code again: the account exists by now.
    if (user_id) return signIn(service, db.get('users', codes.redeem(call, 'register').user_id) as UserRow, call.body);
    if (!account) refuse(400, 'Код устарел. Начните ещё раз');
    const ip = mayJoin(call);
    // Somebody may have taken the username or address meanwhile.
    checkAccount(account.username, email);
    const ticket = codes.redeem(call, 'register');
    const { username, password, ref } = account;
    const now = Date.now();
    const user = db.add('users', { username, password, name: username, email, color: randomInt(8), last_seen: now, created_at: now });
    // Stored now and not at the first use of the device, so that accounts made by the dozen are recognised at once.
    if (ip) db.add('addresses', { user_id: user.id, ip, seen_at: now });
    privateChat(service, user.id, user.id);
    events.tell('signed up', { user, body: call.body, ref });
    db.add('tickets', { ...ticket, user_id: user.id, account: undefined, expires: now + SECOND_TRY });
    return signIn(service, user, call.body);
  });
  routes.open('POST /api/auth/register/resend', (call) => codes.resend(call, 'register'));
}
