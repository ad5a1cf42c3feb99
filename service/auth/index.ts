import { randomInt } from 'node:crypto';
import { pwProblem } from '../../www/app/core/account/password';
import { CODE_LIVES } from '../../www/app/core/limits';
import type { EmailCode, SignInResult, TwoFactor } from '../../www/app/core/types';
import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { tokenOf } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Body, Call } from '../base/routes';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import { privateChat } from '../chats/members';
import { letter, MAIL } from '../mail/letter';
import { post } from '../messages/posting';
import { freeName, userByEmail, userByName } from '../people/names';
import { meOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { ownAccount } from './account';
import { goneFaces } from './closing';
import { devices } from './devices';
import { ownAddress } from './email';
import { hashPassword, isPassword } from './passwords';
import { seedAccess } from './seed';
import { endSession, endSessions, hashToken, needUnbanned, openSession, plainAddress } from './sessions';
import { steps, type TicketRow } from './tables';
import { secondFactor } from './twofactor';

declare module '../base/service' {
  interface Happenings {
    /** `ref` is the name of whoever invited them. */
    'signed up': { user: UserRow; body: Body; ref?: string };
    /** Somebody at this address wants an account: a listener can refuse it. */
    'signing up': { address: string; body: Body };
  }
}

/** So long a new account waits for somebody whose line broke as it was made. */
const SECOND_TRY = 2 * 60_000;

/** The account from which codes come to the devices that are signed in. */
const SECURITY = {
  name: 'Vantiro · Безопасность',
  username: 'vantiro_security',
  bio: 'Коды для входа и сообщения о безопасности',
  verified: true,
};

/** Whom the tries to send a code count for. */
const askerOf = ({ kind, email, user_id }: Pick<TicketRow, 'kind' | 'email' | 'user_id'>, { request }: Call): string =>
  `${kind} ${email.toLowerCase() || user_id} ${request.socket.remoteAddress}`;

const masked = (email: string): string => email.replace(/^(.)[^@]*/, '$1***');

function start(service: Service): void {
  const { db, events, routes, realtime } = service;
  devices(service);
  ownAccount(service);
  goneFaces(service);
  ownAddress(service);
  const second = secondFactor(service);
  const attempts: Attempts = new Attempts();

  const signIn = (user: UserRow, { device }: Body): SignInResult => ({
    token: openSession(db, user.id, check.text(device, 'Устройство', 200)),
    user: meOf(service, user),
  });

  const findUser = (login: string) => userByName(db, login) ?? userByEmail(db, login);

  /** Begins something that a mailed code finishes. Each code may be guessed at a few times, so nobody gets many. */
  const sendCode = (fields: Omit<TicketRow, 'id' | 'code' | 'expires'>, call: Call): string => {
    const asker = askerOf(fields, call);
    attempts.check(asker);
    attempts.count(asker);
    db.run`DELETE FROM tickets WHERE expires < ${Date.now()}`;
    const ticket = secret();
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    mail(db.add('tickets', { ...fields, id: hashToken(ticket), code, expires: Date.now() + CODE_LIVES }), call.body);
    return ticket;
  };

  const mail = ({ kind, email, code, user_id }: TicketRow, { device }: Body) => {
    if (email) letter(service, email, 'Код Vantiro', `Ваш код: ${code}\nНикому его не сообщайте.`, `Code for ${email}: ${code}`);
    if (kind !== '2fa' || !user_id) return;
    const sender_id = (userByName(db, SECURITY.username) as UserRow).id;
    const text = `Код для входа: **${code}**\nНикому его не сообщайте, даже если вас просят от имени Vantiro.`;
    post(service, { chat_id: privateChat(service, sender_id, user_id).id, sender_id, type: 'text', text });
    realtime.send([user_id], 'notify', { kind: 'login_code', code, device: check.text(device, 'Устройство', 200) });
  };

  const ticketOf = (body: Body, kind: TicketRow['kind']): TicketRow => {
    const ticket = db.get('tickets', hashToken(check.text(body.ticket, 'Код', 100)));
    if (!ticket || ticket.kind !== kind || ticket.expires < Date.now()) refuse(400, 'Код устарел. Начните ещё раз');
    return ticket;
  };

  /** The ticket that a right code belongs to. It opens the door once. Wrong ones count for whoever holds the ticket. */
  const redeem = (call: Call, kind: TicketRow['kind']): TicketRow => {
    const { body } = call;
    const ticket = ticketOf(body, kind);
    attempts.check(ticket.id);
    const code = check.text(body.code, 'Код', 20);
    const right = code === ticket.code || (kind === '2fa' && second.takes(ticket.user_id as number, code));
    if (!right) attempts.fail(ticket.id, 'Неверный код');
    attempts.forget(ticket.id);
    attempts.forget(askerOf(ticket, call));
    db.delete('tickets', ticket.id);
    return ticket;
  };

  /** The same code once more. Each letter counts: the address may be that of somebody who has asked for nothing. */
  const resend = (call: Call, kind: TicketRow['kind']) => {
    const ticket = ticketOf(call.body, kind);
    const asker = askerOf(ticket, call);
    attempts.check(asker);
    attempts.count(asker);
    mail(ticket, call.body);
  };

  /** The second step of a sign-in. A password that was set by mail counts from its end on. */
  const askAgain = ({ id, email }: UserRow, call: Call, password?: string): TwoFactor => {
    // A banned account gets no code, which would lead nowhere.
    needUnbanned(db, id);
    const online = db.number`SELECT count(*) FROM sessions WHERE user_id = ${id}` > 0;
    const totp = second.hasApp(id);
    // Who has the mailbox has proved it with the first code. The second one is to prove more, wherever that can be.
    const to = (password && (online || totp) ? '' : email) ?? '';
    const ticket = sendCode({ kind: '2fa', email: to, user_id: id, password }, call);
    return { need_2fa: true, ticket, email: to ? masked(to) : undefined, online, totp };
  };

  const setPassword = (user: UserRow, password: string): UserRow => {
    // Whoever knew the old password is out.
    endSessions(service, user.id);
    return db.change('users', user, { password });
  };

  routes.openAsync('POST /api/auth/login', async (call) => {
    const login = check.text(call.body.username, 'Логин', 254);
    const password = check.password(call.body.password);
    const user = findUser(login);
    const who = `${login.toLowerCase()} ${call.request.socket.remoteAddress}`;
    await attempts.trial(who, 'Неверный логин или пароль', () => isPassword(password, user?.password));
    return db.transaction(() => (user?.twofa ? askAgain(user, call) : signIn(user as UserRow, call.body)));
  });

  routes.open('POST /api/auth/2fa', (call) => {
    const { user_id, password } = redeem(call, '2fa');
    const user = db.get('users', user_id) as UserRow;
    return signIn(password ? setPassword(user, password) : user, call.body);
  });
  routes.open('POST /api/auth/2fa/resend', (call) => resend(call, '2fa'));

  const checkAccount = (username: unknown, email: string): string => {
    if (!MAIL.test(email)) refuse(400, 'Введите корректную почту — на неё придёт код');
    if (userByEmail(db, email)) refuse(409, 'Эта почта уже привязана к другому аккаунту');
    return freeName(db, username, 'Логин');
  };

  /** Gives the address from which somebody joins, if nobody objects. */
  const mayJoin = ({ request, body }: Call): string => {
    const address = plainAddress(request.socket.remoteAddress);
    events.tell('signing up', { address, body });
    return address;
  };

  routes.openAsync('POST /api/auth/register', async (call): Promise<EmailCode> => {
    mayJoin(call);
    const email = check.text(call.body.email, 'Почта', 254);
    const username = checkAccount(call.body.username, email);
    const password = check.password(call.body.password);
    const problem = pwProblem(password, username);
    if (problem) refuse(400, problem);
    const ref = check.text(call.body.ref, 'Приглашение', 64);
    const account = { username, password: await hashPassword(password), ref };
    return { need_email_code: true, ticket: db.transaction(() => sendCode({ kind: 'register', email, account }, call)), email };
  });

  routes.open('POST /api/auth/register/confirm', (call) => {
    const { email, account, user_id } = ticketOf(call.body, 'register');
    // Whoever didn't hear the answer asks again, and has an account by then.
    if (user_id) return signIn(db.get('users', redeem(call, 'register').user_id) as UserRow, call.body);
    if (!account) refuse(400, 'Код устарел. Начните ещё раз');
    const ip = mayJoin(call);
    // Somebody may have taken the name since.
    checkAccount(account.username, email);
    const ticket = redeem(call, 'register');
    const { username, password, ref } = account;
    const now = Date.now();
    const user = db.add('users', { username, password, name: username, email, color: randomInt(8), last_seen: now, created_at: now });
    // Otherwise an address is noted with the first use, and accounts made by the dozen aren't used yet.
    if (ip) db.add('addresses', { user_id: user.id, ip, seen_at: now });
    privateChat(service, user.id, user.id);
    events.tell('signed up', { user, body: call.body, ref });
    db.add('tickets', { ...ticket, user_id: user.id, account: undefined, expires: now + SECOND_TRY });
    return signIn(user, call.body);
  });
  routes.open('POST /api/auth/register/resend', (call) => resend(call, 'register'));

  routes.open('POST /api/auth/reset', (call) => {
    const user = findUser(check.text(call.body.login, 'Логин', 254, 1));
    if (!user?.email) refuse(404, 'Аккаунта с таким логином или почтой нет');
    return { ticket: sendCode({ kind: 'reset', email: user.email, user_id: user.id }, call), email: masked(user.email) };
  });

  routes.openAsync('POST /api/auth/reset/confirm', async (call) => {
    const asked = db.get('users', ticketOf(call.body, 'reset').user_id) as UserRow;
    const given = check.password(call.body.password);
    const problem = pwProblem(given, asked.username);
    if (problem) refuse(400, problem);
    const password = await hashPassword(given);
    return db.transaction(() => {
      const user = db.get('users', redeem(call, 'reset').user_id) as UserRow;
      return user.twofa ? askAgain(user, call, password) : signIn(setPassword(user, password), call.body);
    });
  });

  // A device that was signed out with a ban hears why: its token still tells whose it was.
  routes.open('POST /api/auth/logout', ({ session, request }) => {
    if (session) endSession(service, session);
    else needUnbanned(db, db.get('banned_sessions', hashToken(tokenOf(request)))?.user_id);
  });
}

export default { needs: ['people'], steps, start, seed: seedAccess, bots: [SECURITY] } satisfies Area;
