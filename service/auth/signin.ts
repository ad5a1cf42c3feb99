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
    /** Somebody who had lost the password has set a new one: whatever else opens the account may be a stranger's. */
    'password reset': UserRow;
  }
}

/** Signs somebody's device in, and gives what it needs to begin. */
export const signIn = (service: Service, user: UserRow, { device }: Body): SignInResult => ({
  token: openSession(service.db, user.id, deviceOf(device)),
  user: meOf(service, user),
});

/** People come in by their password, where they want it by a second step, and by a code when they have lost it. */
export function signingIn(service: Service, codes: Codes): void {
  const { db, routes } = service;

  const findUser = (login: string) => userByName(db, login) ?? userByEmail(db, login);

  /** The second step of a sign-in. A password that was set by mail counts from its end on. */
  const askAgain = ({ id, email }: UserRow, call: Call, password?: string): TwoFactor => {
    // A banned account gets no code, which would lead nowhere.
    needUnbanned(db, id);
    const online = db.number`SELECT count(*) FROM sessions WHERE user_id = ${id}` > 0;
    const totp = codes.second.hasApp(id);
    // Who has the mailbox has proved it with the first code. The second one is to prove more, wherever that can be.
    const to = (password && (online || totp) ? '' : email) ?? '';
    const ticket = codes.send({ kind: '2fa', email: to, user_id: id, password }, call);
    return { need_2fa: true, ticket, email: to ? masked(to) : undefined, online, totp };
  };

  const setPassword = (user: UserRow, password: string): UserRow => {
    // Whoever knew the old password is out.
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
      // Tries count for the account, under whichever of its names somebody tries.
      const account = user?.id ?? login.toLowerCase();
      const retry_at = codes.tries.begin('password', account, call);
      const right = await isPassword(password, user?.password);
      if (!user || !right) return refuse(403, WRONG, retry_at ? { retry_at } : undefined);
      codes.tries.end('password', account, call);
      return user;
    },
    (call, { id, password }) => {
      const user = db.get('users', id);
      // Its owner may just have set another one.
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

  // A device that was signed out with a ban hears why: its token still tells whose it was.
  routes.open('POST /api/auth/logout', ({ session, request }) => {
    if (session) leaveSession(service, session);
    else needUnbanned(db, db.get('banned_sessions', hashToken(tokenOf(request)))?.user_id);
  });
}
