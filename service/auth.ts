import type { SignInResult } from '../www/app/core/types';
import type { UserRow } from './data';
import { type Body, refuse } from './http';
import { isPassword } from './passwords';
import { meOf } from './records';
import type { Service } from './service';
import { openSession } from './sessions';

export function auth(service: Service): void {
  const { data, routes } = service;
  const signIn = (user: UserRow, body: Body): SignInResult => ({
    token: openSession(data, user.id, String(body.device ?? '').slice(0, 100)),
    user: meOf(service, user),
  });

  routes.open('POST /api/auth/login', async ({ body }) => {
    const login = String(body.username ?? '').trim();
    const user = data.userByName(login) ?? data.userByEmail(login);
    if (!(await isPassword(String(body.password ?? ''), user?.password)) || !user) refuse(403, 'Неверный логин или пароль');
    return signIn(user, body);
  });

  routes.open('POST /api/auth/logout', ({ session }) => {
    if (!session) return;
    data.sessions.delete(session.id);
    service.realtime.end(session);
  });
}
