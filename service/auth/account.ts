import { pwProblem } from '#common/account/password';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { closeAccount } from './closing';
import { hashPassword } from './passwords';
import { prove } from './proof';
import { endSessions } from './sessions';

/** Requests that concern the whole account. They ask for the password again: the device may have been left open. */
export function ownAccount(service: Service): void {
  const { db, routes } = service;

  routes.async(
    'POST /api/me/password',
    async (call) => {
      const given = check.password(call.body.password);
      // A client that got no answer sends the request again. By then, the new password is the current one.
      await prove(call, call.body.old, 'Неверный текущий пароль', given);
      const problem = pwProblem(given, call.me.username);
      return problem ? refuse(400, problem) : hashPassword(given);
    },
    ({ me, session }, password) => {
      db.change('users', me, { password });
      // Signs out everybody who knew the old password.
      endSessions(service, me.id, session);
    },
  );

  routes.async(
    'DELETE /api/me',
    (call) => prove(call, call.body.password),
    ({ me }) => closeAccount(service, me),
  );
}
