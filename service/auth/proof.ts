import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Waiting } from '../base/routes';
import type { UserRow } from '../people/tables';
import { isPassword } from './passwords';

const attempts: Attempts = new Attempts();

/** A request that waits, of somebody who is signed in. */
export type Proving = Pick<Waiting, 'still'> & { me: UserRow };

/**
 * Has somebody who is signed in prove with their password who they are: the device may lie open. `or` is another one that will
 * do. A password that is replaced meanwhile proves nothing.
 */
export function prove({ me, still }: Proving, password: unknown, wrong = 'Неверный пароль', or?: string): Promise<void> {
  const given = check.password(password);
  still((now) => now.password === me.password || refuse(403, wrong));
  return attempts.trial(
    // Tries count for the account and not for its name, which can be changed. Two services in one process have the same ids.
    `${me.id} ${me.created_at}`,
    wrong,
    async () => (await isPassword(given, me.password)) || (or !== undefined && (await isPassword(or, me.password))),
  );
}
