/*
 * Registers the requests for signing in, signing up, resetting a password and signing out.
 * Whatever needs a mailed code runs in two steps: `sendCode` stores a ticket and hands its secret
 * to the client, then `redeem` takes that secret together with the code. Sign-ups live only in
 * their ticket until the code is confirmed. Wrong passwords and wrong codes are counted in one
 * shared `Attempts`, under different keys.
 */
import { randomInt } from 'node:crypto';
import { pwProblem } from '../www/app/core/password';
import type { EmailCode, SignInResult, TwoFactor } from '../www/app/core/types';
import { Attempts } from './attempts';
import { security } from './bots';
import { privateChat } from './chats';
import * as check from './check';
import type { SessionRow, TicketRow, UserRow } from './data';
import { type Body, refuse } from './http';
import { freeName } from './names';
import { hashPassword, isPassword } from './passwords';
import { post } from './posting';
import { meOf } from './records';
import type { Service } from './service';
import { hashToken, openSession, secret } from './sessions';

const CODE_LIVES = 15 * 60_000;
const MAIL = /^[^\s@]+@[^\s@]+\.[a-z]{2,}$/i;

const masked = (email: string): string => email.replace(/^(.)[^@]*/, '$1***');

export function auth(service: Service): void {
  const { data, routes, realtime, log } = service;
  // The written-out type matters: only with it does TypeScript see that `fail` never returns, and
  // so that `user` is defined after the check in the login.
  const attempts: Attempts = new Attempts();

  const signIn = (user: UserRow, { device }: Body): SignInResult => ({
    token: openSession(data, user.id, check.text(device, 'Устройство', 200)),
    user: meOf(service, user),
  });

  const end = (session: SessionRow) => {
    data.sessions.delete(session.id);
    realtime.end(session);
  };

  /** Begins something that a mailed code finishes. */
  const sendCode = (fields: Pick<TicketRow, 'kind' | 'email' | 'user_id' | 'account'>): string => {
    for (const old of data.tickets.values()) if (old.expires < Date.now()) data.tickets.delete(old.id);
    const ticket = secret();
    // Gives 0 to 999999, filled up to six digits: 42 becomes `000042`. That is why codes are
    // compared as strings.
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    // Only the hash of the ticket is stored. The client holds the ticket itself and has to send it
    // back with the code.
    mail(data.tickets.put({ ...fields, id: hashToken(ticket), code, expires: Date.now() + CODE_LIVES }));
    return ticket;
  };

  const mail = ({ kind, email, code, user_id }: TicketRow) => {
    log(`Code for ${email}: ${code}`);
    // Only a sign-in with a second factor also gets the code in a chat, where the user's other
    // devices can show it.
    if (kind !== '2fa' || !user_id) return;
    const chat = privateChat(service, security(service).id, user_id);
    const text = `Код для входа: **${code}**\nНикому его не сообщайте, даже если вас просят от имени Vantiro.`;
    post(service, { chat_id: chat.id, sender_id: security(service).id, type: 'text', text });
  };

  // Finds a ticket without using it up, so callers can check other input first. The kind must
  // match, or a code for a reset would also finish a sign-in. A missing ticket becomes the string
  // `undefined` and is refused like an unknown one.
  const ticketOf = (body: Body, kind: TicketRow['kind']): TicketRow => {
    const ticket = data.tickets.get(hashToken(String(body.ticket)));
    if (!ticket || ticket.kind !== kind || ticket.expires < Date.now()) refuse(400, 'Код устарел. Начните ещё раз');
    return ticket;
  };

  /** The ticket that a right code belongs to. It opens the door once. */
  const redeem = (body: Body, kind: TicketRow['kind']): TicketRow => {
    const ticket = ticketOf(body, kind);
    // Counted by email address, not by ticket, so asking for a new code doesn't reset the count.
    // `fail` throws, so the lines after it run only for the right code.
    attempts.check(ticket.email);
    if (String(body.code).trim() !== ticket.code) attempts.fail(ticket.email, 'Неверный код');
    attempts.forget(ticket.email);
    data.tickets.delete(ticket.id);
    return ticket;
  };

  // Sends the same code again. The ticket keeps its time of expiry.
  const resend = (body: Body, kind: TicketRow['kind']) => mail(ticketOf(body, kind));

  routes.open('POST /api/auth/login', async ({ body, request }): Promise<SignInResult | TwoFactor> => {
    const login = String(body.username ?? '').trim();
    // Failures count for one login from one address. The fifth in a row brings a wait of 30
    // seconds, the sixth 60, up to an hour.
    const key = `${login.toLowerCase()} ${request.socket.remoteAddress}`;
    attempts.check(key);
    const user = data.userByName(login) ?? data.userByEmail(login);
    const right = await isPassword(String(body.password ?? ''), user?.password);
    // An unknown login and a wrong password get the same answer.
    if (!right || !user) attempts.fail(key, 'Неверный логин или пароль');
    attempts.forget(key);
    if (!user.twofa) return signIn(user, body);
    // True if the user has any session, whether or not that device is connected now.
    const online = [...data.sessions.values()].some((session) => session.user_id === user.id);
    const email = user.email as string;
    return { need_2fa: true, ticket: sendCode({ kind: '2fa', email, user_id: user.id }), email: masked(email), online, totp: false };
  });

  routes.open('POST /api/auth/2fa', ({ body }) => signIn(data.users.get(redeem(body, '2fa').user_id) as UserRow, body));
  routes.open('POST /api/auth/2fa/resend', ({ body }) => resend(body, '2fa'));

  const checkAccount = (username: unknown, email: string): string => {
    if (!MAIL.test(email)) refuse(400, 'Введите корректную почту — на неё придёт код');
    if (data.userByEmail(email)) refuse(409, 'Эта почта уже привязана к другому аккаунту');
    return freeName(service, username, 'Логин');
  };

  routes.open('POST /api/auth/register', async ({ body }): Promise<EmailCode> => {
    const email = check.text(body.email, 'Почта', 254);
    const username = checkAccount(body.username, email);
    const password = String(body.password ?? '');
    const problem = pwProblem(password, username);
    if (problem) refuse(400, problem);
    const account = { username, password: await hashPassword(password) };
    return { need_email_code: true, ticket: sendCode({ kind: 'register', email, account }), email };
  });

  routes.open('POST /api/auth/register/confirm', ({ body }) => {
    // Looks at the ticket before `redeem` uses it up. If the name or email is refused, the ticket
    // is still there.
    const { email, account } = ticketOf(body, 'register');
    // Somebody may have taken the name since.
    checkAccount(account?.username, email);
    redeem(body, 'register');
    const user = data.users.put({
      ...(account as NonNullable<typeof account>),
      id: data.store.next('users'),
      name: account?.username as string,
      email,
      color: randomInt(8),
      last_seen: Date.now(),
    });
    privateChat(service, user.id, user.id);
    return signIn(user, body);
  });
  routes.open('POST /api/auth/register/resend', ({ body }) => resend(body, 'register'));

  routes.open('POST /api/auth/reset', ({ body }) => {
    const login = check.text(body.login, 'Логин', 254, 1);
    const user = data.userByName(login) ?? data.userByEmail(login);
    if (!user?.email) refuse(404, 'Аккаунта с таким логином или почтой нет');
    return { ticket: sendCode({ kind: 'reset', email: user.email, user_id: user.id }), email: masked(user.email) };
  });

  routes.open('POST /api/auth/reset/confirm', async ({ body }) => {
    // The new password is checked and hashed before the code is redeemed, so a password that is
    // refused doesn't cost the user the code.
    const asked = data.users.get(ticketOf(body, 'reset').user_id) as UserRow;
    const problem = pwProblem(String(body.password ?? ''), asked.username);
    if (problem) refuse(400, problem);
    const password = await hashPassword(String(body.password));
    redeem(body, 'reset');
    // Reads the user again, as the row may have changed while the password was being hashed. The
    // old sessions must end before `signIn` opens the new one, or that would end, too.
    const user = data.users.change(data.users.get(asked.id) as UserRow, { password });
    // Whoever knew the old password is out.
    for (const session of [...data.sessions.values()]) if (session.user_id === user.id) end(session);
    return signIn(user, body);
  });

  routes.open('POST /api/auth/logout', ({ session }) => {
    if (session) end(session);
  });
}
