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

  routes.async(
    'POST /api/me/password',
    async (call) => {
      const given = check.password(call.body.password);
      // Whoever didn't hear the answer asks again: by then the new password is the present one.
      await prove(call, call.body.old, 'Неверный текущий пароль', given);
      const problem = pwProblem(given, call.me.username);
      return problem ? refuse(400, problem) : hashPassword(given);
    },
    ({ me, session }, password) => {
      db.change('users', me, { password });
      // Whoever knew the old one is out.
      endSessions(service, me.id, session);
    },
  );

  routes.async(
    'DELETE /api/me',
    (call) => prove(call, call.body.password),
    ({ me }) => closeAccount(service, me),
  );
}
