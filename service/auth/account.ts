import { pwProblem } from '#common/account/password';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { closeAccount } from './closing';
import { hashPassword } from './passwords';
import { prove } from './proof';
import { endSessions } from './sessions';

/** What people do with their account as a whole. The password is asked for again: the device may lie open. */
export function ownAccount(service: Service): void {
  const { db, routes } = service;

  routes.async('POST /api/me/password', async ({ me, session, body }) => {
    const given = check.password(body.password);
    // Whoever didn't hear the answer asks again: by then the new password is the present one.
    await prove(me, body.old, 'Неверный текущий пароль', given);
    const problem = pwProblem(given, me.username);
    if (problem) refuse(400, problem);
    const password = await hashPassword(given);
    db.transaction(() => {
      db.change('users', me, { password });
      // Whoever knew the old one is out.
      endSessions(service, me.id, session);
    });
  });

  routes.async('DELETE /api/me', async ({ me, body }) => {
    await prove(me, body.password);
    db.transaction(() => closeAccount(service, me));
  });
}
