import { pwProblem } from '#common/account/password';
import { LENGTHS } from '#common/limits';
import type { SignInResult, TwoFactor } from '#common/types';
import * as check from '../base/check';
import { tokenOf } from '../base/guests';
import { refuse } from '../base/refusal';
import type { Body, Call } from '../base/routes';
import type { Service } from '../base/service';
import { needMail } from '../mail/letter';
import { userByEmail, userByName } from '../people/names';
import { meOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { type Codes, masked } from './codes';
import { hashPassword, isPassword } from './passwords';
import { deviceOf, endSessions, hashToken, leaveSession, needUnbanned, openSession } from './sessions';

declare module '../base/service' {
  interface Happenings {
    /** A lost password was reset. Other ways into the account may be a stranger's, and end. */
    'password reset': UserRow;
  }
}

/** Signs a device in, and returns its token and the user's record. */
export const signIn = (service: Service, user: UserRow, { device }: Body): SignInResult => ({
  token: openSession(service.db, user.id, deviceOf(device)),
  user: meOf(service, user),
});

/** Requests to sign in, with the second step, and to reset a lost password. */
export function signingIn(service: Service, codes: Codes): void {
  const { db, routes } = service;

  const findUser = (login: string) => userByName(db, login) ?? userByEmail(db, login);

  /** Begins the second step of a sign-in. A password that is being reset is set when the step is done. */
  const askAgain = ({ id, email }: UserRow, call: Call, password?: string): TwoFactor => {
    // No code for a banned account: it couldn't sign in with it.
    needUnbanned(db, id);
    const online = db.number`SELECT count(*) FROM sessions WHERE user_id = ${id}` > 0;
    const totp = codes.second.hasApp(id);
    // After a reset by mail, a second code by mail would prove nothing new: it is only sent if there is no other way.
    const to = (password && (online || totp) ? '' : email) ?? '';
    const ticket = codes.send({ kind: '2fa', email: to, user_id: id, password }, call);
    return { need_2fa: true, ticket, email: to ? masked(to) : undefined, online, totp };
  };

  const setPassword = (user: UserRow, password: string): UserRow => {
    // Signs out everybody who knew the old password.
    endSessions(service, user.id);
    service.events.tell('password reset', user);
    return db.change('users', user, { password });
  };

  const WRONG = 'Неверный логин или пароль';
  routes.openAsync(
    'POST /api/auth/login',
    async (call) => {
      const login = check.text(call.body.username, 'Логин', LENGTHS.email);
      const password = check.password(call.body.password);
      const user = findUser(login);
      // Tries count for the account, whether its username or its email address is used.
      const account = user?.id ?? login.toLowerCase();
      const retry_at = codes.tries.begin('password', account, call);
      const right = await isPassword(password, user?.password);
      if (!user || !right) return refuse(403, WRONG, retry_at ? { retry_at } : undefined);
      codes.tries.end('password', account, call);
      return user;
    },
    (call, { id, password }) => {
      const user = db.get('users', id);
      // The password may have changed while the old one was checked.
      if (!user || user.password !== password) return refuse(403, WRONG);
      return user.twofa ? askAgain(user, call) : signIn(service, user, call.body);
    },
  );

  routes.open('POST /api/auth/2fa', (call) => {
    const { user_id, password } = codes.redeem(call, '2fa');
    const user = db.get('users', user_id) as UserRow;
    return signIn(service, password ? setPassword(user, password) : user, call.body);
  });
  routes.open('POST /api/auth/2fa/resend', (call) => codes.resend(call, '2fa'));

  const whoLost = ({ login }: Body) => {
    const user = findUser(check.text(login, 'Логин', LENGTHS.email, 1));
    return user?.email ? { user_id: user.id, email: user.email } : refuse(404, 'Аккаунта с таким логином или почтой нет');
  };
  routes.openAsync(
    'POST /api/auth/reset',
    async ({ body }) => {
      whoLost(body);
      await needMail(service);
    },
    (call) => {
      const { user_id, email } = whoLost(call.body);
      return { ticket: codes.send({ kind: 'reset', email, user_id }, call), email: masked(email) };
    },
  );

  routes.openAsync(
    'POST /api/auth/reset/confirm',
    async ({ body }) => {
      const asked = db.get('users', codes.ticketOf(body, 'reset').user_id) as UserRow;
      const given = check.password(body.password);
      const problem = pwProblem(given, asked.username);
      return problem ? refuse(400, problem) : hashPassword(given);
    },
    (call, password) => {
      const user = db.get('users', codes.redeem(call, 'reset').user_id) as UserRow;
      return user.twofa ? askAgain(user, call, password) : signIn(service, setPassword(user, password), call.body);
    },
  );

  // The device of a banned account learns why: its old token still tells whose it was.
  routes.open('POST /api/auth/logout', ({ session, request }) => {
    if (session) leaveSession(service, session);
    else needUnbanned(db, db.get('banned_sessions', hashToken(tokenOf(request)))?.user_id);
  });
}
