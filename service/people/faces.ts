import type { User } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { faceOf } from './records';
import type { UserRow } from './tables';

/** A user for the staff, without the labels of contacts. Undefined when the account is closed. */
export function faceAt(service: Service, id?: number): User | undefined {
  const user = service.db.get('users', id);
  return user && !user.gone ? faceOf(service, user) : undefined;
}

/** The person in a request's path: neither a bot nor a closed account. */
export function personAt({ db }: Service, id: number): UserRow {
  const user = db.get('users', id);
  return user && !user.gone && !user.is_bot ? user : refuse(404, 'Пользователь не найден');
}
