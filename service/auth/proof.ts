import { Attempts } from '../base/attempts';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Waiting } from '../base/routes';
import type { UserRow } from '../people/tables';
import { isPassword } from './passwords';

const attempts: Attempts = new Attempts();

/** A waiting step of a signed-in user. */
export type Proving = Pick<Waiting, 'still'> & { me: UserRow };

/**
 * Checks the user's password again, since the device may have been left open. `or` is another hash that will do. If the password
 * changes meanwhile, the request is refused.
 */
export function prove({ me, still }: Proving, password: unknown, wrong = 'Неверный пароль', or?: string): Promise<void> {
  const given = check.password(password);
  still((now) => now.password === me.password || refuse(403, wrong));
  return attempts.trial(
    // The account's id, since its name can change. `created_at`, since tests run several services in one process with the same ids.
    `${me.id} ${me.created_at}`,
    wrong,
    async () => (await isPassword(given, me.password)) || (or !== undefined && (await isPassword(or, me.password))),
  );
}
