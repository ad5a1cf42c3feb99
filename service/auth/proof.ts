import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import type { UserRow } from '../people/tables';
import { isPassword } from './passwords';

const attempts: Attempts = new Attempts();

/**
 * Has somebody who is signed in prove with their password who they are: the device may lie open. `or` is another one that will
 * do.
 */
export function prove(me: UserRow, password: unknown, wrong = 'Неверный пароль', or?: string): Promise<void> {
  const given = check.password(password);
  return attempts.trial(
    // Tries count for the account and not for its name, which can be changed. Two services in one process have the same ids.
    `${me.id} ${me.created_at}`,
    wrong,
    async () => (await isPassword(given, me.password)) || (or !== undefined && (await isPassword(or, me.password))),
  );
}
